import { unionOfRects, type Rect } from '../../geometry/transform.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { coverWithUnit, inOrderOf, placeUnit, reflowUnitsOf, type ReflowUnit } from './reflowUnits.ts'

export const reflowTuning = {
  /** Of the canvas, at each of its edges. */
  safeShare: 0.05,
  /** A block whose middle lies nearer to an edge keeps its distance from that edge. */
  nearEdgeShare: 0.35,
  /** Texts this close to each other are read as one. */
  stackCentreShare: 0.1,
  stackGapShare: 0.15,
}

const centreOf = (box: Rect) => ({ x: box.x + box.width / 2, y: box.y + box.height / 2 })
const holds = (box: Rect, { x, y }: { x: number; y: number }) =>
  x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height

/** A title over its subtitle, or words on the panel behind them: apart they would no longer make sense. */
function belongTogether(a: ReflowUnit, b: ReflowUnit, canvas: Size): boolean {
  if (holds(a.box, centreOf(b.box)) || holds(b.box, centreOf(a.box))) return true
  if (a.root.type !== 'text' || b.root.type !== 'text') return false
  const apart = Math.abs(centreOf(a.box).x - centreOf(b.box).x)
  const gap = Math.max(a.box.y, b.box.y) - Math.min(a.box.y + a.box.height, b.box.y + b.box.height)
  return apart < canvas.width * reflowTuning.stackCentreShare && gap < canvas.height * reflowTuning.stackGapShare
}

export function findBlocks(units: readonly ReflowUnit[], canvas: Size): ReflowUnit[][] {
  const blocks: ReflowUnit[][] = []
  for (const unit of units) {
    const near = blocks.filter((block) => block.some((member) => belongTogether(member, unit, canvas)))
    for (const block of near) blocks.splice(blocks.indexOf(block), 1)
    blocks.push([...near.flat(), unit])
  }
  return blocks
}

/** Where a block begins along one axis: as near to its edge of the canvas as it was, inside the safe area. */
function placeAlong(start: number, length: number, from: number, scale: number, to: number): number {
  const [edge, newEdge] = [from * reflowTuning.safeShare, to * reflowTuning.safeShare]
  const [room, newRoom] = [from - 2 * edge, to - 2 * newEdge]
  const newLength = length * scale
  const middle = (start + length / 2) / from
  const wanted =
    middle < reflowTuning.nearEdgeShare
      ? newEdge + ((start - edge) / room) * newRoom
      : middle > 1 - reflowTuning.nearEdgeShare
        ? to - newEdge - newLength - ((from - edge - start - length) / room) * newRoom
        : to / 2 + (middle - 0.5) * from * scale - newLength / 2
  // What ran up to the edge of the canvas may do so again.
  const least = start < edge ? 0 : newEdge
  const most = to - newLength - (start + length > from - edge ? 0 : newEdge)
  return Math.max(least, Math.min(wanted, most))
}

const isPlain = ({ layers: [layer, ...others] }: ReflowUnit) =>
  !others.length && layer!.type === 'shape' && !layer!.rotation && !layer!.pivotOverride

/** A bar from edge to edge is one in the new canvas too. */
function stretchBars(unit: ReflowUnit, layers: Layer[], from: Size, to: Size): Layer[] {
  const { x, y, width, height } = unit.box
  if (!isPlain(unit)) return layers
  const isWide = x <= 0 && x + width >= from.width
  const isTall = y <= 0 && y + height >= from.height
  return layers.map((layer) => ({
    ...layer,
    ...(isWide && { x: 0, width: to.width }),
    ...(isTall && { y: 0, height: to.height }),
  }))
}

/** A whole design in another shape: what belongs together moves and scales as one, near the edge where it was. */
export function reflowBlocks(layers: readonly Layer[], from: Size, to: Size): Layer[] {
  const scale = Math.min(to.width / from.width, to.height / from.height)
  const units = reflowUnitsOf(layers, from)
  const backgrounds = units.filter(({ isBackground }) => isBackground)
  const blocks = findBlocks(
    units.filter(({ isBackground }) => !isBackground),
    from,
  )
  const placed = blocks.flatMap((block) => {
    const box = unionOfRects(block.map((unit) => unit.box))
    const x = placeAlong(box.x, box.width, from.width, scale, to.width)
    const y = placeAlong(box.y, box.height, from.height, scale, to.height)
    return block.flatMap((unit) => {
      const corner = { x: x + (unit.box.x - box.x) * scale, y: y + (unit.box.y - box.y) * scale }
      return stretchBars(unit, placeUnit(unit, scale, corner), from, to)
    })
  })
  return inOrderOf(layers, [...backgrounds.flatMap((unit) => coverWithUnit(unit, to)), ...placed])
}
