import type { TonePoint } from '../../../fills/toneTables.ts'

const within = (value: number, min: number, max: number) => Math.min(max, Math.max(min, Math.round(value)))
/** Nearer than this, two points couldn't be told apart by hand. */
const leastGap = 8

export function pointsOf(stored: unknown): TonePoint[] {
  if (Array.isArray(stored) && stored.length > 1)
    return (stored as TonePoint[]).toSorted((one, other) => one.input - other.input)
  return [0, 255].map((level) => ({ input: level, output: level }))
}

export const isEndPoint = (points: readonly TonePoint[], index: number): boolean =>
  index === 0 || index === points.length - 1

/** The ends only move up and down, and no point passes its neighbours. */
export function movePoint(points: readonly TonePoint[], index: number, place: TonePoint): TonePoint[] {
  const input = isEndPoint(points, index)
    ? points[index]!.input
    : within(place.input, points[index - 1]!.input + 1, points[index + 1]!.input - 1)
  return points.with(index, { input, output: within(place.output, 0, 255) })
}

/** The points with one more, and which it is; null where another is too near. */
export function addPoint(
  points: readonly TonePoint[],
  place: TonePoint,
): { points: TonePoint[]; index: number } | null {
  const point = { input: within(place.input, 0, 255), output: within(place.output, 0, 255) }
  if (points.some(({ input }) => Math.abs(input - point.input) < leastGap)) return null
  const index = points.filter(({ input }) => input < point.input).length
  return { points: points.toSpliced(index, 0, point), index }
}
