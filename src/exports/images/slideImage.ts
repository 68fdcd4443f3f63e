import type { Layer } from '../../layers/layer.ts'
import { computeVariantContentHash } from '../../model/contentFingerprints.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import { opaqueGround, type ExportedSlide } from '../exportedSlides.ts'
import type { ExportManager } from '../ExportManager.ts'
import type { ExportVariant } from '../exportNames.ts'
import { renderSlideToBlob } from '../exportRender.ts'

export type ImageFormat = 'jpg' | 'png' | 'webp'
export interface ImageChoices {
  format: ImageFormat
  /** 0 to 100. */
  quality: number
  /** Pixels of the picture for each of the slide. */
  scale: number
  /** PNG only. */
  transparent: boolean
}
export interface SlideImage {
  name: string
  blob: Blob
}

/** As the project's own exports are made; other qualities draw anew. */
export const usualQuality = 95

/** The same as that of the project's own exports, wherever the picture is the same. */
function contentHashOf(slide: ExportedSlide, { format, quality }: ImageChoices): string {
  const { layers, canvasSize, backgroundColor, backgroundEnabled, backgroundUrl } = slide
  const hash = computeVariantContentHash({
    layers: layers as Layer[],
    canvasSize,
    ...(backgroundColor && { backgroundColor }),
    ...(backgroundUrl && { backgroundUrl }),
    ...(backgroundEnabled !== Boolean(backgroundColor) && { backgroundEnabledOverride: backgroundEnabled }),
  })
  return format === 'jpg' && quality !== usualQuality ? `${hash}-${quality}` : hash
}

/** The snapshots of a slide share one file in the project's exports, which belongs to the main one. */
const isKept = (slide: ExportedSlide) => parseVariantKey(slide.variantKey)?.snapshotId === 'main'

/** The project's own export where that is what is wanted, so that nothing is drawn twice; else a new picture. */
export async function makeSlideImage(
  given: ExportedSlide,
  exportVariant: ExportVariant,
  choices: ImageChoices,
  manager: ExportManager | null,
): Promise<SlideImage> {
  const { format, quality, scale, transparent } = choices
  const slide: ExportedSlide = format === 'png' ? given : { ...given, ...opaqueGround(given) }
  const { layers, canvasSize, languageCode, slideNumber, slideName, variantKey, slideId, ...background } = slide
  const backgroundEnabled = background.backgroundEnabled && !transparent
  if (manager && format !== 'webp' && scale === 1 && isKept(slide) && (await manager.hasFormatOf(variantKey))) {
    const { blob, path } = await manager.exportImage({
      slideId,
      variantKey,
      slideNumber,
      slideName,
      layers,
      canvasSize,
      ...background,
      backgroundEnabled,
      exportVariant,
      format: format === 'jpg' ? 'jpeg' : 'png',
      quality: quality / 100,
      contentHash: contentHashOf({ ...slide, backgroundEnabled }, choices),
    })
    return { blob, name: path.split('/').at(-1)! }
  }
  const blob = await renderSlideToBlob(layers, canvasSize.width, canvasSize.height, {
    imageFormat: format,
    quality,
    scale,
    languageCode,
    ...background,
    backgroundEnabled,
    preserveTransparency: transparent,
  })
  return { blob, name: '' }
}
