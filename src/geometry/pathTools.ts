import { eachCommand, raiseQuadratic } from '../text/glyphPath.ts'
import { readPath } from './pathData.ts'

export type PathPoint = readonly [x: number, y: number]

/** Smaller shares of an outline count as nothing, larger ones than 1 less this as all of it. */
export const TRIM_TOLERANCE = 1e-6
const clamp01 = (value: number) => Math.min(1, Math.max(0, value))

/** Three decimals at most, never "-0" or an exponent. */
export const formatCoordinate = (value: number): string => String(Math.round(value * 1000) / 1000 + 0)
const pair = ([x, y]: PathPoint): string => `${formatCoordinate(x)},${formatCoordinate(y)}`
export const moveTo = (point: PathPoint): string => `M${pair(point)}`
export const lineTo = (point: PathPoint): string => `L${pair(point)}`
export const cubicTo = (...points: [PathPoint, PathPoint, PathPoint]): string => `C${points.map(pair).join(' ')}`
export const quadraticTo = (...points: [PathPoint, PathPoint]): string => `Q${points.map(pair).join(' ')}`

export function polygonPath(points: readonly PathPoint[]): string {
  return points.length ? [moveTo(points[0]!), ...points.slice(1).map(lineTo), 'Z'].join(' ') : ''
}

/** Angles run clockwise from the right. Without a move to its start. */
export function ellipseArcSegments(cx: number, cy: number, rx: number, ry: number, from: number, to: number): string {
  const count = Math.max(1, Math.ceil(Math.abs(to - from) / (Math.PI / 2) - 1e-9))
  const step = (to - from) / count
  const pull = (4 / 3) * Math.tan(step / 4)
  return Array.from({ length: count }, (_, index) => {
    const [a, b] = [from + index * step, from + (index + 1) * step]
    const [x0, y0] = [cx + rx * Math.cos(a), cy + ry * Math.sin(a)]
    const [x1, y1] = [cx + rx * Math.cos(b), cy + ry * Math.sin(b)]
    return cubicTo(
      [x0 - pull * rx * Math.sin(a), y0 + pull * ry * Math.cos(a)],
      [x1 + pull * rx * Math.sin(b), y1 - pull * ry * Math.cos(b)],
      [x1, y1],
    )
  }).join(' ')
}
export const circleArcSegments = (cx: number, cy: number, radius: number, from: number, to: number): string =>
  ellipseArcSegments(cx, cy, radius, radius, from, to)

interface RoundedCorner {
  start: PathPoint
  arc: string
}
function roundCorner(corner: PathPoint, before: PathPoint, after: PathPoint, radius: number): RoundedCorner | null {
  const [x, y] = corner
  const [toBefore, toAfter] = [Math.hypot(before[0] - x, before[1] - y), Math.hypot(after[0] - x, after[1] - y)]
  if (!toBefore || !toAfter) return null
  const [px, py] = [(before[0] - x) / toBefore, (before[1] - y) / toBefore]
  const [nx, ny] = [(after[0] - x) / toAfter, (after[1] - y) / toAfter]
  const half = Math.acos(Math.min(1, Math.max(-1, px * nx + py * ny))) / 2
  const slope = Math.tan(half)
  const bisector = Math.hypot(px + nx, py + ny)
  if (!Number.isFinite(slope) || slope <= 1e-6 || !bisector) return null
  const reach = Math.min(radius / slope, toBefore / 2, toAfter / 2)
  const arcRadius = reach * slope
  const out = arcRadius / Math.sin(half) / bisector
  const [cx, cy] = [x + (px + nx) * out, y + (py + ny) * out]
  const from = Math.atan2(y + py * reach - cy, x + px * reach - cx)
  let sweep = Math.atan2(y + ny * reach - cy, x + nx * reach - cx) - from
  while (sweep > Math.PI) sweep -= 2 * Math.PI
  while (sweep < -Math.PI) sweep += 2 * Math.PI
  return { start: [x + px * reach, y + py * reach], arc: circleArcSegments(cx, cy, arcRadius, from, from + sweep) }
}

