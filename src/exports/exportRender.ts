import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { previewPorts } from '../previews/previewPorts.ts'
import { enqueueThumbnailRender } from '../previews/renderQueue.ts'
import { mapMediaSpots, visitMediaSpots } from '../services/projectFolder/model/mediaSpots.ts'

export type ExportFormat = 'webp' | 'png' | 'jpeg' | 'jpg'
export interface ExportRenderOptions {
  targetWidth: number
  targetHeight: number
  /** WebP when absent. */
  format?: ExportFormat
  /** 0 to 1. */
  quality?: number
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
}
/** Draws layers as an encoded picture. */
export type ExportRenderFunction = (
  layers: readonly Layer[],
  canvasSize: Size,
  options: ExportRenderOptions,
) => Promise<Blob>
export type UrlForHash = (hash: string) => Promise<string | null | undefined>

/** Copies whose pictures can be loaded wherever the project holds them. */
export async function inlineLayerImagesForExport(layers: readonly Layer[], urlForHash: UrlForHash): Promise<Layer[]> {
  const pictures = { video: false, children: false }
  const hashes = new Set<string>()
  for (const layer of layers) visitMediaSpots(layer, ({ assetHash }) => assetHash && hashes.add(assetHash), pictures)
  const find = async (hash: string) => [hash, await urlForHash(hash).catch(() => null)] as const
  const urls = new Map(await Promise.all(Array.from(hashes, find)))
  return structuredClone(layers).map((layer) =>
    mapMediaSpots(
      layer,
      (media) => {
        const src = media.assetHash && urls.get(media.assetHash)
        return src ? { ...media, src } : media
      },
      pictures,
    ),
  )
}

/** Draws with the window's shared engine, in turn with all other pictures of slides. */
export const createRenderFunction =
  (urlForHash?: UrlForHash): ExportRenderFunction =>
  async (layers, canvasSize, options) => {
    const { targetWidth, targetHeight, format = 'webp', quality = 0.85, backgroundColor, backgroundUrl } = options
    const isJpeg = format === 'jpeg' || format === 'jpg'
    const backgroundEnabled = isJpeg || (options.backgroundEnabled ?? backgroundColor !== undefined)
    const request = {
      layers: urlForHash ? await inlineLayerImagesForExport(layers, urlForHash) : layers,
      canvasSize,
      targetSize: { width: targetWidth, height: targetHeight },
      mimeType: isJpeg ? 'image/jpeg' : `image/${format}`,
      quality,
      fullResolution: true,
      backgroundEnabled,
      ...(backgroundEnabled && { backgroundColor: backgroundColor ?? '#ffffff' }),
      ...(backgroundUrl && { backgroundUrl }),
    }
    return enqueueThumbnailRender(() => previewPorts.render(request))
  }
