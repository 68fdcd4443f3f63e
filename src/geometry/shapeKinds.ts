import type { Point } from '../fills/fill.ts'
import {
  blobPath,
  circleArcSegments,
  cubicTo,
  formatCoordinate,
  lineTo,
  moveTo,
  polygonPath,
  quadraticTo,
  roundPolygonCorners,
  type PathPoint,
} from './pathTools.ts'

/** What a shape's kind reads of its record; every field may be missing. */
export interface ShapeParameters {
  cornerRadius?: number
  roundness?: number
  archSpring?: number
  chevronDepth?: number
  chevronNotch?: number
  bannerNotch?: number
  blobSeed?: number
  blobPoints?: number
  blobAmplitude?: number
  teardropPoint?: number
  teardropCurve?: number
  shieldPoint?: number
  shieldCurve?: number
  shieldIndent?: number
  tailSize?: number
  tailPosition?: number
  tagPoint?: number
  numPoints?: number
  innerRadius?: number
  pointRoundness?: number
  shapeRotation?: number
  slant?: number
  numSides?: number
  polygonCornerRadius?: number
  /** Names that older files use. */
  polygonSides?: number
  starPoints?: number
  starInnerRadius?: number
  arrowCorner?: Point
  trimStart?: number
  trimEnd?: number
  trimOffset?: number
  trimTarget?: 'shape' | 'stroke' | (string & {})
  pathData?: string
  originalBounds?: { width?: number; height?: number }
}

const clamp = (value: number, low: number, high: number) => Math.min(high, Math.max(low, value))
/** The cubic control distance of a quarter ellipse. */
const quarter = (4 / 3) * Math.tan(Math.PI / 8)
const horizontal = (x: number) => `H${formatCoordinate(x)}`
const vertical = (y: number) => `V${formatCoordinate(y)}`
const path = (...parts: string[]): string => [...parts, 'Z'].join(' ')

type Corners = (w: number, h: number, shape: ShapeParameters) => PathPoint[]
const hexagon: Corners = (w, h) => [
  [w / 4, 0],
  [(3 * w) / 4, 0],
  [w, h / 2],
  [(3 * w) / 4, h],
  [w / 4, h],
  [0, h / 2],
]
/** Kinds that are polygons with corners to round. */
const cornersByKind: Record<string, Corners> = {
  chevron: (w, h, { chevronDepth = 0.25, chevronNotch = chevronDepth }) => {
    const [depth, notch] = [clamp(chevronDepth, 0, 0.9) * w, clamp(chevronNotch, 0, 0.9) * w]
    return [
      [0, 0],
      [w - depth, 0],
      [w, h / 2],
      [w - depth, h],
      [0, h],
      [notch, h / 2],
    ]
  },
  banner: (w, h, { bannerNotch = 0.15 }) => {
    const notch = clamp(bannerNotch, 0, 0.45) * w
    return [
      [0, 0],
      [w, 0],
      [w - notch, h / 2],
      [w, h],
      [0, h],
      [notch, h / 2],
    ]
  },
  hexagon,
  'rounded-hexagon': hexagon,
  octagon: (w, h) => {
    const [s, t] = [0.2929 * w, 0.2929 * h]
    return [
      [s, 0],
      [w - s, 0],
      [w, t],
      [w, h - t],
      [w - s, h],
      [s, h],
      [0, h - t],
      [0, t],
    ]
  },
  'rounded-triangle': (w, h) => [
    [w / 2, 0],
    [w, h],
    [0, h],
  ],
  trapezoid: (w, h, { slant = 0.2 }) => {
    const s = clamp(slant, 0, 0.49) * w
    return [
      [s, 0],
      [w - s, 0],
      [w, h],
      [0, h],
    ]
  },
  parallelogram: (w, h, { slant = 0.2 }) => {
    const s = clamp(slant, 0, 0.9) * w
    return [
      [s, 0],
      [w, 0],
      [w - s, h],
      [0, h],
    ]
  },
}
const defaultRadiusShare: Record<string, number> = { 'rounded-triangle': 0.15, 'rounded-hexagon': 0.12 }

