import type { Point } from '../fills/fill.ts'

const clamp01 = (value: number) => Math.min(1, Math.max(0, value))

/** A smooth curve through control points; flat beyond the first and the last. */
export function evaluateSmoothCurve(points: readonly Point[], x: number): number {
  const sorted = points.toSorted((one, other) => one.x - other.x)
  const [first, last] = [sorted[0], sorted.at(-1)]
  if (!first || !last) return x
  if (x <= first.x) return first.y
  if (x >= last.x) return last.y
  const at = sorted.findIndex((point, index) => x >= point.x && x <= sorted[index + 1]!.x)
  const [from, to] = [sorted[at]!, sorted[at + 1]!]
  const width = to.x - from.x
  if (!width) return from.y
  const slope = (index: number): number | null => {
    const [left, right] = [sorted[index], sorted[index + 1]]
    return left && right && right.x > left.x ? (right.y - left.y) / (right.x - left.x) : null
  }
  const own = slope(at)!
  const m0 = (((slope(at - 1) ?? own) + own) / 2) * width
  const m1 = ((own + (slope(at + 1) ?? own)) / 2) * width
  const t = (x - from.x) / width
  const [t2, t3] = [t * t, t * t * t]
  return clamp01((2 * t3 - 3 * t2 + 1) * from.y + (t3 - 2 * t2 + t) * m0 + (3 * t2 - 2 * t3) * to.y + (t3 - t2) * m1)
}
