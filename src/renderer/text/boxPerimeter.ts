export interface RoundedBox {
  x: number
  y: number
  width: number
  height: number
  cornerRadius?: number
}
export type Side = 'top' | 'right' | 'bottom' | 'left'
/** The width of the border on each side; absent where it is off. */
export type BoxSides = Partial<Record<Side, number | null>>
export interface PerimeterSegment {
  kind: 'edge' | 'corner'
  sides: Side[]
  length: number
  /** The arc length at which it begins. */
  start: number
}
export interface PerimeterPoint {
  x: number
  y: number
  /** Outwards, of length 1. */
  nx: number
  ny: number
}
export interface Perimeter {
  length: number
  segments: PerimeterSegment[]
  radius: number
  segmentAt(arcLength: number): number
  atSegment(index: number, fraction: number): PerimeterPoint
  at(arcLength: number): PerimeterPoint
}

/** Below this a corner counts as sharp. */
export const tolerance = 1e-6
const order: Side[] = ['top', 'right', 'bottom', 'left']
const clamp01 = (value: number) => Math.min(1, Math.max(0, value))

export const cornerRadiusOf = ({ width, height, cornerRadius = 0 }: RoundedBox): number =>
  Math.max(0, Math.min(cornerRadius, Math.min(width, height) / 2))

/** Clockwise from the left end of the top edge: edges at even places, corners at odd ones. */
export function textBoxPerimeter(box: RoundedBox): Perimeter {
  const radius = cornerRadiusOf(box)
  const { x, y, width, height } = box
  let start = 0
  const segments = Array.from({ length: 8 }, (_, index): PerimeterSegment => {
    const side = order[index >> 1]!
    const isEdge = index % 2 === 0
    const edge = Math.max(0, (index % 4 === 0 ? width : height) - 2 * radius)
    const length = isEdge ? edge : (radius * Math.PI) / 2
    const sides = isEdge ? [side] : [side, order[((index >> 1) + 1) % 4]!]
    start += length
    return { kind: isEdge ? 'edge' : 'corner', sides, length, start: start - length }
  })
  const [left, right, top, bottom] = [x + radius, x + width - radius, y + radius, y + height - radius]
  const corners = [
    [right, top],
    [right, bottom],
    [left, bottom],
    [left, top],
  ] as const

  const atSegment = (index: number, fraction: number): PerimeterPoint => {
    const turn = index >> 1
    const along = clamp01(fraction)
    const isCorner = index % 2 === 1
    const angle = ((turn - 1) * Math.PI) / 2 + (isCorner ? (along * Math.PI) / 2 : 0)
    const [nx, ny] = [Math.cos(angle), Math.sin(angle)]
    const [toX, toY] = corners[turn]!
    const [fromX, fromY] = corners[(turn + 3) % 4]!
    const [cx, cy] = isCorner ? [toX, toY] : [fromX + (toX - fromX) * along, fromY + (toY - fromY) * along]
    return { x: cx + radius * nx, y: cy + radius * ny, nx, ny }
  }
  const wrap = (arcLength: number) => (start ? ((arcLength % start) + start) % start : 0)
  const segmentAt = (arcLength: number): number => {
    const at = wrap(arcLength)
    const last = segments.findLastIndex((segment) => segment.start <= at && segment.length > 0)
    return last === -1
      ? Math.max(
          0,
          segments.findIndex((segment) => segment.length > 0),
        )
      : last
  }
  const at = (arcLength: number): PerimeterPoint => {
    const index = segmentAt(arcLength)
    const segment = segments[index]!
    return atSegment(index, segment.length ? (wrap(arcLength) - segment.start) / segment.length : 0)
  }
  return { length: start, segments, radius, segmentAt, atSegment, at }
}

/** Stretches of neighbouring segments whose sides are on. A corner needs both of its sides. */
export function perimeterRuns(perimeter: Perimeter, sides: BoxSides): number[][] {
  const active = perimeter.segments.map((segment) => segment.sides.every((side) => sides[side] != null))
  if (active.every(Boolean)) return [active.map((_, index) => index)]
  const first = active.findIndex((on, index) => on && !active[(index + 7) % 8])
  if (first === -1) return []
  const runs: number[][] = []
  for (let step = 0; step < 8; step++) {
    const index = (first + step) % 8
    if (!active[index]) continue
    if (!active[(index + 7) % 8]) runs.push([])
    runs.at(-1)!.push(index)
  }
  return runs
}