/** Radii shrink to half the shorter neighbouring edge. */
export function roundPolygonCorners(points: readonly PathPoint[], radius: number): string {
  if (points.length < 3 || !(radius > 0)) return polygonPath(points)
  const corners = points.flatMap((point, index) => {
    const before = points[(index + points.length - 1) % points.length]!
    return roundCorner(point, before, points[(index + 1) % points.length]!, radius) ?? []
  })
  if (!corners.length) return polygonPath(points)
  const parts = corners.flatMap(({ start, arc }, index) => [index ? lineTo(start) : moveTo(start), arc])
  return [...parts, 'Z'].join(' ')
}

export interface TrimOptions {
  /** Moves the window along the outline, in outlines. */
  offset?: number
  /** Leaves the ends apart; else the portion closes through the centre. */
  open?: boolean
}

/** Measured clockwise from the top. */
export function ellipseSectorPath(
  width: number,
  height: number,
  start: number,
  end: number,
  { offset = 0, open }: TrimOptions = {},
): string {
  const [rx, ry] = [width / 2, height / 2]
  const angleAt = (share: number) => (share + offset) * 2 * Math.PI - Math.PI / 2
  const from = angleAt(start)
  const first: PathPoint = [rx + rx * Math.cos(from), ry + ry * Math.sin(from)]
  const arc = (to: number) => ellipseArcSegments(rx, ry, rx, ry, from, to)
  if (end - start >= 1 - TRIM_TOLERANCE) return `${moveTo(first)} ${arc(from + 2 * Math.PI)} Z`
  if (open) return `${moveTo(first)} ${arc(angleAt(end))}`
  return `${moveTo([rx, ry])} ${lineTo(first)} ${arc(angleAt(end))} Z`
}

const SEED_STEP = 1831565813
/** The same numbers for the same seed, so that a blob keeps its form. */
export function createSeededRandom(seed: number): () => number {
  let state = (Math.floor(seed) + SEED_STEP) >>> 0
  return () => {
    state = (state + SEED_STEP) >>> 0
    let mixed = Math.imul(state ^ (state >>> 15), state | 1)
    mixed ^= mixed + Math.imul(mixed ^ (mixed >>> 7), mixed | 61)
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4294967296
  }
}

export function blobPath(width: number, height: number, seed = 1, points = 6, amplitude = 0.3): string {
  const count = Math.max(3, Math.round(points))
  const depth = clamp01(amplitude)
  const draw = createSeededRandom(seed)
  const lobes = Array.from({ length: count }, (_, index): PathPoint => {
    const angle = (index / count) * 2 * Math.PI - Math.PI / 2
    const reach = 1 - depth + draw() * depth
    return [(width / 2) * (1 + reach * Math.cos(angle)), (height / 2) * (1 + reach * Math.sin(angle))]
  })
  const lobe = (index: number) => lobes[index % count]!
  const middle = (index: number): PathPoint => {
    const [a, b] = [lobe(index), lobe(index + 1)]
    return [(a[0] + b[0]) / 2, (a[1] + b[1]) / 2]
  }
  const curves = lobes.map((_, index) => quadraticTo(lobe(index + 1), middle(index + 1)))
  return [moveTo(middle(0)), ...curves, 'Z'].join(' ')
}

export function smoothClosedSplinePath(points: readonly PathPoint[]): string {
  const count = points.length
  if (count < 3) return polygonPath(points)
  const at = (index: number) => points[(index + count) % count]!
  const lean = (from: number, a: number, b: number): PathPoint => [
    at(from)[0] + (at(a)[0] - at(b)[0]) / 6,
    at(from)[1] + (at(a)[1] - at(b)[1]) / 6,
  ]
  const curves = points.map((_, index) =>
    cubicTo(lean(index, index + 1, index - 1), lean(index + 1, index, index + 2), at(index + 1)),
  )
  return [moveTo(points[0]!), ...curves, 'Z'].join(' ')
}

