import { FLATNESS, readFigures, type FillRule } from './figures.ts'
import { lineTo, moveTo, polygonPath, type PathPoint } from './pathTools.ts'

export type Join = 'round' | 'bevel' | 'miter'

/** Curves come as many short lines; between them every join is a point. */
const SMOOTH_TURN = Math.cos(Math.PI / 12)
const MITER_LIMIT = 10

function isNear([x, y]: PathPoint, polygon: readonly PathPoint[], reach: number): boolean {
  let [ax, ay] = polygon.at(-1)!
  for (const [bx, by] of polygon) {
    const isBeside =
      (ax > x + reach && bx > x + reach) ||
      (ax < x - reach && bx < x - reach) ||
      (ay > y + reach && by > y + reach) ||
      (ay < y - reach && by < y - reach)
    if (!isBeside) {
      const [dx, dy] = [bx - ax, by - ay]
      const along = Math.min(1, Math.max(0, ((x - ax) * dx + (y - ay) * dy) / (dx * dx + dy * dy || 1)))
      if ((x - ax - along * dx) ** 2 + (y - ay - along * dy) ** 2 < reach * reach) return true
    }
    ax = bx
    ay = by
  }
  return false
}

type Vector = PathPoint
/** The corner between two edges, moved out along their normals. */
function joinPoints([x, y]: PathPoint, a: Vector, b: Vector, by: number, opens: boolean, join: Join): PathPoint[] {
  const cosine = a[0] * b[0] + a[1] * b[1]
  const along = (normal: Vector): PathPoint => [x + normal[0] * by, y + normal[1] * by]
  const isSharp = 2 / (1 + cosine) > MITER_LIMIT ** 2
  const miter = (): PathPoint[] => {
    const reach = by / (1 + cosine)
    return [[x + (a[0] + b[0]) * reach, y + (a[1] + b[1]) * reach]]
  }
  if (cosine >= SMOOTH_TURN) return miter()
  if (!opens) return isSharp ? [along(a), [x, y], along(b)] : miter()
  if (join === 'miter' && !isSharp) return miter()
  if (join !== 'round') return [along(a), along(b)]
  const start = Math.atan2(a[1], a[0])
  const turn = Math.atan2(a[0] * b[1] - a[1] * b[0], cosine)
  const steps = Math.max(2, Math.ceil(Math.abs(turn) / Math.acos(Math.max(0.8, 1 - FLATNESS / Math.abs(by))) / 2))
  return Array.from({ length: steps + 1 }, (_, step) => {
    const angle = start + (turn * step) / steps
    return along([Math.cos(angle), Math.sin(angle)])
  })
}

function crossing(a: PathPoint, b: PathPoint, c: PathPoint, d: PathPoint): PathPoint | null {
  const [rx, ry, sx, sy] = [b[0] - a[0], b[1] - a[1], d[0] - c[0], d[1] - c[1]]
  const cross = rx * sy - ry * sx
  if (Math.abs(cross) < 1e-9) return null
  const t = ((c[0] - a[0]) * sy - (c[1] - a[1]) * sx) / cross
  const u = ((c[0] - a[0]) * ry - (c[1] - a[1]) * rx) / cross
  return t >= 0 && t <= 1 && u >= 0 && u <= 1 ? [a[0] + rx * t, a[1] + ry * t] : null
}

/** Narrow bays fill up as the line moves out: what ended up too near the outline is cut off where the sides meet. */
function withoutLoops(line: readonly PathPoint[], outline: readonly PathPoint[], by: number): PathPoint[] {
  const least = Math.abs(by) * 0.99 - 0.02
  const isKept = line.map((point) => least <= 0 || !isNear(point, outline, least))
  const first = isKept.indexOf(true)
  if (first < 0 || isKept.every(Boolean)) return first < 0 ? [] : Array.from(line)
  const kept: PathPoint[] = []
  const at = (index: number) => line[index % line.length]!
  for (let step = 0; step < line.length; step++) {
    const index = first + step
    if (isKept[index % line.length]) {
      kept.push(at(index))
      continue
    }
    let next = index
    while (!isKept[next % line.length]) next++
    const meeting = crossing(at(index - 1 + line.length), at(index), at(next - 1), at(next))
    if (meeting) kept.push(meeting)
    step += next - index - 1
  }
  return kept
}

function offsetPolygon(polygon: readonly PathPoint[], by: number, join: Join): PathPoint[] {
  const normals = polygon.map(([x, y], index): Vector => {
    const [toX, toY] = polygon[(index + 1) % polygon.length]!
    const length = Math.hypot(toX - x, toY - y)
    return [(toY - y) / length, (x - toX) / length]
  })
  const line = polygon.flatMap((corner, index) => {
    const [a, b] = [normals[(index + normals.length - 1) % normals.length]!, normals[index]!]
    return joinPoints(corner, a, b, by, (a[0] * b[1] - a[1] * b[0]) * by > 0, join)
  })
  return withoutLoops(line, polygon, by)
}

/**
 * The outline moved away from what it encloses, or into it for a negative distance: into holes it moves inwards. Open
 * lines enclose nothing and stay where they are.
 */
export function offsetPathData(
  pathData: string,
  distance: number,
  join: Join = 'round',
  rule: FillRule = 'nonzero',
): string {
  if (!distance) return pathData
  const parts = readFigures(pathData, rule).flatMap(({ points, closed, area, kind }) => {
    if (!closed) return points.map((point, index) => (index ? lineTo(point) : moveTo(point))).join(' ')
    if (kind === 'buried' || points.length < 3) return []
    const moved = offsetPolygon(points, distance * Math.sign(area) * (kind === 'hole' ? -1 : 1), join)
    return moved.length > 2 ? polygonPath(moved) : []
  })
  return parts.join(' ')
}
