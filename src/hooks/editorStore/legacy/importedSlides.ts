import { formatForCanvasSize } from '../../../model/formatOfSize.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { DEFAULT_CANVAS_SIZE, type CanvasFormat } from '../../../model/canvasFormats.ts'
import type { StoreSlide } from '../../../model/records.ts'
import { createMainVariant } from '../../../model/slides.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import { createBackgroundLayer } from '../../../services/projectFolder/assets/mediaLayers.ts'
import { manifestFileUrl, type AdaptContext } from './adaptLayer.ts'
import { adaptManifestLayers, type ManifestDesign } from './manifestAdapter.ts'

/** A slide as importers hand it over. */
export interface ImportedSlide {
  name?: string
  canvasSize: Size
  layers: readonly Layer[]
  backgroundColor?: string | null
  /** A picture behind everything. */
  backgroundUrl?: string | null
  notes?: string
  groupId?: string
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
  const slides = sources.map((source, order): StoreSlide => {
    const { id, name, canvasSize, layers, backgroundColor, backgroundUrl, notes, groupId } = source
    const format = formatForCanvasSize(canvasSize)
    if (!formats.has(format.id)) formats.set(format.id, format)
    const variant = createMainVariant('en', format.id, layers, canvasSize)
    return {
      id: id || `slide_${createdAt}_${order}`,
      name: name || `Slide ${order + 1}`,
      order,
      createdAt,
      ...(notes && { notes }),
      ...(groupId && { groupId }),
      layers: variant.layers,
      primaryFormatId: format.id,
      primaryLanguage: 'en',
      variants: {
        [getVariantKey('en', format.id, 'main')]: {
          ...variant,
          ...(backgroundColor && { backgroundColor }),
          ...(backgroundUrl && { backgroundUrl }),
        },
      },
    }
  })
  const activeFormatId = formatForCanvasSize(sources[0]?.canvasSize ?? DEFAULT_CANVAS_SIZE).id
  return { slides, availableFormats: [...formats.values()], activeFormatId }
}

export const slidesFromImportedPresentation = (slides: readonly ImportedSlide[]): MadeSlides => makeSlides(slides)

const showsPictures = (layers: readonly Layer[]) =>
  layers.some(({ shape }) => shape?.fills?.some((fill) => fill.type === 'image' && fill.image?.src))

function sourceOfDesign(design: ManifestDesign, context: AdaptContext = {}): Source {
  const { id, name, dimensions, background } = design
  const canvasSize = dimensions ?? { ...DEFAULT_CANVAS_SIZE }
  const layers = adaptManifestLayers(design, context)
  const flattened = background?.has_flattened_background ? manifestFileUrl(background.file_path, context) : null
  // It holds the pictures too, which would then be seen twice.
  const isSeen = flattened && !showsPictures(layers)
  return {
    ...(id && { id }),
    ...(name && { name }),
    canvasSize,
    // A layer: only those are stored with their pictures, and reach the screens.
    layers: isSeen ? [createBackgroundLayer({ kind: 'image', src: flattened, canvasSize }), ...layers] : layers,
    backgroundColor: background?.enabled === false ? null : (background?.color ?? null),
  }
}
export const slidesFromLegacyDesigns = (designs: readonly ManifestDesign[], context?: AdaptContext): MadeSlides =>
  makeSlides(designs.map((design) => sourceOfDesign(design, context)))
