import { getRotatedBounds, unionOfRects, type Rect } from '../../geometry/transform.ts'
import { scaleLayers } from '../components.ts'
import { shiftTrees } from '../copies.ts'
import { coverCanvas, coversCanvas } from '../fitLayers.ts'
import type { Layer } from '../layer.ts'
import { createLayerTree } from '../layerTree.ts'
import type { Size } from '../mask.ts'

/** A layer that lies in no other, with all that it holds: it goes into a new canvas as one. */
export interface ReflowUnit {
  root: Layer
  /** The root first. */
  layers: Layer[]
  /** As it lies on the canvas, turned as it is. */
  box: Rect
  hasText: boolean
  isBackground: boolean
}

export const boxOnCanvas = (layer: Layer): Rect => getRotatedBounds(layer, layer.rotation || 0, layer.pivotOverride)

const isBackdrop = (layer: Layer, canvas: Size) =>
  layer.type !== 'text' && ((layer.role ?? layer.inferredRole) === 'background' || coversCanvas(layer, canvas))

export function reflowUnitsOf(layers: readonly Layer[], canvas: Size): ReflowUnit[] {
  const tree = createLayerTree(layers)
  return layers.flatMap((root) => {
    if (tree.parentOf(root)) return []
    const all = [root, ...tree.descendantsOf([root.id])]
    // A group's own box may be old; what it holds stands on the canvas by itself.
    const seen = root.type === 'group' && all.length > 1 ? tree.childrenOf(root.id) : [root]
    return {
      root,
      layers: all,
      box: unionOfRects(seen.map(boxOnCanvas)),
      hasText: all.some(({ type }) => type === 'text'),
      isBackground: all.length === 1 && isBackdrop(root, canvas),
    }
  })
}

/** In another size, with the corner of its box at a new place. */
export function placeUnit(unit: ReflowUnit, scale: number, corner: { x: number; y: number }): Layer[] {
  const { box } = unit
  return shiftTrees(
    scaleLayers(unit.layers, { scaleX: scale, scaleY: scale }),
    corner.x - box.x * scale,
    corner.y - box.y * scale,
  )
}
export const coverWithUnit = ({ root }: ReflowUnit, canvas: Size): Layer[] => [coverCanvas(root, canvas)]

/** The layers that were placed, in the order of the list that they came from; the others as copies. */
export function inOrderOf(layers: readonly Layer[], placed: readonly Layer[]): Layer[] {
  const byId = new Map(placed.map((layer) => [layer.id, layer]))
  return layers.map((layer) => byId.get(layer.id) ?? structuredClone(layer))
}
