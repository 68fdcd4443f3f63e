import type { Point } from '../../../fills/fill.ts'
import type { Rect } from '../../../geometry/transform.ts'
import type { Size } from '../../../layers/mask.ts'

export type AreaMode = 'replace' | 'add' | 'subtract' | 'intersect'
/** In units of the slide. */
export type AreaShape = ({ kind: 'rect' | 'ellipse' } & Rect) | { kind: 'polygon'; points: readonly Point[] }
/** One byte for each pixel, row by row: 0 is outside, 255 inside. */
export interface Coverage extends Size {
  alpha: Uint8Array
}

const ellipseSteps = 96

export function outlineOf(shape: AreaShape): readonly Point[] {
  if (shape.kind === 'polygon') return shape.points
  const { x, y, width, height } = shape
  if (shape.kind === 'rect')
    return [
      { x, y },
      { x: x + width, y },
      { x: x + width, y: y + height },
      { x, y: y + height },
    ]
  return Array.from({ length: ellipseSteps }, (_, step) => {
    const angle = (step / ellipseSteps) * 2 * Math.PI
    return { x: x + (width / 2) * (1 + Math.cos(angle)), y: y + (height / 2) * (1 + Math.sin(angle)) }
  })
}

/** What lies inside an odd number of times; 1 there and 0 elsewhere. */
export function fillPolygonMask(width: number, height: number, points: readonly Point[]): Uint8Array {
  const mask = new Uint8Array(width * height)
  if (points.length < 3) return mask
  const ys = points.map(({ y }) => y)
  const last = Math.min(height - 1, Math.ceil(Math.max(...ys)))
  for (let row = Math.max(0, Math.floor(Math.min(...ys))); row <= last; row++) {
    const middle = row + 0.5
    const crossings = points
      .flatMap((to, index) => {
        const from = points.at(index - 1)!
        if (from.y > middle === to.y > middle) return []
        return [from.x + ((middle - from.y) / (to.y - from.y)) * (to.x - from.x)]
      })
      .toSorted((a, b) => a - b)
    for (let pair = 0; pair + 1 < crossings.length; pair += 2) {
      const start = Math.max(0, Math.round(crossings[pair]!))
      const end = Math.min(width, Math.round(crossings[pair + 1]!))
      if (end > start) mask.fill(1, row * width + start, row * width + end)
    }
  }
  return mask
}

const combine: Record<AreaMode, (old: number, next: number) => number> = {
  replace: (_old, next) => next,
  add: Math.max,
  subtract: (old, next) => Math.round((old * (255 - next)) / 255),
  intersect: Math.min,
}
/** Adds a polygon to a coverage, in place. */
export function combinePolygon({ alpha, width, height }: Coverage, points: readonly Point[], mode: AreaMode): void {
  const mask = fillPolygonMask(width, height, points)
  const join = combine[mode]
  for (let index = 0; index < alpha.length; index++) alpha[index] = join(alpha[index]!, mask[index]! * 255)
}

/** The box around everything that is inside at all; null when nothing is. */
export function coverageBounds({ alpha, width, height }: Coverage): Rect | null {
  let [left, top, right, bottom] = [width, height, -1, -1]
  for (let row = 0; row < height; row++) {
    const line = alpha.subarray(row * width, (row + 1) * width)
    const first = line.findIndex(Boolean)
    if (first < 0) continue
    left = Math.min(left, first)
    right = Math.max(right, line.findLastIndex(Boolean))
    top = Math.min(top, row)
    bottom = row
  }
  return right < 0 ? null : { x: left, y: top, width: right - left + 1, height: bottom - top + 1 }
}

/** Where inside meets outside, as short lines for an SVG path. `step` pixels apart. */
export function traceCoverage({ alpha, width, height }: Coverage, step: number, scale: number): string {
  const isInside = (x: number, y: number) => x >= 0 && y >= 0 && x < width && y < height && alpha[y * width + x]! >= 128
  const lines: string[] = []
  for (let y = 0; y <= height; y += step)
    for (let x = 0; x <= width; x += step) {
      const here = isInside(x, y)
      if (here !== isInside(x - step, y)) lines.push(`M${x * scale} ${y * scale}v${step * scale}`)
      if (here !== isInside(x, y - step)) lines.push(`M${x * scale} ${y * scale}h${step * scale}`)
    }
  return lines.join('')
}
