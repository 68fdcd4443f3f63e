import { inferSlideKind } from '../../../content/pour/inferRoles.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { normalizeCanvasFormat } from '../../../model/formatLists.ts'
import { randomBase36 } from '../../../model/ids.ts'
import { remapLayerIds } from '../../../model/layerIds.ts'
import type { StoreSlide, StoreVariant } from '../../../model/records.ts'
import { createMainVariant } from '../../../model/slides.ts'
import { getVariantKey } from '../../../model/variantKeys.ts'
import type { MadeSlides } from './importedSlides.ts'
import { adaptManifestLayers, type ManifestDesign } from './manifestAdapter.ts'

interface BatchFormat extends Size {
  id: string
  label?: string
  ratio?: string
}
interface Artboard {
  format: BatchFormat
  design: ManifestDesign
}
/** Several layered files read at once, each with one artboard or more. */
export interface BatchImportResult {
  success: boolean
  projectName: string
  /** The first is the primary one. */
  detectedFormats: BatchFormat[]
  psdResults: {
    success: boolean
    fileName: string
    manifest?: { designs: readonly ManifestDesign[] } | null
    assetBaseUrl?: string
    formats: Artboard[]
  }[]
}

/** Two files may hold layers of the same ids. */
const withOwnIds = (layers: readonly Layer[], slideId: string): Layer[] =>
  remapLayerIds(layers, new Map(layers.map(({ id }) => [id, `${slideId}_${id}`])))

interface SlideOptions {
  languageCode: string
  assetBaseUrl: string
  /** The format that leads, where the file has it. */
  primary?: string | undefined
}
function slideOf(
  name: string,
  artboards: readonly Artboard[],
  { languageCode, assetBaseUrl, primary }: SlideOptions,
): StoreSlide {
  const now = Date.now()
  const id = `slide_${now}_${randomBase36(9)}`
  const variants = artboards.map(({ format, design }): StoreVariant => {
    const layers = withOwnIds(adaptManifestLayers(design, { assetBaseUrl }), id)
    const { width, height } = design.dimensions ?? format
    return createMainVariant(languageCode, format.id, layers, { width, height })
  })
  const lead = variants.find((variant) => variant.formatId === primary) ?? variants[0]!
  const designRole = inferSlideKind(variants[0]!.layers)
  return {
    id,
    name,
    order: 0,
    createdAt: now,
    layers: lead.layers,
    primaryFormatId: lead.formatId,
    primaryLanguage: languageCode,
    variants: Object.fromEntries(
      variants.map((variant) => [getVariantKey(languageCode, variant.formatId, 'main'), variant]),
    ),
    ...(designRole && { designRole }),
  }
}

/** One slide for each file with a variant in each format, and one for every further artboard of a format. */
export function slidesFromBatch({ psdResults, detectedFormats }: BatchImportResult, languageCode: string): MadeSlides {
  const primary = detectedFormats[0]?.id
  const slides = psdResults.flatMap(({ success, manifest, fileName, formats, assetBaseUrl = '' }) => {
    if (!success || !manifest || !formats.length) return []
    const name = fileName.replace(/\.ps[db]$/i, '').replaceAll('_', ' ')
    const ids = [...new Set(formats.map(({ format }) => format.id))]
    const byFormat = ids.map((id) => formats.filter(({ format }) => format.id === id))
    const further = byFormat.flatMap((artboards) =>
      artboards.slice(1).map((artboard, index) => {
        return slideOf(artboard.design.name || `${name} ${index + 2}`, [artboard], { languageCode, assetBaseUrl })
      }),
    )
    return [
      slideOf(
        name,
        byFormat.map(([first]) => first!),
        { languageCode, assetBaseUrl, primary },
      ),
      ...further,
    ]
  })
  return {
    slides: slides.map((slide, order) => ({ ...slide, order })),
    availableFormats: detectedFormats.map((format) =>
      normalizeCanvasFormat({ ...format, isCustom: format.id.startsWith('custom_') }),
    ),
    activeFormatId: primary ?? 'hd',
  }
}
