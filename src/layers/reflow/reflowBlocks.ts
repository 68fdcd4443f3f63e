import type { Point } from '../../fills/fill.ts'
import { applyConstraintLayout } from '../../geometry/frameResize.ts'
import { unionOfRects, type Rect } from '../../geometry/transform.ts'
import type { Layer } from '../layer.ts'
import type { Size } from '../mask.ts'
import type { ReflowSettings } from './autoReflow.ts'
import { coverWithUnit, inOrderOf, placeUnit, reflowUnitsOf, type ReflowUnit } from './reflowUnits.ts'
import { canRewrap, rewrapBlock } from './rewrapBlock.ts'

const reflowTuning = {
  /** A block whose middle lies nearer to an edge keeps its distance from that edge. */
  nearEdgeShare: 0.35,
  /** Texts this close to each other are read as one. */
  stackCentreShare: 0.1,
  stackGapShare: 0.15,
  /** Of the canvas's shorter side: a shape no thicker is a rule or a bar, and belongs to what is this near to it. */
  ruleShare: 0.02,
  ruleReachShare: 0.08,
}

const centreOf = (box: Rect) => ({ x: box.x + box.width / 2, y: box.y + box.height / 2 })
const holds = (box: Rect, { x, y }: { x: number; y: number }) =>
  x >= box.x && x <= box.x + box.width && y >= box.y && y <= box.y + box.height

const isRule = ({ root, layers, box }: ReflowUnit, canvas: Size) =>
  layers.length === 1 &&
  root.type === 'shape' &&
  Math.min(box.width, box.height) <= Math.min(canvas.width, canvas.height) * reflowTuning.ruleShare
/** A line along a whole side of the canvas frames the slide, not its words. */
const isFrameLine = (unit: ReflowUnit, canvas: Size) =>
  isRule(unit, canvas) &&
  !unit.root.rotation &&
  (unit.box.width >= canvas.width * 0.89 || unit.box.height >= canvas.height * 0.89)
const distanceOf = (a: Rect, b: Rect) =>
  Math.max(0, a.x - b.x - b.width, b.x - a.x - a.width, a.y - b.y - b.height, b.y - a.y - a.height)

