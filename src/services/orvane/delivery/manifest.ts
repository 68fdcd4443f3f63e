import type { ManifestAsset, PreloadManifest } from '../client/index.ts'
import { videoRefsOnLayer } from '../snapshot/fidelity.ts'
import type { LiveSnapshot } from '../snapshot/records.ts'
import { listVariants } from '../snapshot/variants.ts'
import { isPublicUrl } from './context.ts'
import { verifiedObjectOf } from './uploader.ts'

export interface PreloadDeck {
  itemId: string
  name?: string
  snapshot: LiveSnapshot
}

function assetTypeOf(url: string): ManifestAsset['type'] | null {
  const ending = isPublicUrl(url) ? (/\.(\w+)(?:$|[?#])/.exec(url)?.[1]?.toLowerCase() ?? '') : ''
  if (['png', 'jpg', 'jpeg', 'webp', 'gif', 'svg', 'avif'].includes(ending)) return 'image'
  if (['mp4', 'm4v', 'mov', 'webm'].includes(ending)) return 'video'
  return ['ttf', 'otf', 'woff', 'woff2'].includes(ending) ? 'font' : null
}
const textsIn = (value: unknown): string[] =>
  typeof value === 'string' ? [value] : typeof value === 'object' && value ? Object.values(value).flatMap(textsIn) : []

/** Each address with the format that needs it; null for every format. */
function scanSnapshotAssets(snapshot: LiveSnapshot, isRead: (formatId: string) => boolean) {
  const found = [
    ...listVariants(snapshot).flatMap(({ formatId, variant }) =>
      isRead(formatId) ? textsIn(variant).map((url) => ({ url, formatId })) : [],
    ),
    ...textsIn(snapshot.fonts).map((url) => ({ url, formatId: null })),
  ]
  return found.filter(({ url }) => assetTypeOf(url))
}

/** What screens load ahead: every deck of the service, and every file with the formats that need it. */
export function buildSessionManifest(
  decks: readonly PreloadDeck[],
  activeItemId: string | null,
  readerFormats: readonly string[],
): PreloadManifest {
  const isRead = (formatId: string) => !readerFormats.length || readerFormats.includes(formatId)
  const uses = new Map<string, { decks: Set<number>; formats: Set<string | null> }>()
  for (const [index, { snapshot }] of decks.entries())
    for (const { url, formatId } of scanSnapshotAssets(snapshot, isRead)) {
      const use = uses.get(url) ?? { decks: new Set(), formats: new Set() }
      uses.set(url, { decks: use.decks.add(index), formats: use.formats.add(formatId) })
    }
  const assets = [...uses].map(([url, use]): ManifestAsset => {
    const { sha256 = /\b[0-9a-f]{64}\b/.exec(url)?.[0], byteSize } = verifiedObjectOf(url) ?? {}
    const formats = use.formats.has(null) ? undefined : ([...use.formats] as string[]).toSorted()
    return { url, type: assetTypeOf(url)!, decks: [...use.decks], sha256, bytes: byteSize, formats }
  })
  const entryOf = ({ itemId, name, snapshot }: PreloadDeck) => {
    const first = listVariants(snapshot).filter(
      ({ slide, formatId }) => slide === snapshot.slides[0] && isRead(formatId),
    )
    const clips = first.flatMap(({ variant }) => variant.layers.flatMap(videoRefsOnLayer)).map(({ src = '' }) => src)
    const firstCueVideo = [...new Set(clips.filter(isPublicUrl))]
    return { itemId, ...(name && { name }), ...(firstCueVideo.length > 0 && { firstCueVideo }) }
  }
  const isListed = decks.some(({ itemId }) => itemId === activeItemId)
  return { activeItemId: isListed ? activeItemId : null, decks: decks.map(entryOf), assets }
}

const refusals: Record<number, string> = {
  0: 'Orvane could not be reached. It will retry on the next change.',
  401: 'sign in to Orvane again.',
  403: 'this session belongs to another Orvane account.',
  404: 'the session is not live.',
  409: 'the session is not live.',
  410: 'the session is not live.',
  413: 'the playlist is too large to send in one list.',
}
export const preloadRefusalMessage = (status: number, message: string): string =>
  `Screens are not preloading the whole service: ${refusals[status] ?? `Orvane refused the list (${message || `HTTP ${status}`}).`}`
