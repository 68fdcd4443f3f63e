export type Point = [x: number, y: number]

export const toPoints = (flat: readonly number[]): Point[] =>
  Array.from({ length: flat.length >> 1 }, (_, index) => [flat[index * 2]!, flat[index * 2 + 1]!])
const distance = (a: Point, b: Point) => Math.hypot(b[0] - a[0], b[1] - a[1])
const same = (a: Point, b: Point) => distance(a, b) < 1e-9

export const polylineLength = (points: readonly Point[]): number =>
  points.reduce((total, point, index) => (index ? total + distance(points[index - 1]!, point) : 0), 0)

/** The gap with which whole dashes go round a closed line; null when not even one does. */
export function fittedGap(length: number, dash: number, gap: number): number | null {
  const periods = Math.min(Math.max(1, Math.round(length / (dash + gap))), Math.ceil(length / dash) - 1)
  return periods > 0 ? length / periods - dash : null
}

/** From the start of the pattern to the next change between dash and gap. */
function startPhase(dash: number, gap: number, offset: number): { isDash: boolean; left: number } {
  const period = dash + gap
  const phase = Number.isFinite(offset) ? ((-offset % period) + period) % period : 0
  return phase < dash ? { isDash: true, left: dash - phase } : { isDash: false, left: period - phase }
}

/** Pieces of a line as x0, y0, x1, y1, …; a positive offset moves the dashes forward. */
export function dashPolyline(
  flat: readonly number[],
  dash: number,
  gap: number,
  closed: boolean,
  offset = 0,
): number[][] {
  const points = toPoints(flat)
  if (points.length < 2) return points
  if (!(dash > 0) || !(gap > 0)) return [Array.from(flat)]
  if (closed && !same(points[0]!, points.at(-1)!)) points.push(points[0]!)
  const space = closed ? fittedGap(polylineLength(points), dash, gap) : gap
  if (space === null) return [Array.from(flat)]
  let { isDash, left } = startPhase(dash, space, offset)
  const beganInside = isDash
  const pieces: Point[][] = []
  let piece: Point[] = isDash ? [points[0]!] : []
  for (let index = 1; index < points.length; index++) {
    const [from, to] = [points[index - 1]!, points[index]!]
    const length = distance(from, to)
    let reached = 0
    while (length - reached > 1e-9) {
      const step = Math.min(left, length - reached)
      reached += step
      left -= step
      const share = reached / length
      const here: Point = [from[0] + (to[0] - from[0]) * share, from[1] + (to[1] - from[1]) * share]
      if (isDash) piece.push(here)
      if (left > 1e-9) continue
      if (isDash) pieces.push(piece)
      piece = isDash ? [] : [here]
      isDash = !isDash
      left = isDash ? dash : space
    }
  }
  if (isDash && piece.length > 1 && polylineLength(piece) > 1e-6) {
    // A dash across the seam is one dash.
    if (closed && beganInside && pieces.length) pieces[0] = [...piece, ...pieces[0]!.slice(1)]
    else pieces.push(piece)
  }
  return pieces.map((one) => one.flat())
}

export const vertexTangent = (points: readonly Point[], index: number, closed: boolean): Point => {
  const wraps = closed && points.length >= 3
  const direction = (from: number, to: number): Point | null => {
    const [a, b] = [points[from], points[to]]
    const length = a && b ? distance(a, b) : 0
    return length < 1e-9 ? null : [(b![0] - a![0]) / length, (b![1] - a![1]) / length]
  }
  const last = points.length - 1
  const arriving = index === 0 ? (wraps ? direction(last - 1, last) : null) : direction(index - 1, index)
  const leaving = index === last ? (wraps ? direction(0, 1) : null) : direction(index, index + 1)
  if (!arriving || !leaving) return arriving ?? leaving ?? [1, 0]
  const [x, y] = [arriving[0] + leaving[0], arriving[1] + leaving[1]]
  const length = Math.hypot(x, y)
  return length < 1e-9 ? arriving : [x / length, y / length]
}

export interface LineSample {
  p: Point
  /** Arc length. */
  s: number
  /** Tangent. */
  t: Point
}
/** The line's own points and, between them, points that cut its length into equal parts. */
export function resamplePolyline(
  points: readonly Point[],
  cumulative: readonly number[],
  total: number,
  count: number,
  closed: boolean,
): LineSample[] {
  const tolerance = Math.max(total * 1e-9, 1e-12)
  const samples: LineSample[] = []
  let next = 1
  points.forEach((point, index) => {
    const [from, s] = [points[index - 1], cumulative[index]!]
    while (from && next < count && (total * next) / count < s - tolerance) {
      const at = (total * next++) / count
      const length = s - cumulative[index - 1]!
      const share = (at - cumulative[index - 1]!) / length
      const t: Point = [(point[0] - from[0]) / length, (point[1] - from[1]) / length]
      samples.push({ p: [from[0] + (point[0] - from[0]) * share, from[1] + (point[1] - from[1]) * share], s: at, t })
    }
    while (next < count && (total * next) / count <= s + tolerance) next++
    samples.push({ p: point, s, t: vertexTangent(points, index, closed) })
  })
  return samples
}

/** The share of its width that a stroke has at a share of its length. */
const profiles: Record<string, (at: number) => number> = {
  'taper-start': (at) => Math.sqrt(at),
  'taper-end': (at) => Math.sqrt(1 - at),
  'taper-both': (at) => Math.sqrt(Math.sin(Math.PI * Math.min(1, at))),
}
const PROFILE_SAMPLES = 48
export const isTapered = (profile: string): boolean => profile in profiles

/** A stroke of changing width as a polygon to fill. */
export function strokeOutlineWithProfile(
  flat: readonly number[],
  width: number,
  profile: string,
  closed = false,
): number[] {
  const points = toPoints(flat)
  if (closed && points.length > 2 && !same(points[0]!, points.at(-1)!)) points.push(points[0]!)
  const total = polylineLength(points)
  if (!(width > 0) || points.length < 2 || !(total > 0)) return []
  let reached = 0
  const cumulative = points.map((point, index) => (reached += index ? distance(points[index - 1]!, point) : 0))
  const factor = profiles[profile]
  const samples = resamplePolyline(points, cumulative, total, factor ? PROFILE_SAMPLES : 1, closed)
  const side = (sign: number): Point[] =>
    samples.map(({ p, s, t }) => {
      const half = (sign * width * (factor?.(Math.min(1, s / total)) ?? 1)) / 2
      return [p[0] - t[1] * half, p[1] + t[0] * half]
    })
  const polygon = [...side(1), ...side(-1).reverse()]
  if (same(polygon[0]!, polygon.at(-1)!)) polygon.pop()
  return polygon.flat()
}
