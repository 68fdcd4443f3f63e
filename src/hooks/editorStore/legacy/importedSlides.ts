import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../../services/projectFolder/model/canvasFormats.ts'
import { canvasFormatForSize } from '../../../services/projectFolder/model/formatOfSize.ts'
import type { StoreSlide } from '../../../services/projectFolder/model/records.ts'
import { createMainVariant } from '../../../services/projectFolder/model/slides.ts'
import { getVariantKey } from '../../../services/projectFolder/model/variantKeys.ts'
import type { AdaptContext } from './adaptLayer.ts'
import { adaptManifestLayers, type ManifestDesign } from './manifestAdapter.ts'

/** A slide as importers hand it over. */
export interface ImportedSlide {
  name?: string
  canvasSize: Size
  layers: readonly Layer[]
  backgroundColor?: string | null
}
export interface MadeSlides {
  slides: StoreSlide[]
  availableFormats: CanvasFormat[]
  activeFormatId: string
}
interface Source extends ImportedSlide {
  id?: string
}

function makeSlides(sources: readonly Source[]): MadeSlides {
  const createdAt = Date.now()
  const formats = new Map<string, CanvasFormat>()
  const slides = sources.map(({ id, name, canvasSize, layers, backgroundColor }, order): StoreSlide => {
    const format = canvasFormatForSize(canvasSize)
    if (!formats.has(format.id)) formats.set(format.id, format)
    const variant = createMainVariant('en', format.id, layers, canvasSize)
    return {
      id: id || `slide_${createdAt}_${order}`,
      name: name || `Slide ${order + 1}`,
      order,
      createdAt,
      layers: variant.layers,
      primaryFormatId: format.id,
      primaryLanguage: 'en',
      variants: {
        [getVariantKey('en', format.id, 'main')]: { ...variant, ...(backgroundColor && { backgroundColor }) },
      },
    }
  })
  const activeFormatId = canvasFormatForSize(sources[0]?.canvasSize ?? DEFAULT_CANVAS_SIZE).id
  return { slides, availableFormats: [...formats.values()], activeFormatId }
}

export const slidesFromImportedPresentation = (slides: readonly ImportedSlide[]): MadeSlides => makeSlides(slides)

export const slidesFromLegacyDesigns = (designs: readonly ManifestDesign[], context?: AdaptContext): MadeSlides =>
  makeSlides(
    designs.map(({ id, name, dimensions, background, ...design }) => ({
      ...(id && { id }),
      ...(name && { name }),
      canvasSize: dimensions ?? { ...DEFAULT_CANVAS_SIZE },
      layers: adaptManifestLayers(design, context),
      backgroundColor: background?.color ?? null,
    })),
  )
