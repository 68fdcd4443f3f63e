import type { Size } from '../../layers/mask.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import type { AssetDropDefaults } from '../../services/projectFolder/assets/assetRecords.ts'
import { isHostMediaUrl, pathOfHostMediaUrl } from '../../services/projectFolder/assets/assetSources.ts'
import { resolveLibraryAssetRef } from '../../services/projectFolder/assets/libraryAssets.ts'
import { mediaPictures, withVideo } from '../../services/projectFolder/assets/mediaPictures.ts'
import type { MediaDragItem } from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { findScreenRendition } from '../../services/transcode/screenRendition.ts'

export interface MediaDetails {
  name?: string
  url?: string
  dimensions?: Size
  /** Seconds. */
  duration?: number
  fileSize?: number
  /** Of the project's own file. */
  diskPath?: string
  codec?: string
  hasAudio?: boolean
  /** Only a medium of the project has them. */
  dropDefaults?: AssetDropDefaults
}

export async function probeMediaDimensions(url: string, kind: MediaDragItem['kind']): Promise<Size | null> {
  if (kind === 'video')
    return withVideo(url, mediaPictures.videoTimeoutMs, ({ videoWidth: width, videoHeight: height }) =>
      width ? { width, height } : null,
    )
  const image = Object.assign(new Image(), { src: url })
  await image.decode().catch(() => {})
  return image.naturalWidth ? { width: image.naturalWidth, height: image.naturalHeight } : null
}

/** What a page can show of a picture or clip: for a clip that it can't play, the rendition. */
export const playableUrl = async (url: string): Promise<string> => (await findScreenRendition(url))?.url ?? url

/** What can't be found out is left out. */
export async function loadMediaDetails(item: MediaDragItem, assets: AssetService | null): Promise<MediaDetails> {
  const { kind, assetHash, library } = item
  const entry = assetHash ? await assets?.getAssetEntry(assetHash).catch(() => null) : null
  const own = entry ? await assets!.getAssetUrl(entry.hash) : null
  const whole = own ?? (library ? await resolveLibraryAssetRef(library, { reportMissing: false }) : item.src)
  const path = whole && isHostMediaUrl(whole) ? pathOfHostMediaUrl(whole) : null
  const host = globalThis.desktopAPI
  const probe = kind === 'video' && path ? await host?.ffmpeg.probe(path).catch(() => null) : null
  const url = whole ?? item.src
  const fileSize =
    entry?.fileSize ?? (path ? (await host?.fs.stat(path).catch(() => null))?.size : library?.expectedSize)
  return {
    name: entry?.originalName || entry?.storedName || item.name,
    url: url && (await playableUrl(url)),
    dimensions: entry?.dimensions ?? probe ?? ((whole && (await probeMediaDimensions(whole, kind))) || undefined),
    duration: entry?.duration ?? probe?.duration,
    fileSize,
    diskPath: (entry && path) ?? undefined,
    codec: probe?.codec,
    hasAudio: probe?.hasAudio,
    ...(entry && { dropDefaults: entry.dropDefaults ?? {} }),
  }
}
