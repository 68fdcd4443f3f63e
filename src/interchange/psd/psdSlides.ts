import { inferSlideKind } from '../../content/pour/inferRoles.ts'
import { adaptManifestLayers } from '../../hooks/editorStore/legacy/manifestAdapter.ts'
import type { MediaSource } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { restoreLayerAssetUrls } from '../../services/projectFolder/assets/assetRefs.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { CANVAS_FORMAT_PRESETS, type CanvasFormat } from '../../model/canvasFormats.ts'
import { formatForCanvasSize } from '../../model/formatOfSize.ts'
import { randomBase36 } from '../../model/ids.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import { mapMediaSpots } from '../../model/mediaSpots.ts'
import type { StoreSlide } from '../../model/records.ts'
import { createMainVariant } from '../../model/slides.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import type { PsdPictures } from './psdPictures.ts'
import type { DesignImportManifest, OnProgress, PsdDesign } from './readPsd.ts'

/** By the paths that layers name. */
type StoredPictures = ReadonlyMap<string, MediaSource>

/** A picture that can't be stored now is still shown, and saving tries again. */
export async function persistPsdImport(
  pictures: PsdPictures,
  assets: Pick<AssetService, 'importAsset' | 'getAssetUrl'>,
  onProgress?: OnProgress,
): Promise<StoredPictures> {
  const stored = new Map<string, MediaSource>()
  for (const [at, [path, file]] of [...pictures].entries()) {
    if (at % 5 === 0) onProgress?.(`Saving assets (${at + 1}/${pictures.size})...`, 85 + (at / pictures.size) * 10)
    try {
      const { hash } = await assets.importAsset(file)
      stored.set(path, { src: (await assets.getAssetUrl(hash)) ?? URL.createObjectURL(file), assetHash: hash })
    } catch (error) {
      console.error(`[persistPSD] Failed to import blob asset for layer ${file.name}:`, error)
      stored.set(path, { src: URL.createObjectURL(file) })
    }
  }
  return stored
}

const picturesOf = { video: false, children: false }
export const setLayerImageAssetHash = (layer: Layer, assetHash: string): Layer =>
  mapMediaSpots(layer, (media) => ({ ...media, assetHash }), picturesOf)
/** `hashes`: by layer id. */
export const applyAssetHashesToLayers = (layers: readonly Layer[], hashes: ReadonlyMap<string, string>): Layer[] =>
  layers.map((layer) => (hashes.has(layer.id) ? setLayerImageAssetHash(layer, hashes.get(layer.id)!) : layer))
export const resolveLayerAssetUrls = (
  layers: readonly Layer[],
  assets: Pick<AssetService, 'getAssetUrl'>,
): Promise<Layer[]> => restoreLayerAssetUrls(layers, (hash) => assets.getAssetUrl(hash))

/** Several presets have the same size: the artboard's name chooses among them. */
function formatOfDesign({ name, dimensions }: PsdDesign): CanvasFormat {
  const words = name.toLowerCase().split(/[^a-z]+/)
  const named = CANVAS_FORMAT_PRESETS.find(
    ({ width, height, intent }) => width === dimensions.width && height === dimensions.height && words.includes(intent),
  )
  return named ?? formatForCanvasSize(dimensions)
}

function buildSlideFromMultiArtboardManifest(
  name: string,
  designs: readonly PsdDesign[],
  stored: StoredPictures,
): StoreSlide {
  const createdAt = Date.now()
  const id = `slide_${createdAt}_${randomBase36(9)}`
  const variants = designs.map((design) => {
    const adapted = adaptManifestLayers(design).map((layer) =>
      mapMediaSpots(layer, (media) => ({ ...media, ...stored.get(media.src ?? '') })),
    )
    // Every document counts its layers from the same start.
    const layers = remapLayerIds(adapted, new Map(adapted.map((layer) => [layer.id, `${id}_${layer.id}`])))
    const variant = createMainVariant('en', formatOfDesign(design).id, layers, design.dimensions)
    return { ...variant, ...(design.background && { backgroundColor: design.background.color }) }
  })
  const { layers, formatId: primaryFormatId } = variants[0]!
  const designRole = inferSlideKind(layers)
  return {
    id,
    name,
    order: 0,
    createdAt,
    layers,
    primaryFormatId,
    primaryLanguage: 'en',
    fileType: 'design',
    variants: Object.fromEntries(variants.map((variant) => [getVariantKey('en', variant.formatId, 'main'), variant])),
    ...(designRole && { designRole }),
  }
}

/** One slide with a variant for each format. A further artboard of a format gets a slide of its own. */
export function buildSlidesFromManifest({ document: { name }, designs }: DesignImportManifest, stored: StoredPictures) {
  const formats = designs.map(formatOfDesign)
  const isFirst = (_: unknown, at: number) => formats.findIndex(({ id }) => id === formats[at]!.id) === at
  const further = designs.filter((design, at) => !isFirst(design, at))
  const slides = [
    buildSlideFromMultiArtboardManifest(name, designs.filter(isFirst), stored),
    ...further.map((design) => buildSlideFromMultiArtboardManifest(design.name, [design], stored)),
  ]
  return { slides, formats: formats.filter(isFirst) }
}

const undrawnAdjustments: Record<string, string> = {
  exposure: 'exposure',
  colorbalance: 'color balance',
  photofilter: 'photo filter',
  channelmixer: 'channel mixer',
  selectivecolor: 'selective color',
  colorlookup: 'color lookup',
  blackwhite: 'black & white',
}
const undrawnBlendModes = ['dissolve', 'darker-color', 'lighter-color', 'hue']
const uncarriedEffects: Record<string, string> = { pattern_overlay: 'pattern overlay', satin: 'satin' }

/** What will look different from the document: what the slide keeps without drawing it, and what it can't hold. */
export function listDifferences({ designs, leftOut }: DesignImportManifest): { kept: string[]; lost: string[] } {
  const shown = designs.flatMap(({ layers }) => layers).filter(({ visible }) => visible)
  const kept = shown.flatMap(({ adjustment_data: adjustment, blendMode = '', opacity = 1, isClippingAdjustment }) => [
    isClippingAdjustment && adjustment?.kind === 'blackwhite' ? [] : (undrawnAdjustments[adjustment?.kind ?? ''] ?? []),
    adjustment && opacity < 1 ? 'opacity of adjustments' : [],
    undrawnBlendModes.includes(blendMode) ? `${blendMode.replace('-', ' ')} blending` : [],
  ])
  const effects = shown.flatMap(({ effects }) => effects?.enabled_effects ?? [])
  const lost = [...effects.flatMap((key) => uncarriedEffects[key] ?? []), ...leftOut.map((name) => `layer "${name}"`)]
  return { kept: [...new Set(kept.flat())], lost: [...new Set(lost)] }
}

/** The same for the person; empty when nothing differs. */
export function describeDifferences(manifest: DesignImportManifest): string {
  const { kept, lost } = listDifferences(manifest)
  const heldBack = manifest.designs.flatMap(({ layers }) => layers).filter(({ isHeldBack }) => isHeldBack)
  const sentences = [
    kept.length && `${kept.join(', ')} preserved but can't render yet`,
    heldBack.length && `adjustments with a mask are hidden (${heldBack.map(({ name }) => name).join(', ')})`,
    lost.length && `without ${lost.join(', ')}`,
  ]
  return sentences.filter(Boolean).join('; ')
}
