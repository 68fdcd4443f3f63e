import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import { contentAtSize } from '../layers/scaleContent.ts'
import type { Rect } from './transform.ts'

/** Position and size along one axis after the holder went from one length to another. */
function constrainAxis(
  mode: string | undefined,
  start: number,
  length: number,
  from: number,
  to: number,
  keepsLength: boolean,
): [start: number, length: number] {
  const factor = from ? to / from : 1
  if (mode === 'right' || mode === 'bottom') return [start + to - from, length]
  if (mode === 'center') return [start + (to - from) / 2, length]
  if (mode === 'stretch') return [start, keepsLength ? length : Math.max(0, length + to - from)]
  if (mode === 'scale') return [start * factor, keepsLength ? length : length * factor]
  return [start, length]
}

/** The box of a frame's child, counted from the frame's corner, after the frame changed its size. */
export function applyFluidConstraints(layer: Layer, oldSize: Size, newSize: Size): Rect {
  const { x, y, width, height, constraints, frame } = layer
  if (!constraints) return { x, y, width, height }
  const [nextX, nextWidth] = constrainAxis(
    constraints.hMode,
    x,
    width,
    oldSize.width,
    newSize.width,
    !!frame?.autoSizeX,
  )
  const [nextY, nextHeight] = constrainAxis(
    constraints.vMode,
    y,
    height,
    oldSize.height,
    newSize.height,
    !!frame?.autoSizeY,
  )
  return { x: nextX, y: nextY, width: nextWidth, height: nextHeight }
}

type Constraints = Layer['constraints']
const isSameBox = (a: Rect, b: Rect) => a.x === b.x && a.y === b.y && a.width === b.width && a.height === b.height

/** Re-places the layers that `parentId` holds, and what lies in them: frames resize theirs, groups take theirs along. */
function placeChildren(
  layers: readonly Layer[],
  parentId: string | undefined,
  boxOf: (child: Layer) => Rect,
  placed: Map<string, Layer>,
): void {
  for (const child of layers) {
    if ((child.parentId || undefined) !== parentId || placed.has(child.id)) continue
    const box = boxOf(child)
    if (isSameBox(box, child)) continue
    placed.set(child.id, { ...child, ...contentAtSize(child, box), ...box })
    if (child.type === 'frame')
      placeChildren(layers, child.id, (inner) => applyFluidConstraints(inner, child, box), placed)
    if (child.type === 'group') {
      const [dx, dy] = [box.x - child.x, box.y - child.y]
      placeChildren(layers, child.id, ({ x, y, width, height }) => ({ x: x + dx, y: y + dy, width, height }), placed)
    }
  }
}

/** A frame's box changed: its children follow by their constraints. */
export function resizeFrameChildren(layers: readonly Layer[], frameId: string, oldRect: Size, newRect: Size): Layer[] {
  const placed = new Map<string, Layer>()
  placeChildren(layers, frameId, (child) => applyFluidConstraints(child, oldRect, newRect), placed)
  return layers.map((layer) => placed.get(layer.id) ?? layer)
}

/** The same rule for a whole canvas; `constraintsOf` may name constraints that a layer doesn't hold itself. */
export function applyConstraintLayout(
  layers: readonly Layer[],
  oldCanvas: Size,
  newCanvas: Size,
  constraintsOf: (layer: Layer) => Constraints = (layer) => layer.constraints,
): Layer[] {
  const placed = new Map<string, Layer>()
  const boxOf = (layer: Layer) => {
    const { constraints: _own, ...rest } = layer
    const constraints = constraintsOf(layer)
    return applyFluidConstraints({ ...rest, ...(constraints && { constraints }) }, oldCanvas, newCanvas)
  }
  placeChildren(layers, undefined, boxOf, placed)
  return layers.map((layer) => placed.get(layer.id) ?? layer)
}
