import type { LinkedFile, Layer as PsdLayer } from 'ag-psd'
import type { ManifestLayer } from '../../hooks/editorStore/legacy/manifestLayer.ts'
import { mapPsdAdjustment } from './psdAdjustments.ts'
import { mapPsdLayerEffects, type PsdEffects } from './psdEffects.ts'
import { newMask, outlineMask, paintedMask, silhouetteMask, type MaskPicture } from './psdMasks.ts'
import { keepPicture, pictureAssets, type PsdPictures } from './psdPictures.ts'
import { mapPsdVectorPaint, mapPsdVectorShape } from './psdShapes.ts'
import { mapPsdText } from './psdText.ts'
import { blendModeOf, boxAround, boxOfEdges, type Box } from './psdValues.ts'

export type DesignPart = ManifestLayer & { id: string; bounds: Box; effects?: PsdEffects; isHeldBack?: boolean }
/** The reading of one artboard, or of a document without any. */
export interface Walk {
  idPrefix: string
  /** In the document. */
  canvas: Box
  globalLight: number | undefined
  linkedFiles: readonly LinkedFile[]
  pictures: PsdPictures
  /** Names of layers that could not be read. */
  leftOut: string[]
  /** So far, the lowest first. */
  parts: DesignPart[]
}

/** Null for a layer that shows nothing. */
async function contentOf(layer: PsdLayer, name: string, walk: Walk): Promise<Partial<ManifestLayer> | null> {
  if (layer.children) return { type: 'group' }
  if (layer.text) return mapPsdText(layer.text, boxOfEdges(layer))
  if (layer.adjustment) return { type: 'adjustment', adjustment_data: mapPsdAdjustment(layer.adjustment) }
  // Patterns and noise have no fill here: their pixels keep the look.
  const isShape = layer.vectorFill ? mapPsdVectorPaint(layer.vectorFill) || !layer.imageData : layer.vectorStroke
  if (isShape) return mapPsdVectorShape(layer, walk.canvas)
  const assets = await pictureAssets(layer, name, walk)
  return assets ? { type: 'image', assets } : null
}

function addMask(part: DesignPart, name: string, picture: MaskPicture | null, { canvas, pictures }: Walk): void {
  if (!picture) return
  const { content, box, channel, defaultColor, invert = false } = picture
  // A group's masks lie on the slide, those of other layers in their box.
  const corner = part.type === 'group' ? canvas : { ...part.bounds, y: part.bounds.y - (part.pivotOverride?.y ?? 0) }
  const textureSource = {
    src: keepPicture(pictures, content, `${part.name} mask`),
    fit: 'none' as const,
    channel,
    invert: false,
    levels: { black: 0, white: 255 },
    scale: 1,
    rotation: 0,
    offset: { x: box.x - corner.x, y: box.y - corner.y },
    defaultColor,
    ...(part.type !== 'group' && { originalBounds: { width: part.bounds.width, height: part.bounds.height } }),
  }
  part.masks = [...(part.masks ?? []), newMask('texture', name, { invert, textureSource })]
}

async function convertPsdLayer(layer: PsdLayer, parentGroup: string | undefined, walk: Walk) {
  const index = walk.parts.length
  const name = layer.name || `Layer ${index}`
  const content = await contentOf(layer, name, walk)
  if (!content) return null
  const part = {
    id: `psd_${walk.idPrefix}${index}`,
    name,
    zIndex: index,
    bounds: boxOfEdges(layer),
    visible: !layer.hidden,
    opacity: layer.opacity ?? 1,
    fillOpacity: layer.fillOpacity,
    blendMode: blendModeOf(layer.blendMode),
    parentGroup,
    effects: mapPsdLayerEffects(layer.effects, walk.globalLight),
    ...content,
  } as DesignPart
  addMask(part, 'Layer mask', await paintedMask(layer), walk)
  if (!layer.vectorFill && !layer.vectorStroke) addMask(part, 'Vector mask', await outlineMask(layer), walk)
  // An adjustment knows no mask here, and would act on everything.
  if (part.adjustment_data && part.masks && part.visible) return { ...part, visible: false, isHeldBack: true }
  return part
}

/** A fill has no opacity, blend mode or mask of its own to take along. */
const isPlainPicture = ({ assets, visible, opacity, fillOpacity = 1, blendMode, masks, effects }: DesignPart) =>
  assets &&
  !assets[0]!.placement &&
  visible &&
  opacity! * fillOpacity === 1 &&
  blendMode === 'normal' &&
  !masks &&
  !effects

interface ClipTarget {
  part: DesignPart
  layer: PsdLayer
  /** Then what is clipped further lies above that, and can't become part of the target. */
  isCovered?: boolean
}
/** True when the target took the clipping layer in, as a fill or an effect. */
function clipInto({ part: target, isCovered }: ClipTarget, part: DesignPart): boolean {
  if (isCovered) return false
  if (part.adjustment_data && part.visible && target.type !== 'group') {
    target.affectingAdjustments = [...(target.affectingAdjustments ?? []), part.adjustment_data]
    return (part.isClippingAdjustment = true)
  }
  const paint = target.shape_data ?? target.vector_data
  if (!paint || paint.imageFill || target.affectingAdjustments || !isPlainPicture(part)) return false
  const { x, y, width: naturalWidth, height: naturalHeight } = part.bounds
  const position = { x: x - target.bounds.x, y: y - target.bounds.y }
  paint.imageFill = { file_path: part.assets![0]!.file_path, fit: 'none', position, naturalWidth, naturalHeight }
  return (part.isClippingImage = true)
}

async function resolvePsdClipping(part: DesignPart, target: ClipTarget | null, walk: Walk): Promise<void> {
  if (!target) return console.warn(`[PSD Reader] Clipping layer "${part.name}" has no target`)
  if (clipInto(target, part)) return
  target.isCovered ||= part.visible
  part.visible &&= target.part.visible
  const { id: layerId, name, shape_data: shape, vector_data: vector } = target.part
  if (part.adjustment_data) part.adjustment_data.isClipped = true
  else if (shape || vector) {
    const mask = newMask('shape', `Clipped to ${name}`, { shapeSource: { layerId, useStroke: false } })
    part.masks = [...(part.masks ?? []), mask]
  } else {
    const silhouette = await silhouetteMask(target.layer)
    addMask(part, `Clipped to ${name}`, silhouette, walk)
    // Unmasked, it would cover the design.
    if (!silhouette) part.visible = false
  }
}

/** Adds the layers, and what is in their groups, to `walk.parts`. */
export async function walkPsdLayers(layers: readonly PsdLayer[], walk: Walk, parentId?: string): Promise<void> {
  let target: ClipTarget | null = null
  for (const layer of layers) {
    const part = await convertPsdLayer(layer, parentId, walk).catch((error: unknown) => {
      console.warn(`[PSD Reader] Failed to extract bitmap for layer "${layer.name}":`, error)
      walk.leftOut.push(layer.name ?? '')
      return null
    })
    if (!layer.clipping) target = part && { part, layer }
    if (!part) continue
    const firstChild = walk.parts.push(part)
    if (layer.children) {
      await walkPsdLayers(layer.children, walk, part.id)
      part.bounds = boxAround(walk.parts.slice(firstChild).map(({ bounds }) => bounds)) ?? walk.canvas
    }
    if (layer.clipping) await resolvePsdClipping(part, target, walk)
  }
}