/** One line through all figures of a path, curves in equal steps; null without at least two points. */
export function flattenPathData(pathData: string, steps = 16): PathPoint[] | null {
  const line: PathPoint[] = []
  let [x, y] = [0, 0]
  let start: PathPoint = [0, 0]
  const add = (toX: number, toY: number) => {
    ;[x, y] = [toX, toY]
    const last = line.at(-1)
    if (!last || Math.abs(last[0] - x) > 1e-9 || Math.abs(last[1] - y) > 1e-9) line.push([x, y])
  }
  eachCommand(readPath(pathData), (command, numbers) => {
    if (command === 'Z') return add(...start)
    if (command === 'M') start = [numbers[0]!, numbers[1]!]
    if (command === 'M' || command === 'L') return add(numbers[0]!, numbers[1]!)
    const cubic = command === 'Q' ? raiseQuadratic(x, y, numbers) : numbers
    const [x1, y1, x2, y2, x3, y3] = cubic as [number, number, number, number, number, number]
    const [x0, y0] = [x, y]
    for (let step = 1; step <= steps; step++) {
      const t = step / steps
      const u = 1 - t
      const weigh = (a: number, b: number, c: number, d: number) =>
        u * u * u * a + 3 * u * u * t * b + 3 * u * t * t * c + t * t * t * d
      add(weigh(x0, x1, x2, x3), weigh(y0, y1, y2, y3))
    }
  })
  return line.length < 2 ? null : line
}

/** The portion of a line between two arc lengths. */
function cutLine(line: readonly PathPoint[], from: number, to: number): PathPoint[] {
  const piece: PathPoint[] = []
  let reached = 0
  for (let index = 1; index < line.length; index++) {
    const [a, b] = [line[index - 1]!, line[index]!]
    const length = Math.hypot(b[0] - a[0], b[1] - a[1])
    const end = reached + length
    const at = (position: number): PathPoint => {
      const share = length ? (position - reached) / length : 0
      return [a[0] + (b[0] - a[0]) * share, a[1] + (b[1] - a[1]) * share]
    }
    const isLast = index === line.length - 1
    if (!piece.length && (from < end || isLast)) piece.push(at(Math.min(Math.max(from, reached), end)))
    if (piece.length && (to <= end || isLast)) return [...piece, at(Math.min(to, end))]
    if (piece.length) piece.push(b)
    reached = end
  }
  return piece
}

const lineLength = (line: readonly PathPoint[]): number =>
  line.reduce((total, [x, y], index) => {
    const [fromX, fromY] = line[Math.max(0, index - 1)]!
    return total + Math.hypot(x - fromX, y - fromY)
  }, 0)

/** The portion of an outline between two shares of its length; it may run past the outline's end. */
export function trimPathData(
  pathData: string,
  start: number,
  end: number,
  cx: number,
  cy: number,
  { offset = 0, open }: TrimOptions = {},
): string {
  const [from, to] = [clamp01(start), clamp01(end)]
  if (from <= TRIM_TOLERANCE && to >= 1 - TRIM_TOLERANCE && !offset) return pathData
  if (to - from <= TRIM_TOLERANCE) return `${moveTo([cx, cy])} Z`
  const line = flattenPathData(pathData)
  const total = line ? lineLength(line) : 0
  if (!line || !(total > 0)) return pathData
  const visible = (to - from) * total
  const first = ((((from + offset) % 1) + 1) % 1) * total
  const points =
    first + visible <= total
      ? cutLine(line, first, first + visible)
      : [...cutLine(line, first, total), ...cutLine(line, 0, first + visible - total)]
  return [moveTo(points[0]!), ...points.slice(1).map(lineTo), ...(open ? [] : [lineTo([cx, cy]), 'Z'])].join(' ')
}

/** A square that holds a path for certain, found without reading its commands. */
export function estimateSvgPathBounds(pathData: string, margin: number): { x: number; y: number; size: number } {
  const numbers = (pathData.match(/-?(?:\d+\.?\d*|\.\d+)(?:e[-+]?\d+)?/gi) ?? []).map(Number).filter(Number.isFinite)
  if (!numbers.length) return { x: -100_000, y: -100_000, size: 200_000 }
  const least = numbers.reduce((a, b) => Math.min(a, b))
  const span = numbers.reduce((a, b) => Math.max(a, b)) - least
  // Relative steps add up to more than any one of them.
  const pad = margin + (/[mlhvcsqtaz]/.test(pathData) ? 4 * span : 0) + 4
  return { x: least - pad, y: least - pad, size: span + 2 * pad }
}
