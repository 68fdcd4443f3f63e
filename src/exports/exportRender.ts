import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import type { ResolvedTextBuild } from '../motion/resolved.ts'
import { previewPorts } from '../previews/previewPorts.ts'
import { enqueueThumbnailRender } from '../previews/renderQueue.ts'
import { mapMediaSpots, visitMediaSpots } from '../model/mediaSpots.ts'
import { getCurrentProjectService } from '../services/projectFolder/project/ProjectService.ts'

export type ExportFormat = 'webp' | 'png' | 'jpeg' | 'jpg'
/** What a moment of a film or a set of live values adds to the picture of a slide. */
interface ExportMoment {
  motionTimeMs?: number
  textBuild?: ResolvedTextBuild
  /** What values of the layers are looked up in. */
  resolveScope?: unknown
  /** Of the words, where layers hold several; that of the editor when absent. */
  languageCode?: string
  /** Lines that come at a later click are left out; whole layers are the caller's to leave out. */
  buildStep?: number
}
export interface ExportRenderOptions extends ExportMoment {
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
    const { motionTimeMs, textBuild, languageCode, buildStep } = options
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
      ...(motionTimeMs !== undefined && { motionTimeMs }),
      ...(textBuild && { textBuild }),
      ...(languageCode && { languageCode }),
      ...(buildStep !== undefined && { buildStep }),
      ...('resolveScope' in options && { resolveScope: options.resolveScope }),
    }
    return enqueueThumbnailRender(() => previewPorts.render(request))
  }

export interface SlideImageOptions extends ExportMoment {
  /** Pixels of the picture for each of the slide. */
  scale?: number
  imageFormat: 'jpg' | 'png' | 'webp'
  /** 0 to 100. */
  quality: number
  /** PNG only. */
  preserveTransparency?: boolean
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
}
const urlInOpenProject: UrlForHash = async (hash) => getCurrentProjectService()?.assetService.getAssetUrl(hash)

/** A picture in the terms of the export screens. Only PNG can leave the background out. */
export function renderSlideToBlob(
  layers: readonly Layer[],
  width: number,
  height: number,
  options: SlideImageOptions,
  urlForHash: UrlForHash = urlInOpenProject,
): Promise<Blob> {
  const { scale = 1, imageFormat, quality, preserveTransparency, backgroundEnabled, ...more } = options
  const { backgroundColor = '#ffffff', backgroundUrl, ...moment } = more
  const isClear = imageFormat === 'png' && (preserveTransparency === true || !backgroundEnabled)
  return createRenderFunction(urlForHash)(
    layers,
    { width, height },
    {
      targetWidth: Math.round(width * scale),
      targetHeight: Math.round(height * scale),
      format: imageFormat,
      quality: quality / 100,
      backgroundEnabled: !isClear,
      ...(!isClear && { backgroundColor }),
      ...(!isClear && backgroundUrl && { backgroundUrl }),
      ...moment,
    },
  )
}
