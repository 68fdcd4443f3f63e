import type { MediaSource } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { packFileAddress } from '../../packs/packAddresses.ts'
import { findPackClipRenditions } from '../../packs/packClips.ts'
import type { AssetService } from '../../projectFolder/assets/AssetService.ts'
import type { Uploader } from './uploader.ts'

export interface PictureRequest {
  layers: readonly Layer[]
  canvasSize: Size
  targetSize: Size
  mimeType: string
  /** Else what the layers leave free stays clear. */
  isOpaque: boolean
}
/** What sending one presentation's media needs. */
export interface DeliveryContext {
  /** The service and its user: what was sent for one is unknown to another. */
  account: string
  uploader: Uploader
  /** Of the presentation's own project, which need not be the open one. */
  assets: AssetService | null
  render: (request: PictureRequest) => Promise<Blob>
  /** The layer with pictures in the place of its clips, as far as they can be had. */
  withStills: (layer: Layer) => Promise<Layer>
  /** A clip's upload moved on, or ended. */
  onClipChange?: (hasArrived: boolean) => void
}

/** The slides whose pictures are wanted now. It is asked slide by slide, and may change its mind. */
export interface Focus {
  has: (slideId: string) => boolean
}

export const isPublicUrl = (src: string | undefined): boolean => /^https?:/i.test(src ?? '')
export const mediaKeyOf = ({ assetHash, src }: MediaSource): string => assetHash || src || ''

export async function mediaNameOf({ assetHash, src = '' }: MediaSource, { assets }: DeliveryContext): Promise<string> {
  const entry = assetHash ? await assets?.getAssetEntry(assetHash) : null
  return entry?.originalName ?? (/^(data|blob):/.test(src) ? 'Picture' : src.split('/').at(-1) || 'Media')
}

/** Null when it can't be read. */
export async function readMedia({ assetHash, src }: MediaSource, { assets }: DeliveryContext): Promise<Blob | null> {
  const stored = assetHash ? await assets?.getAssetBlob(assetHash) : null
  if (stored || !src || !/^(hesk-asset|blob|data):/.test(src)) return stored ?? null
  const answer = await fetch(src).catch(() => null)
  return answer?.ok ? answer.blob() : null
}

interface Origin {
  url: string
  bytes?: number
}
/** Of the addresses that have answered; 0 when the answer named no length. */
const contentLengths = new Map<string, number>()
async function isOriginReachable(url: string): Promise<boolean> {
  if (!contentLengths.has(url)) {
    const answer = await fetch(url, { method: 'HEAD', signal: AbortSignal.timeout(5000) }).catch(() => null)
    if (answer?.ok) contentLengths.set(url, Number(answer.headers.get('content-length')))
  }
  return contentLengths.has(url)
}
const reachOrigin = async (url: string, expectedSize?: number): Promise<Origin | null> =>
  (await isOriginReachable(url)) ? { url, bytes: contentLengths.get(url) || expectedSize } : null
const libraryOf = ({ assetRef }: MediaSource) => (assetRef && 'library' in assetRef ? assetRef.library : null)

/** Where the pack that a library's file came from has it. Nothing for one that was changed since. */
function getPackOriginUrl(media: MediaSource): string | undefined {
  const [library, { assetHash }] = [libraryOf(media), media]
  const isUnchanged = !assetHash || !library?.assetHash || assetHash === library.assetHash
  return library?.packSlug && isUnchanged ? packFileAddress(library.packSlug, library.relPath) : undefined
}
/** Where a content pack's file lies on the web, when it can be had there: then nothing has to be uploaded. */
export async function getAssetOrigin(media: MediaSource, { assets }: DeliveryContext): Promise<Origin | null> {
  const { assetHash } = media
  const { origin } = (assetHash ? await assets?.getAssetEntry(assetHash) : null) ?? {}
  const url = origin?.kind === 'vty-pack' && typeof origin['url'] === 'string' ? origin['url'] : getPackOriginUrl(media)
  return url && isPublicUrl(url) ? reachOrigin(url, libraryOf(media)?.expectedSize) : null
}

/** The 4K file of a content pack's clip, which stands beside its HD one. */
export async function reachPackUpgrade(clip: MediaSource): Promise<Origin | null> {
  const { packSlug, relPath = '' } = libraryOf(clip) ?? {}
  const renditions = packSlug ? await findPackClipRenditions(packSlug, relPath).catch(() => null) : null
  const large = renditions?.['4k']
  return packSlug && large ? reachOrigin(packFileAddress(packSlug, large.relPath), large.size) : null
}
