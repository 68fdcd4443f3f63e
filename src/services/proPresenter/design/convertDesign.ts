import type { ResolverContext } from '../../../fills/resolveValue.ts'
import { getCanvasMatrix } from '../../../geometry/canvasPlace.ts'
import { applyMatrix, decomposeMatrix } from '../../../geometry/transform.ts'
import type { Layer } from '../../../layers/layer.ts'
import { createLayerTree, type LayerTree } from '../../../layers/layerTree.ts'
import type { Size } from '../../../layers/mask.ts'
import { stableLayerSignature } from '../../../layers/signatures.ts'
import type { ProPresenterTextLayer } from '../writing/buildInput.ts'
import { analyzeLayer, hasGroupStack, textNeedsGeometryFlatten, type ExportMode } from './analyzeLayer.ts'
import { toProPresenterTextLayer, type Placement } from './textLayer.ts'

/** One slide in one language and format. */
export interface DesignSource {
  id: string
  name: string
  /** The cue group; the slide's name when absent. */
  sectionName?: string
  dimensions: Size
  layers: readonly Layer[]
  /** Only what is switched on. */
  background?: { color?: string; url?: string }
  notes?: string
}

export interface ExportText {
  layerId: string
  text: ProPresenterTextLayer
  /** ProPresenter can't draw it as it looks here. */
  needsBaking: boolean
}
export interface ProPresenterExportDesign extends DesignSource {
  /** From front to back, as are `pictures`. */
  texts: ExportText[]
  /** Outermost layers that become pictures of their own. */
  pictures: Layer[]
}

export function holdersOf(layer: Layer, tree: LayerTree): Layer[] {
  const holders: Layer[] = []
  for (let parent = tree.parentOf(layer); parent && !holders.includes(parent); parent = tree.parentOf(parent))
    holders.push(parent)
  return holders
}
const isShown = (layer: Layer, tree: LayerTree) =>
  [layer, ...holdersOf(layer, tree)].every(({ visible }) => visible !== false)

const inPaintOrder = (layers: readonly Layer[], tree: LayerTree): Layer[] =>
  layers.flatMap((layer) => [layer, ...inPaintOrder(tree.childrenOf(layer.id), tree)])
const outermostOf = (tree: LayerTree) => tree.parentsFirst.filter((layer) => !tree.parentOf(layer))

export function placementOf(layer: Layer, tree: LayerTree): Placement & { isUpright: boolean } {
  const matrix = getCanvasMatrix(layer, tree)
  const { scaleX, scaleY, rotation, skewX } = decomposeMatrix(matrix)
  const centre = applyMatrix(matrix, { x: layer.width / 2, y: layer.height / 2 })
  const [width, height] = [layer.width * Math.abs(scaleX), layer.height * Math.abs(scaleY)]
  return {
    box: { x: centre.x - width / 2, y: centre.y - height / 2, width, height, rotation },
    scale: Math.abs(scaleY),
    // Slides don't fade groups either.
    opacity: [layer, ...holdersOf(layer, tree)].reduce(
      (share, { type, opacity }) => (type === 'group' ? share : share * opacity),
      1,
    ),
    isUpright: Math.abs(scaleX - scaleY) < 0.01 && Math.abs(skewX) < 0.01,
  }
}

function convertText(layer: Layer, tree: LayerTree, mode: ExportMode, values: ResolverContext): ExportText[] {
  // As a mask it shapes another layer, and is no text that anybody reads.
  if (layer.type !== 'text' || layer.isMaskSourceFor?.length || !isShown(layer, tree)) return []
  const placement = placementOf(layer, tree)
  const text = toProPresenterTextLayer(layer, placement, values)
  const isReshaped = holdersOf(layer, tree).some((holder) => hasGroupStack(holder) || holder.masks?.length)
  const isBent = !placement.isUpright || textNeedsGeometryFlatten(layer)
  const needsBaking = isReshaped || isBent || analyzeLayer(layer, mode).needsBaking
  return text ? [{ layerId: layer.id, text, needsBaking }] : []
}

/** Those above everything that has to stay in the background: any other would change its place in the stack. */
function separatePictures(tree: LayerTree): Layer[] {
  const artwork = outermostOf(tree).filter((layer) => layer.type !== 'text' && layer.visible !== false)
  const readsBeneath = ({ type, blendMode = 'normal' }: Layer) =>
    type === 'adjustment' || !['normal', 'source-over', 'pass-through'].includes(blendMode)
  const isBaked = (layer: Layer) =>
    layer.tier === 'background' || readsBeneath(layer) || analyzeLayer(layer, 'editable').needsBaking
  return artwork.slice(artwork.findLastIndex(isBaked) + 1).toReversed()
}

/** Sorts a slide's layers into what stays editable; all the rest belongs to its background picture. */
export function convertDesign(
  source: DesignSource,
  mode: ExportMode,
  values: ResolverContext = {},
): ProPresenterExportDesign {
  const tree = createLayerTree(source.layers)
  const frontToBack = mode === 'non-editable' ? [] : inPaintOrder(outermostOf(tree), tree).toReversed()
  return {
    ...source,
    texts: frontToBack.flatMap((layer) => convertText(layer, tree, mode, values)),
    pictures: mode === 'editable' ? separatePictures(tree) : [],
  }
}

const withoutPaint = (holder: Layer): Layer => ({
  ...holder,
  fills: [],
  frame: holder.frame && { ...holder.frame, strokes: [] },
})

/**
 * The slide's layers with only these to be seen; null when that leaves nothing. The others stay, clear: they hold their
 * neighbours in place, or mask them.
 */
export function showingOnly(layers: readonly Layer[], isSeen: (layer: Layer) => boolean): Layer[] | null {
  const tree = createLayerTree(layers)
  const seen = new Set(layers.filter((layer) => isSeen(layer) && isShown(layer, tree)))
  const paints = ({ type, text }: Layer) => type !== 'group' && text?.content !== ''
  if (![...seen].some(paints)) return null
  const holders = new Set([...seen].flatMap((layer) => holdersOf(layer, tree)))
  return layers.map((layer) => {
    if (seen.has(layer) || layer.isMaskSourceFor?.length) return layer
    if (!holders.has(layer)) return { ...layer, opacity: 0 }
    return layer.type === 'frame' ? withoutPaint(layer) : layer
  })
}

const unseenKeys = new Set(['name', 'locked', 'collapsed'])

/** Equal for layers that look alike, on whichever slides they lie. */
export const lookOfLayer = (layer: Layer): string =>
  stableLayerSignature(layer, unseenKeys).replace(/"id":"[^"]*",?/g, '')
