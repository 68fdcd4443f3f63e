import type { TonePoint } from '../../../fills/toneTables.ts'

const within = (value: number, min: number, max: number) => Math.min(max, Math.max(min, Math.round(value)))

export function pointsOf(stored: unknown): TonePoint[] {
  if (Array.isArray(stored) && stored.length > 1)
    return (stored as TonePoint[]).toSorted((one, other) => one.input - other.input)
  return [0, 255].map((level) => ({ input: level, output: level }))
}

/** A point never passes its neighbours. */
export function movePoint(points: readonly TonePoint[], index: number, { input, output }: TonePoint): TonePoint[] {
  const [min, max] = [(points[index - 1]?.input ?? -1) + 1, (points[index + 1]?.input ?? 256) - 1]
  return points.with(index, { input: within(input, min, max), output: within(output, 0, 255) })
}

/** The points with one at that place, and which it is; one that is near it already serves. */
export function pointAt(points: readonly TonePoint[], place: TonePoint): { points: TonePoint[]; index: number } {
  const point = { input: within(place.input, 0, 255), output: within(place.output, 0, 255) }
  const near = points.findIndex(({ input }) => Math.abs(input - point.input) < 10)
  if (near >= 0) return { points: [...points], index: near }
  const index = points.filter(({ input }) => input < point.input).length
  return { points: points.toSpliced(index, 0, point), index }
}

/** One more, on the curve, in the middle of the widest gap. */
export function pointInWidestGap(points: readonly TonePoint[], curve: readonly number[]) {
  const gaps = points.slice(1).map(({ input }, index) => input - points[index]!.input)
  const widest = Math.max(...gaps)
  const input = Math.round(points[gaps.indexOf(widest)]!.input + widest / 2)
  return pointAt(points, { input, output: curve[input] ?? input })
}