/** The corners of kinds that have a handle for their radius; null for all others. */
export function getShapePolygonPoints(
  kind: string,
  width: number,
  height: number,
  shape: ShapeParameters,
): PathPoint[] | null {
  return cornersByKind[kind]?.(Math.max(0, width), Math.max(0, height), shape) ?? null
}

export function roundedRectPath(w: number, h: number, radius: number): string {
  const corners: PathPoint[] = [
    [0, 0],
    [w, 0],
    [w, h],
    [0, h],
  ]
  return roundPolygonCorners(corners, radius)
}

const SQUIRCLE_POINTS = 128
function squircle(w: number, h: number, { roundness = 0.5 }: ShapeParameters): string {
  const power = 2 / (2 * 8 ** roundness)
  const bend = (value: number) => Math.sign(value) * Math.abs(value) ** power
  const points = Array.from({ length: SQUIRCLE_POINTS }, (_, index): PathPoint => {
    const angle = (index / SQUIRCLE_POINTS) * 2 * Math.PI - Math.PI / 2
    return [(w / 2) * (1 + bend(Math.cos(angle))), (h / 2) * (1 + bend(Math.sin(angle)))]
  })
  return polygonPath(points)
}

/** A half ellipse that begins at the left, `rise` high, and ends at the right. */
const dome = (w: number, rise: number): string[] => [
  cubicTo([0, rise - rise * quarter], [(w / 2) * (1 - quarter), 0], [w / 2, 0]),
  cubicTo([(w / 2) * (1 + quarter), 0], [w, rise - rise * quarter], [w, rise]),
]

function arch(w: number, h: number, { archSpring = 0.45 }: ShapeParameters): string {
  const rise = h * (1 - clamp(archSpring, 0, 1))
  if (rise <= 0) return path(moveTo([0, 0]), horizontal(w), vertical(h), horizontal(0))
  return path(moveTo([0, h]), vertical(rise), ...dome(w, rise), vertical(h))
}

function teardrop(w: number, h: number, { teardropPoint = 0.5, teardropCurve = 0.4 }: ShapeParameters): string {
  const widest = h * (0.3 + 0.64 * clamp(teardropPoint, 0, 1))
  const [side, below, i] = [w * (0.15 + 0.5 * clamp(teardropCurve, 0, 1)), h - widest, w / 2]
  return path(
    moveTo([i, 0]),
    cubicTo([i + side, 0.18 * h], [w, widest - 0.6 * below], [w, widest]),
    cubicTo([w, widest + below * quarter], [i + i * quarter, h], [i, h]),
    cubicTo([i - i * quarter, h], [0, widest + below * quarter], [0, widest]),
    cubicTo([0, widest - 0.6 * below], [i - side, 0.18 * h], [i, 0]),
  )
}

function shield(w: number, h: number, shape: ShapeParameters): string {
  const curve = clamp(shape.shieldCurve ?? 0.5, 0, 1) - 0.5
  const indent = clamp(shape.shieldIndent ?? 0, 0, 1)
  const shoulder = h * (1 - clamp(shape.shieldPoint ?? 0.55, 0.05, 0.95))
  const below = h - shoulder
  const flank = shoulder + below * clamp(0.5636 + curve * 0.9, 0.05, 0.98)
  const [belly, low] = [w * clamp(0.72 + curve * 0.56, 0.5, 1), shoulder + 0.8727 * below]
  return path(
    moveTo([0, 0]),
    indent > 0 ? quadraticTo([w / 2, 0.4 * indent * h], [w, 0]) : horizontal(w),
    vertical(shoulder),
    cubicTo([w, flank], [belly, low], [w / 2, h]),
    cubicTo([w - belly, low], [0, flank], [0, shoulder]),
  )
}

