import {
  cornerRadiusOf,
  perimeterRuns,
  textBoxPerimeter,
  tolerance,
  type BoxSides,
  type Perimeter,
  type RoundedBox,
} from './boxPerimeter.ts'

export type Join = 'round' | 'bevel' | 'miter'
type Point = [x: number, y: number]
export interface BorderPath {
  d: string
  /** The inner edge of a ring, wound the other way. */
  hole?: string
  kind: 'ring' | 'runs' | 'none'
  subpaths: number
}

const rounded = (value: number): string => String(Math.round(value * 1000) / 1000 + 0)
const straightPath = (points: readonly Point[]): string =>
  points.length ? `M${points.map(([x, y]) => `${rounded(x)} ${rounded(y)}`).join('L')}Z` : ''

function roundedPath({ x, y, width: w, height: h }: RoundedBox, u: number, clockwise: boolean): string {
  const arc = (toX: number, toY: number) =>
    `A${[u, u].map(rounded).join(' ')} 0 0 ${clockwise ? 1 : 0} ${rounded(toX)} ${rounded(toY)}`
  const line = (toX: number, toY: number) => `L${rounded(toX)} ${rounded(toY)}`
  const steps = clockwise
    ? [
        line(x + w - u, y) + arc(x + w, y + u),
        line(x + w, y + h - u) + arc(x + w - u, y + h),
        line(x + u, y + h) + arc(x, y + h - u),
        line(x, y + u) + arc(x + u, y),
      ]
    : [
        arc(x, y + u) + line(x, y + h - u),
        arc(x + u, y + h) + line(x + w - u, y + h),
        arc(x + w, y + h - u) + line(x + w, y + u),
        arc(x + w - u, y) + line(x + u, y),
      ]
  return `M${rounded(x + u)} ${rounded(y)}${steps.join('')}Z`
}

/** The outline of a box that is larger by an offset, or smaller; empty when nothing is left. */
export function offsetBoxPath(box: RoundedBox, offset: number, clockwise: boolean, join: Join = 'round'): string {
  const [x, y] = [box.x - offset, box.y - offset]
  const [width, height] = [box.width + 2 * offset, box.height + 2 * offset]
  if (width <= 0 || height <= 0) return ''
  const radius = cornerRadiusOf(box)
  const isSharp = radius <= tolerance && join !== 'round'
  const [right, bottom] = [x + width, y + height]
  const inOrder = (points: Point[]) => (clockwise ? points : points.toReversed())
  if (isSharp && join === 'bevel' && offset > tolerance) {
    const o = offset
    const top: Point[] = [
      [x + o, y],
      [right - o, y],
      [right, y + o],
      [right, bottom - o],
    ]
    const under: Point[] = [
      [right - o, bottom],
      [x + o, bottom],
      [x, bottom - o],
      [x, y + o],
    ]
    return straightPath(inOrder([...top, ...under]))
  }
  const grown = isSharp ? 0 : Math.min(Math.max(0, radius + offset), Math.min(width, height) / 2)
  if (grown > tolerance) return roundedPath({ x, y, width, height }, grown, clockwise)
  const [first, ...others]: Point[] = [
    [x, y],
    [right, y],
    [right, bottom],
    [x, bottom],
  ]
  return straightPath([first!, ...inOrder(others)])
}

function cornerPoints(perimeter: Perimeter, index: number, offset: number, reverse: boolean, join: Join): Point[] {
  const moved = (fraction: number): Point => {
    const { x, y, nx, ny } = perimeter.atSegment(index, fraction)
    return [x + nx * offset, y + ny * offset]
  }
  if (perimeter.segments[index]!.kind === 'edge') return reverse ? [moved(1), moved(0)] : [moved(0), moved(1)]
  const isSharp = perimeter.segments[index]!.length <= tolerance
  if (isSharp && join === 'miter') {
    const [a, b] = [perimeter.atSegment(index, 0), perimeter.atSegment(index, 1)]
    return [[a.x + (a.nx + b.nx) * offset, a.y + (a.ny + b.ny) * offset]]
  }
  const reach = Math.max(perimeter.radius, Math.abs(offset))
  const steps = isSharp && join === 'bevel' ? 1 : Math.min(24, Math.max(4, Math.ceil(reach / 2)))
  const points = Array.from({ length: steps + 1 }, (_, step) => moved(step / steps))
  return reverse ? points.reverse() : points
}

/** A stretch of the perimeter, moved outwards. */
export function offsetRunPolyline(
  perimeter: Perimeter,
  run: readonly number[],
  offset: number,
  reverse: boolean,
  join: Join,
): Point[] {
  const points: Point[] = []
  for (const index of reverse ? run.toReversed() : run)
    for (const point of cornerPoints(perimeter, index, offset, reverse, join)) {
      const last = points.at(-1)
      if (!last || Math.abs(last[0] - point[0]) >= 1e-6 || Math.abs(last[1] - point[1]) >= 1e-6) points.push(point)
    }
  return points
}

/** The band of a border on some or all sides, to be filled with the even-odd rule. The widest side gives its width. */
export function sideBorderPath(box: RoundedBox, inner: number, sides: BoxSides, join: Join = 'round'): BorderPath {
  const perimeter = textBoxPerimeter(box)
  const runs = perimeterRuns(perimeter, sides)
  const width = Math.max(0, ...Object.values(sides).map((side) => side ?? 0))
  if (runs[0]?.length === 8) {
    const d = offsetBoxPath(box, inner + width, true, join)
    return { d, hole: offsetBoxPath(box, inner, false, join), kind: 'ring', subpaths: 2 }
  }
  const polygons = runs
    .map((run) => [
      ...offsetRunPolyline(perimeter, run, inner + width, false, join),
      ...offsetRunPolyline(perimeter, run, inner, true, join),
    ])
    .filter((polygon) => polygon.length >= 3)
  if (!polygons.length) return { d: '', kind: 'none', subpaths: 0 }
  return { d: polygons.map(straightPath).join(' '), kind: 'runs', subpaths: polygons.length }
}

/** Moves a path of absolute commands without arcs. */
export function translateSvgPath(path: string, dx: number, dy: number): string {
  return path.replace(/([MLHVCQZ])([^MLHVCQZ]*)/g, (_, command: string, rest: string) => {
    const numbers = rest
      .split(/[\s,]+/)
      .filter(Boolean)
      .map(Number)
    const shift = (index: number) => (command === 'H' || (command !== 'V' && index % 2 === 0) ? dx : dy)
    return command + numbers.map((number, index) => rounded(number + shift(index))).join(',')
  })
}

/** As x0, y0, x1, y1, …; round corners as short straight lines. */
export function roundedRectPolygon(
  x: number,
  y: number,
  width: number,
  height: number,
  cornerRadius: number,
): number[] {
  const radius = Math.min(cornerRadius, Math.min(width, height) / 2)
  const [right, bottom] = [x + width, y + height]
  if (radius <= 0) return [x, y, right, y, right, bottom, x, bottom]
  const steps = Math.min(24, Math.max(4, Math.ceil(radius / 2)))
  const perimeter = textBoxPerimeter({ x, y, width, height, cornerRadius: radius })
  const arcs = [1, 3, 5, 7].flatMap((corner) =>
    Array.from({ length: steps + 1 }, (_, step) => {
      const point = perimeter.atSegment(corner, step / steps)
      return [point.x, point.y]
    }).flat(),
  )
  return [x + radius, y, ...arcs]
}
