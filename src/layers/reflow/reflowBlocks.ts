import { unionOfRects, type Rect } from '../../geometry/transform.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import { coverWithUnit, inOrderOf, placeUnit, reflowUnitsOf, type ReflowUnit } from './reflowUnits.ts'

const reflowTuning = {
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

function findBlocks(units: readonly ReflowUnit[], canvas: Size): ReflowUnit[][] {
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

/** Shapes that run from edge to edge: bars in the new canvas too. */
function barAxes({ layers: [layer, ...others], box }: ReflowUnit, canvas: Size): { isWide: boolean; isTall: boolean } {
  const isPlain = !others.length && layer!.type === 'shape' && !layer!.rotation && !layer!.pivotOverride
  return {
    isWide: isPlain && box.x <= 0 && box.x + box.width >= canvas.width,
    isTall: isPlain && box.y <= 0 && box.y + box.height >= canvas.height,
  }
}

interface PlacedUnit {
  unit: ReflowUnit
  box: Rect
}
function placeBlock(block: readonly ReflowUnit[], from: Size, to: Size, scale: number): PlacedUnit[] {
  // A bar is as long as the canvas: it says nothing about where its words stand along it.
  const boxesBeside = (axis: 'isWide' | 'isTall') => {
    const others = block.filter((unit) => !barAxes(unit, from)[axis])
    return unionOfRects((others.length ? others : block).map(({ box }) => box))
  }
  const [across, down] = [boxesBeside('isWide'), boxesBeside('isTall')]
  const x = placeAlong(across.x, across.width, from.width, scale, to.width)
  const y = placeAlong(down.y, down.height, from.height, scale, to.height)
  return block.map((unit) => {
    const { isWide, isTall } = barAxes(unit, from)
    const { box } = unit
    return {
      unit,
      box: {
        x: isWide ? 0 : x + (box.x - across.x) * scale,
        y: isTall ? 0 : y + (box.y - down.y) * scale,
        width: isWide ? to.width : box.width * scale,
        height: isTall ? to.height : box.height * scale,
      },
    }
  })
}

const tolerancePx = 1
const overlap = (a: Rect, b: Rect) =>
  a.x + a.width > b.x + tolerancePx &&
  b.x + b.width > a.x + tolerancePx &&
  a.y + a.height > b.y + tolerancePx &&
  b.y + b.height > a.y + tolerancePx
const isOutside = ({ x, y, width, height }: Rect, canvas: Size) =>
  x < -tolerancePx ||
  y < -tolerancePx ||
  x + width > canvas.width + tolerancePx ||
  y + height > canvas.height + tolerancePx

/** Something runs out of the canvas or into another block, which it did not before. */
function isCrowded(blocks: readonly PlacedUnit[][], from: Size, to: Size): boolean {
  const isCut = ({ unit, box }: PlacedUnit) => isOutside(box, to) && !isOutside(unit.box, from)
  const collide = (a: PlacedUnit, b: PlacedUnit) => overlap(a.box, b.box) && !overlap(a.unit.box, b.unit.box)
  return blocks.some(
    (block, index) =>
      block.some(isCut) || blocks.slice(index + 1).some((other) => block.some((a) => other.some((b) => collide(a, b)))),
  )
}

/** As large on the new canvas as on the old one, and smaller only as far as there is no room. */
function placeBlocks(blocks: readonly ReflowUnit[][], from: Size, to: Size): { scale: number; placed: PlacedUnit[] } {
  const least = Math.min(to.width / from.width, to.height / from.height)
  const most = Math.sqrt((to.width * to.height) / (from.width * from.height))
  const scales = [0, 0.25, 0.5, 0.75].map((part) => most + (least - most) * part)
  const place = (scale: number) => blocks.map((block) => placeBlock(block, from, to, scale))
  const scale = scales.find((one) => !isCrowded(place(one), from, to)) ?? least
  return { scale, placed: place(scale).flat() }
}

/** A whole design in another shape: what belongs together moves and scales as one, near the edge where it was. */
export function reflowBlocks(layers: readonly Layer[], from: Size, to: Size): Layer[] {
  const units = reflowUnitsOf(layers, from)
  const backgrounds = units.filter(({ isBackground }) => isBackground)
  const blocks = findBlocks(
    units.filter(({ isBackground }) => !isBackground),
    from,
  )
  const { scale, placed } = placeBlocks(blocks, from, to)
  const moved = placed.flatMap(({ unit, box }) => {
    const { isWide, isTall } = barAxes(unit, from)
    const bar = { ...(isWide && { width: box.width }), ...(isTall && { height: box.height }) }
    return placeUnit(unit, scale, box).map((layer) => ({ ...layer, ...bar }))
  })
  return inOrderOf(layers, [...backgrounds.flatMap((unit) => coverWithUnit(unit, to)), ...moved])
}