/** A title over its subtitle, or words on the panel behind them: apart they would no longer make sense. */
function belongTogether(a: ReflowUnit, b: ReflowUnit, canvas: Size): boolean {
  if (holds(a.box, centreOf(b.box)) || holds(b.box, centreOf(a.box))) return true
  const isNear = distanceOf(a.box, b.box) <= Math.min(canvas.width, canvas.height) * reflowTuning.ruleReachShare
  if (
    isNear &&
    [a, b].some((unit) => isRule(unit, canvas)) &&
    [a, b].every((unit) => unit.hasText || isRule(unit, canvas))
  )
    return true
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
function placeAlong(
  [start, length, from]: [number, number, number],
  [newLength, to]: [number, number],
  scale: number,
  safeShare: number,
): number {
  const [edge, newEdge] = [from * safeShare, to * safeShare]
  const [room, newRoom] = [from - 2 * edge, to - 2 * newEdge]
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
  layers: Layer[]
}
export interface BlockOptions extends Partial<Pick<ReflowSettings, 'scaleMode' | 'safeArea' | 'fullCanvasMode'>> {
  /** Texts take more rows where they would else get smaller. */
  rewraps?: boolean
}
interface Change extends BlockOptions {
  from: Size
  to: Size
}
const safeShares = ({ safeArea: { top, right, bottom, left } = { top: 5, right: 5, bottom: 5, left: 5 } }: Change) => ({
  across: Math.max(left, right) / 100,
  down: Math.max(top, bottom) / 100,
})
function cornerOf(box: Rect, size: Size, scale: number, change: Change): Point {
  const [{ from, to }, { across, down }] = [change, safeShares(change)]
  return {
    x: placeAlong([box.x, box.width, from.width], [size.width, to.width], scale, across),
    y: placeAlong([box.y, box.height, from.height], [size.height, to.height], scale, down),
  }
}

function placeRewrapped(block: readonly ReflowUnit[], scale: number, change: Change): PlacedUnit[] {
  const layers = rewrapBlock(block, scale, change.to.width * (1 - 2 * safeShares(change).across), change.to)
  const corner = cornerOf(unionOfRects(block.map(({ box }) => box)), unionOfRects(layers), scale, change)
  return block.map((unit, at) => {
    const layer = { ...layers[at]!, x: Math.round(layers[at]!.x + corner.x), y: Math.round(layers[at]!.y + corner.y) }
    return { unit, box: layer, layers: [layer] }
  })
}

function placeBlock(block: readonly ReflowUnit[], scale: number, change: Change): PlacedUnit[] {
  const { from, to } = change
  const hasBar = block.some((unit) => Object.values(barAxes(unit, from)).includes(true))
  if (change.rewraps && !hasBar && canRewrap(block)) return placeRewrapped(block, scale, change)
  // A bar is as long as the canvas: it says nothing about where its words stand along it.
  const boxesBeside = (axis: 'isWide' | 'isTall') => {
    const others = block.filter((unit) => !barAxes(unit, from)[axis])
    return unionOfRects((others.length ? others : block).map(({ box }) => box))
  }
  const [{ x: left, width }, { y: top, height }] = [boxesBeside('isWide'), boxesBeside('isTall')]
  const { x, y } = cornerOf(
    { x: left, y: top, width, height },
    { width: width * scale, height: height * scale },
    scale,
    change,
  )
  return block.map((unit) => {
    const { isWide, isTall } = barAxes(unit, from)
    const bar = { ...(isWide && { x: 0, width: to.width }), ...(isTall && { y: 0, height: to.height }) }
    const box = {
      x: x + (unit.box.x - left) * scale,
      y: y + (unit.box.y - top) * scale,
      width: unit.box.width * scale,
      height: unit.box.height * scale,
      ...bar,
    }
    return { unit, box, layers: placeUnit(unit, scale, box).map((layer) => ({ ...layer, ...bar })) }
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
function placeBlocks(blocks: readonly ReflowUnit[][], change: Change): PlacedUnit[] {
  const { from, to } = change
  const least = Math.min(to.width / from.width, to.height / from.height)
  const most = change.scaleMode === 'fit' ? least : Math.sqrt((to.width * to.height) / (from.width * from.height))
  // A picture that has to get smaller takes no words along that stand by themselves.
  const roomFor = (block: readonly ReflowUnit[]) =>
    change.rewraps && canRewrap(block)
      ? Infinity
      : Math.max(
          least,
          (0.9 * to.width) /
            unionOfRects(block.filter((unit) => !barAxes(unit, from).isWide).map(({ box }) => box)).width || Infinity,
        )
  for (const part of [0, 0.25, 0.5, 0.75, 1]) {
    const placed = blocks.map((block) =>
      placeBlock(block, Math.min(roomFor(block), most + (least - most) * part), change),
    )
    if (!isCrowded(placed, from, to)) return placed.flat()
  }
  return blocks.flatMap((block) => placeBlock(block, least, { ...change, rewraps: false }))
}

/** It keeps its thickness. */
function stretchLine({ root }: ReflowUnit, { from, to }: Change): Layer {
  const [across, down] = [to.width / from.width, to.height / from.height]
  return {
    ...root,
    x: root.x * across,
    y: root.y * down,
    ...(root.width > root.height ? { width: root.width * across } : { height: root.height * down }),
  }
}
/** Somebody said how it follows the canvas. "scale" is only what every layer of a fluid format starts with. */
const isPinned = ([{ root, layers }, ...others]: [ReflowUnit, ...ReflowUnit[]]) =>
  !others.length &&
  layers.length === 1 &&
  root.constraints !== undefined &&
  ![root.constraints.hMode, root.constraints.vMode].includes('scale')

/** A whole design in another shape: what belongs together moves and scales as one, near the edge where it was. */
export function reflowBlocks(layers: readonly Layer[], from: Size, to: Size, options: BlockOptions = {}): Layer[] {
  const change = { ...options, from, to }
  const units = reflowUnitsOf(layers, from)
  const backgrounds = units.filter(({ isBackground }) => isBackground && options.fullCanvasMode !== 'fit')
  const lines = units.filter((unit) => isFrameLine(unit, from))
  const blocks = findBlocks(
    units.filter((unit) => !backgrounds.includes(unit) && !lines.includes(unit)),
    from,
  )
  const pinned = blocks.filter((block) => isPinned(block as [ReflowUnit]))
  return inOrderOf(layers, [
    ...backgrounds.flatMap((unit) => coverWithUnit(unit, to)),
    ...lines.map((unit) => stretchLine(unit, change)),
    ...applyConstraintLayout(
      pinned.map(([unit]) => unit!.root),
      from,
      to,
    ),
    ...placeBlocks(
      blocks.filter((block) => !pinned.includes(block)),
      change,
    ).flatMap((placed) => placed.layers),
  ])
}
