import type { Swatch } from '../../../fills/swatchRef.ts'
import { getOpenProjectKey } from '../project/openProjectKey.ts'
import { changeSwatches, UnreadableFileError } from '../project/swatchesFile.ts'
import { storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import type { AssetService } from './AssetService.ts'
import { assetPorts } from './assetPorts.ts'

function makeMediaSwatch(hash: string, name: string): Swatch {
  const now = Date.now()
  return {
    id: `sw_${hash.slice(0, 10)}`,
    kind: 'media',
    name,
    value: { assetHash: hash },
    permissions: { editable: false, replaceable: true },
    createdAt: now,
    lastModified: now,
  }
}
export const assetHashOf = (swatch: Pick<Swatch, 'value'>): string | undefined =>
  (swatch.value as { assetHash?: string } | null | undefined)?.assetHash

const clipEndings = ['mp4', 'mov', 'webm', 'm4v', 'mkv']
type PreviewedAssets = Pick<AssetService, 'getAssetThumbnailUrl' | 'getAssetUrl' | 'getAssetEntry'>
/** What a tile shows of a media swatch. Null for one whose file is gone. */
export async function mediaSwatchPreview(
  swatch: Pick<Swatch, 'name' | 'value'>,
  assets: PreviewedAssets | null | undefined,
): Promise<{ url: string; kind: 'image' | 'video' } | null> {
  const hash = assetHashOf(swatch)
  const url = hash && assets && ((await assets.getAssetThumbnailUrl(hash)) ?? (await assets.getAssetUrl(hash)))
  if (!url) return null
  const entry = await assets.getAssetEntry(hash).catch(() => null)
  const [type] = entry?.mimeType?.split('/') ?? []
  const ending = (entry?.storedName || entry?.originalName || swatch.name).split('.').at(-1)!.toLowerCase()
  const isClip = type === 'video' || (type !== 'image' && entry !== null && clipEndings.includes(ending))
  return { url, kind: isClip ? 'video' : 'image' }
}

/** The picture that a layer needs to show the swatch: its own, or that of a style's mask. */
export const shownPictureOf = ({ kind, value }: Pick<Swatch, 'kind' | 'value'>): string | undefined => {
  const { luminanceMask } = (value ?? {}) as { luminanceMask?: unknown }
  return kind === 'media' ? assetHashOf({ value }) : assetHashOf({ value: luminanceMask })
}

/** Finds or makes the swatch by which layers point at a medium. The back end is the project's own. */
export async function ensureMediaSwatchInStorage(backend: StorageBackend, hash: string, name: string): Promise<string> {
  let swatch = makeMediaSwatch(hash, name)
  let isNew = true
  try {
    await changeSwatches(backend, (file) => {
      const known = Object.values(file.swatches ?? {}).find(
        (candidate) => candidate.kind === 'media' && assetHashOf(candidate) === hash,
      )
      isNew = !known
      swatch = known ?? swatch
      return known ? null : { ...file, swatches: { ...file.swatches, [swatch.id]: swatch } }
    })
  } catch (error) {
    // The editor's list still gets it, and writes it once the file can be read.
    if (!(error instanceof UnreadableFileError)) throw error
  }
  // The editor lists the open project's swatches only.
  if (getOpenProjectKey() !== storageKey(backend, '')) return swatch.id
  try {
    assetPorts.addSwatch(swatch)
  } catch (error) {
    console.warn(`[assets] addSwatch failed on ${isNew ? 'store' : 'reuse'}`, error)
  }
  return swatch.id
}
