import type { Point } from '../../fills/fill.ts'
import type { Rect } from '../../geometry/transform.ts'
import { getVectorLibrary } from '../../renderer/text/textArea.ts'

export interface FittedPath {
  /** Counts from the corner of `bounds`. */
  pathData: string
  bounds: Rect
  closed: boolean
  nodeCount: number
}
const tuning = {
  /** Screen pixels between points that tell something about the line. */
  stepPx: 1.5,
  closePx: 12,
  leastPoints: 2,
  /** How far the smoothest line may leave the hand's, in screen pixels. */
  looseness: 9,
}

const distance = (a: Point, b: Point) => Math.hypot(a.x - b.x, a.y - b.y)

/** Without the traces of binary fractions. */
const tidy = (value: number) => Math.round(value * 100) / 100

function spread(points: readonly Point[], step: number): Point[] {
  const kept: Point[] = []
  for (const point of points) if (!kept.length || distance(kept.at(-1)!, point) >= step) kept.push(point)
  const last = points.at(-1)
  // Where the hand stopped, however near the point before is.
  if (last && kept.length > 1 && kept.at(-1) !== last) kept.splice(-1, 1, last)
  return kept
}

/** A hand's line as a smooth path with few nodes; null for one that is no line. */
export async function fitPencilStroke(
  points: readonly Point[],
  { zoom, smoothing }: { zoom: number; smoothing: number },
): Promise<FittedPath | null> {
  const scale = zoom || 1
  const line = spread(points, tuning.stepPx / scale)
  if (line.length < tuning.leastPoints) return null
  const library = await getVectorLibrary()
  if (!library) return null
  const closed = line.length > 3 && distance(line[0]!, line.at(-1)!) <= tuning.closePx / scale
  if (closed) line.pop()
  const path = new library.Path({ segments: line.map(({ x, y }) => [x, y]), insert: false })
  try {
    path.closed = closed
    if (line.length > 2) path.simplify(((0.5 + smoothing * tuning.looseness) / scale) ** 2)
    const { x, y, width, height } = path.bounds
    path.translate(new library.Point(-x, -y))
    const { pathData } = path
    const [left, top] = [tidy(x), tidy(y)]
    const bounds = { x: left, y: top, width: Math.max(1, tidy(width)), height: Math.max(1, tidy(height)) }
    return pathData ? { pathData, bounds, closed, nodeCount: path.segments.length } : null
  } finally {
    path.remove()
  }
}
