import type { Point } from '../../../fills/fill.ts'
import type { PathPoint } from '../../../geometry/pathTools.ts'
import { pointsOf, polygonVertices, starVertices } from '../../../geometry/polygons.ts'
import type { ShapeParameters } from '../../../geometry/shapeKinds.ts'
import { resizeHandles } from '../overlays/handleLooks.ts'
import { clamp, fraction, vertexBisector, type HandleDrag, type Limits, type ShapeHandle } from './shapeHandle.ts'

const sealCount = ({ numPoints = 16 }: ShapeParameters) => Math.max(3, Math.round(numPoints))
const sealInner = ({ innerRadius = 0.85 }: ShapeParameters) => clamp(innerRadius, [0.2, 0.98])

/** `turn` counts whole turns from the top; `reach` is a share of the way from the middle to the box. */
function onEllipse(w: number, h: number, shape: ShapeParameters, turn: number, reach: number): Point {
  const angle = 2 * Math.PI * (turn + (shape.shapeRotation ?? 0) / 360 - 0.25)
  return { x: (w / 2) * (1 + reach * Math.cos(angle)), y: (h / 2) * (1 + reach * Math.sin(angle)) }
}

/** How far a drag goes from one point towards another, as a share of the way; null where the two are one. */
function shareAlong({ dx, dy }: HandleDrag, from: Point, to: Point): number | null {
  const [x, y] = [to.x - from.x, to.y - from.y]
  return Math.hypot(x, y) < 1e-6 ? null : (dx * x + dy * y) / (x * x + y * y)
}

/** The valley between two points, which goes in and out. */
const innerHandle = (
  id: string,
  turnOf: (shape: ShapeParameters) => number,
  innerOf: typeof turnOf,
  range: Limits,
): ShapeHandle => ({
  id,
  label: 'Inner radius',
  pos: (w, h, shape) => onEllipse(w, h, shape, turnOf(shape), innerOf(shape)),
  apply({ dx, dy, start, w, h }) {
    const outwards = onEllipse(2, 2, start, turnOf(start), 1)
    const by = (dx / (w / 2 || 1)) * (outwards.x - 1) + (dy / (h / 2 || 1)) * (outwards.y - 1)
    return { innerRadius: fraction(innerOf(start) + by, range) }
  },
})

const sealValleyPoint = (w: number, h: number, shape: ShapeParameters): Point =>
  onEllipse(w, h, shape, 0, sealInner(shape))
const sealTipPoint = (w: number, h: number, shape: ShapeParameters): Point =>
  onEllipse(w, h, shape, 0.5 / sealCount(shape), 1)
const sealFlank = (w: number, h: number, shape: ShapeParameters): [valley: Point, tip: Point] => [
  sealValleyPoint(w, h, shape),
  sealTipPoint(w, h, shape),
]

const between = (from: Point, to: Point, share: number): Point => ({
  x: from.x + (to.x - from.x) * share,
  y: from.y + (to.y - from.y) * share,
})

export const sealHandles: readonly ShapeHandle[] = [
  innerHandle('seal-inner', () => 0, sealInner, [0.2, 0.98]),
  {
    id: 'seal-roundness',
    label: 'Point roundness',
    pos: (w, h, shape) => between(...sealFlank(w, h, shape), 1 - clamp(shape.pointRoundness ?? 1)),
    apply(drag) {
      const share = shareAlong(drag, ...sealFlank(drag.w, drag.h, drag.start))
      return share === null ? {} : { pointRoundness: fraction(clamp(drag.start.pointRoundness ?? 1) - share) }
    },
  },
]

const starCount = (shape: ShapeParameters) => Math.max(2, Math.round(shape.numPoints || shape.starPoints || 5))
const starInner = (shape: ShapeParameters) => shape.innerRadius || shape.starInnerRadius || 0.5

const shortestEdge = (points: readonly PathPoint[]) =>
  Math.min(...points.map(([x, y], index) => Math.hypot(x - points.at(index - 1)![0], y - points.at(index - 1)![1])))

const starRoundnessLimit = (points: readonly PathPoint[]) => 0.45 * shortestEdge(points)
const polygonRadiusLimit = (points: readonly PathPoint[]) => (0.99 * shortestEdge(points)) / 2

export const boxHandlePoints = (w: number, h: number): Point[] =>
  resizeHandles.map(([, x, y]) => ({ x: x * w, y: y * h }))

/** The corner that lies furthest from the handles that resize the box. */
function pickClearVertex(points: readonly PathPoint[], every: number, w: number, h: number): number {
  const room = points.map(([x, y], index) =>
    index % every ? -1 : Math.round(Math.min(...boxHandlePoints(w, h).map((at) => Math.hypot(at.x - x, at.y - y)))),
  )
  return room.indexOf(Math.max(...room))
}

/** Where the middle of a corner's rounding lies: when it is sharp, and when it is cut by `limit`. */
function roundingOf(points: readonly PathPoint[], index: number, limit: number): [sharp: Point, round: Point] {
  const [x, y] = points[index]!
  const inwards = vertexBisector(points, index)
  return [
    { x, y },
    { x: x + (inwards.x * limit) / 4, y: y + (inwards.y * limit) / 4 },
  ]
}

const starHandleVertices = (w: number, h: number, shape: ShapeParameters): PathPoint[] =>
  pointsOf(starVertices(w / 2, h / 2, w / 2, h / 2, starInner(shape), starCount(shape), shape.shapeRotation))

function starRounding(w: number, h: number, shape: ShapeParameters) {
  const points = starHandleVertices(w, h, shape)
  return roundingOf(points, pickClearVertex(points, 2, w, h), starRoundnessLimit(points))
}

export const starHandles: readonly ShapeHandle[] = [
  innerHandle('star-inner', (shape) => 0.5 / starCount(shape), starInner, [0.05, 0.95]),
  {
    id: 'star-roundness',
    label: 'Point roundness',
    pos: (w, h, shape) => between(...starRounding(w, h, shape), shape.pointRoundness ?? 0),
    apply: (drag) => ({
      pointRoundness: fraction(
        (drag.start.pointRoundness ?? 0) + (shareAlong(drag, ...starRounding(drag.w, drag.h, drag.start)) ?? 0),
      ),
    }),
  },
]

function polygonHandleVertices(w: number, h: number, shape: ShapeParameters): PathPoint[] {
  const sides = Math.max(3, Math.round(shape.numSides || shape.polygonSides || 6))
  return pointsOf(polygonVertices(w / 2, h / 2, w / 2, h / 2, sides, shape.shapeRotation))
}

function polygonRounding(w: number, h: number, shape: ShapeParameters) {
  const points = polygonHandleVertices(w, h, shape)
  const limit = polygonRadiusLimit(points)
  const share = limit ? clamp((shape.polygonCornerRadius ?? 0) / limit) : 0
  return { ends: roundingOf(points, pickClearVertex(points, 1, w, h), limit), limit, share }
}

export const polygonRadiusHandle: ShapeHandle = {
  id: 'polygon-radius',
  label: 'Corner radius',
  pos(w, h, shape) {
    const { ends, share } = polygonRounding(w, h, shape)
    return between(...ends, share)
  },
  apply(drag) {
    const { ends, limit, share } = polygonRounding(drag.w, drag.h, drag.start)
    return { polygonCornerRadius: Math.round(clamp(share + (shareAlong(drag, ...ends) ?? 0)) * limit) }
  },
}
