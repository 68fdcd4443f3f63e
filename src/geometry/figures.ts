import { flattenGlyphPath } from '../text/glyphPath.ts'
import { readPath } from './pathData.ts'
import type { PathPoint } from './pathTools.ts'

export type FillRule = 'nonzero' | 'evenodd'
/** One figure of a path as a polygon. */
export interface Figure {
  points: PathPoint[]
  closed: boolean
  /** Above 0 when it runs clockwise. */
  area: number
  /** A buried one changes nothing: both of its sides are filled, or neither. */
  kind: 'solid' | 'hole' | 'buried'
  /** The place of the figure that a hole lies in. */
  host: number | null
}

/** In design units: less than a pixel even on sharp screens. */
export const FLATNESS = 0.1

const areSame = (a: PathPoint, b: PathPoint) => Math.hypot(a[0] - b[0], a[1] - b[1]) <= 1e-6
/** The first point stays the first: portions are measured from it. */
function withoutRepeats(points: readonly PathPoint[], closed: boolean): PathPoint[] {
  const kept = points.filter((point, index) => !index || !areSame(point, points[index - 1]!))
  while (closed && kept.length > 1 && areSame(kept[0]!, kept.at(-1)!)) kept.pop()
  return kept
}

const areaOf = (points: readonly PathPoint[]): number =>
  points.reduce((sum, [x, y], index) => {
    const [nextX, nextY] = points[(index + 1) % points.length]!
    return sum + (x * nextY - nextX * y) / 2
  }, 0)

function containsPoint(polygon: readonly PathPoint[], [x, y]: PathPoint): boolean {
  let isInside = false
  polygon.forEach(([ax, ay], index) => {
    const [bx, by] = polygon[(index + 1) % polygon.length]!
    if (ay > y !== by > y && x < ax + ((y - ay) / (by - ay)) * (bx - ax)) isInside = !isInside
  })
  return isInside
}

const PROBES = 12
/** By a few points of the inner one: figures that only overlap must not count as nested. */
function contains(outer: Figure, inner: Figure): boolean {
  if (Math.abs(outer.area) <= Math.abs(inner.area)) return false
  const stride = Math.max(1, Math.floor(inner.points.length / PROBES))
  return inner.points.every((point, index) => index % stride > 0 || containsPoint(outer.points, point))
}

/** What a path encloses. Open figures are filled as if they were closed. */
export function readFigures(pathData: string, rule: FillRule = 'nonzero'): Figure[] {
  const figures = flattenGlyphPath(readPath(pathData), FLATNESS)
    .map(({ points, closed }): Figure => {
      const kept = withoutRepeats(
        points.map(({ x, y }) => [x, y]),
        closed,
      )
      return { points: kept, closed, area: areaOf(kept), kind: 'solid', host: null }
    })
    .filter(({ points }) => points.length > 1)
  if (figures.length < 2) return figures
  const isFilled = (winding: number) => (rule === 'evenodd' ? winding % 2 !== 0 : winding !== 0)
  const hosts = figures.map((figure) => figures.filter((other) => other !== figure && contains(other, figure)))
  figures.forEach((figure, index) => {
    const outside = hosts[index]!.reduce((winding, { area }) => winding + Math.sign(area), 0)
    const [before, after] = [isFilled(outside), isFilled(outside + Math.sign(figure.area))]
    if (before) figure.kind = after ? 'buried' : 'hole'
  })
  figures.forEach((figure, index) => {
    if (figure.kind !== 'hole') return
    const [host] = hosts[index]!.filter(({ kind }) => kind === 'solid').toSorted(
      (a, b) => Math.abs(a.area) - Math.abs(b.area),
    )
    figure.host = host ? figures.indexOf(host) : null
  })
  return figures
}
