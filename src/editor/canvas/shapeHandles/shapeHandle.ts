import type { Point } from '../../../fills/fill.ts'
import type { PathPoint } from '../../../geometry/pathTools.ts'
import { getShapePolygonPoints, type ShapeParameters } from '../../../geometry/shapeKinds.ts'

export interface HandleDrag {
  /** Since the press, along the layer's own sides. */
  dx: number
  dy: number
  /** The shape at the press: a drag never builds on its own last move. */
  start: ShapeParameters
  w: number
  h: number
  alt: boolean
}

/** A point on a shape that stands for one of its numbers. */
export interface ShapeHandle {
  id: string
  label: string
  /** From the corner of the layer's box; null when it has no place. */
  pos: (w: number, h: number, shape: ShapeParameters) => Point | null
  apply: (drag: HandleDrag) => ShapeParameters
}

export type Limits = readonly [low: number, high: number]

export const clamp = (value: number, [low, high]: Limits = [0, 1]): number => Math.min(high, Math.max(low, value))
export const fraction = (value: number, range?: Limits): number => Math.round(clamp(value, range) * 1000) / 1000

type NumberKey = {
  [Key in keyof ShapeParameters]-?: ShapeParameters[Key] extends number | undefined ? Key : never
}[keyof ShapeParameters]

interface LinearHandle {
  id: string
  label: string
  key: NumberKey
  fallback: number
  at: (w: number, h: number, value: number) => [x: number, y: number]
  /** How far the hand goes for a change of 1. */
  scale: (w: number, h: number) => number
  range?: Limits
}

const linearHandle =
  (axis: 'dx' | 'dy') =>
  ({ id, label, key, fallback, at, scale, range }: LinearHandle): ShapeHandle => ({
    id,
    label,
    pos(w, h, shape) {
      const [x, y] = at(w, h, shape[key] ?? fallback)
      return { x, y }
    },
    apply(drag) {
      const rate = scale(drag.w, drag.h)
      return { [key]: fraction((drag.start[key] ?? fallback) + (rate ? drag[axis] / rate : 0), range) }
    },
  })

export const horizontalParamHandle = linearHandle('dx')
export const verticalParamHandle = linearHandle('dy')

function unit(x: number, y: number): Point {
  const length = Math.hypot(x, y) || 1
  return { x: x / length, y: y / length }
}

/** Not of length 1: the sharper the corner, the longer. */
export function vertexBisector(points: readonly PathPoint[], index: number): Point {
  const [x, y] = points[index]!
  const [before, after] = [points.at(index - 1)!, points[(index + 1) % points.length]!]
  const [a, b] = [unit(before[0] - x, before[1] - y), unit(after[0] - x, after[1] - y)]
  return { x: a.x + b.x, y: a.y + b.y }
}

/** A corner, the way into it, and how far the middle of a rounding of radius 1 lies from it. */
function cornerOf(type: string, index: number, w: number, h: number, shape: ShapeParameters) {
  const points = getShapePolygonPoints(type, w, h, shape)
  if (!points || points.length < 3) return null
  const sum = vertexBisector(points, index)
  const sine = Math.sqrt(Math.max(0, 1 - (sum.x ** 2 + sum.y ** 2) / 4))
  return { vertex: points[index]!, bisector: unit(sum.x, sum.y), travel: sine > 1e-6 ? 1 / sine - 1 : 0 }
}

export function polygonCornerHandle(type: string, index: number, radiusShare = 0): ShapeHandle {
  const radiusOf = (w: number, h: number, { cornerRadius }: ShapeParameters) =>
    Math.max(0, cornerRadius ?? radiusShare * Math.min(w, h))
  return {
    id: `${type}-corner`,
    label: 'Corner radius',
    pos(w, h, shape) {
      const corner = cornerOf(type, index, w, h, shape)
      if (!corner) return null
      const reach = radiusOf(w, h, shape) * corner.travel
      return { x: corner.vertex[0] + corner.bisector.x * reach, y: corner.vertex[1] + corner.bisector.y * reach }
    },
    apply({ dx, dy, start, w, h }) {
      const corner = cornerOf(type, index, w, h, start)
      if (!corner || corner.travel <= 0) return {}
      const along = dx * corner.bisector.x + dy * corner.bisector.y
      return { cornerRadius: Math.round(clamp(radiusOf(w, h, start) + along / corner.travel, [0, Math.min(w, h) / 2])) }
    },
  }
}