const { PI } = Math
function speechBubble(w: number, h: number, shape: ShapeParameters): string {
  const body = h * (1 - clamp(shape.tailSize ?? 0.2, 0.02, 0.6))
  const a = Math.max(0, Math.min(shape.cornerRadius ?? Math.min(w, body) * 0.18, w / 2, body / 2))
  const base = Math.min(0.18 * w, 0.4 * body)
  const tail = clamp(clamp(shape.tailPosition ?? 0.25, 0, 1) * w, a, Math.max(a, w - a - base))
  return path(
    moveTo([a, 0]),
    horizontal(w - a),
    circleArcSegments(w - a, a, a, -PI / 2, 0),
    vertical(body - a),
    circleArcSegments(w - a, body - a, a, 0, PI / 2),
    horizontal(tail + base),
    lineTo([tail, h]),
    lineTo([tail, body]),
    horizontal(a),
    circleArcSegments(a, body - a, a, PI / 2, PI),
    vertical(a),
    circleArcSegments(a, a, a, PI, (3 * PI) / 2),
  )
}

function tag(w: number, h: number, shape: ShapeParameters): string {
  const point = clamp(shape.tagPoint ?? 0.22, 0.02, 0.8) * w
  const a = Math.max(0, Math.min(shape.cornerRadius ?? Math.min(w, h) * 0.12, (w - point) / 2, h / 2))
  return path(
    moveTo([point, 0]),
    horizontal(w - a),
    circleArcSegments(w - a, a, a, -PI / 2, 0),
    vertical(h - a),
    circleArcSegments(w - a, h - a, a, 0, PI / 2),
    horizontal(point),
    lineTo([0, h / 2]),
  )
}

function seal(w: number, h: number, shape: ShapeParameters): string {
  const count = Math.max(3, Math.round(shape.numPoints ?? 16))
  const inner = clamp(shape.innerRadius ?? 0.85, 0.2, 0.98)
  const roundness = clamp(shape.pointRoundness ?? 1, 0, 1)
  const sharp = 1 - roundness
  const overshoot = 1 + roundness * (1 - inner * Math.cos(PI / count))
  const turn = ((shape.shapeRotation ?? 0) * PI) / 180 - PI / 2
  const at = (step: number, reach: number): PathPoint => {
    const angle = (step / count) * 2 * PI + turn
    return [(w / 2) * (1 + reach * Math.cos(angle)), (h / 2) * (1 + reach * Math.sin(angle))]
  }
  const between = (from: PathPoint, to: PathPoint): PathPoint => [
    from[0] + (to[0] - from[0]) * sharp,
    from[1] + (to[1] - from[1]) * sharp,
  ]
  const points = Array.from({ length: count }, (_, index) => {
    const [valley, peak, next] = [at(index, inner), at(index + 0.5, 1), at(index + 1, inner)]
    const curve = quadraticTo(at(index + 0.5, overshoot), between(next, peak))
    return sharp > 1e-6 ? [lineTo(between(valley, peak)), curve, lineTo(next)] : [curve]
  })
  return path(moveTo(at(0, inner)), ...points.flat())
}

/** Kinds with an outline of their own; width and height are above 0. */
const outlines: Record<string, (w: number, h: number, shape: ShapeParameters) => string> = {
  squircle,
  stadium: (w, h) => roundedRectPath(w, h, Math.min(w, h) / 2),
  arch,
  blob: (w, h, { blobSeed, blobPoints, blobAmplitude }) => blobPath(w, h, blobSeed, blobPoints, blobAmplitude),
  teardrop,
  shield,
  'speech-bubble': speechBubble,
  tag,
  seal,
  'half-circle': (w, h) => path(moveTo([0, h]), ...dome(w, h)),
  'quarter-round': (w, h) => path(moveTo([0, 0]), horizontal(w), cubicTo([w, h * quarter], [w * quarter, h], [0, h])),
}

export function advancedOutline(kind: string, w: number, h: number, shape: ShapeParameters): string | null {
  const corners = cornersByKind[kind]?.(w, h, shape)
  if (!corners) return outlines[kind]?.(w, h, shape) ?? null
  return roundPolygonCorners(corners, shape.cornerRadius ?? Math.min(w, h) * (defaultRadiusShare[kind] ?? 0))
}

/** For receivers that know no more than boxes, ellipses and polygons: what they only come near to. Null when it is exact. */
export function describeShapeApproximation({ type = 'rect' }: { type?: string }): string | null {
  if (!(type in cornersByKind) && !(type in outlines)) return null
  return `the outline of the ${type.replaceAll('-', ' ')} is approximated`
}
