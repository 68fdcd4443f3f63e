import type { Point } from '../../../fills/fill.ts'
import { boundsOfPoints, unionOfRects, type Rect } from '../../../geometry/transform.ts'
import type { Size } from '../../../layers/mask.ts'

export type AreaMode = 'replace' | 'add' | 'subtract' | 'intersect'
/** In units of the slide. */
export type AreaShape = ({ kind: 'rect' | 'ellipse' } & Rect) | { kind: 'polygon'; points: readonly Point[] }
/** One byte for each pixel, row by row: 0 is outside, 255 inside. */
export interface Coverage extends Size {
  alpha: Uint8Array
}

export interface BoxOptions {
  fromCenter?: boolean
  square?: boolean
}
/** The box between two points, whichever way it was drawn. */
export function rectFromDrag(start: Point, current: Point, { fromCenter, square }: BoxOptions = {}): Rect {
  let [dx, dy] = [current.x - start.x, current.y - start.y]
  if (square) {
    const side = Math.max(Math.abs(dx), Math.abs(dy))
    ;[dx, dy] = [dx < 0 ? -side : side, dy < 0 ? -side : side]
  }
  const [width, height] = [Math.abs(dx), Math.abs(dy)]
  if (fromCenter) return { x: start.x - width, y: start.y - height, width: 2 * width, height: 2 * height }
  return { x: Math.min(start.x, start.x + dx), y: Math.min(start.y, start.y + dy), width, height }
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

/** A box of the slide that holds all that some shapes and a coverage touch, with a little room around it. */
export function selectionBounds(ops: readonly { shape: AreaShape }[], coverage: Coverage): Rect | null {
  const boxes = ops
    .map(({ shape }) => boundsOfPoints(outlineOf(shape)))
    .filter((box) => box.width > 0 || box.height > 0)
  const own = coverageBounds(coverage)
  if (!boxes.length && !own) return null
  const { x, y, width, height } = unionOfRects(own ? [...boxes, own] : boxes)
  return {
    x: Math.max(0, Math.floor(x) - 1),
    y: Math.max(0, Math.floor(y) - 1),
    width: Math.ceil(width) + 2,
    height: Math.ceil(height) + 2,
  }
}

/** Where inside meets outside, as short lines for an SVG path. `step` pixels apart. */
export function traceMaskOutline({ alpha, width, height }: Coverage, step: number, scale: number): string {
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

/** A part of a picture that is kept row by row, with so many bytes for each pixel. */
export function cropChannels(
  bytes: Uint8Array | Uint8ClampedArray,
  width: number,
  part: Rect,
  channels = 1,
): Uint8Array {
  const cropped = new Uint8Array(part.width * part.height * channels)
  for (let row = 0; row < part.height; row++) {
    const from = ((part.y + row) * width + part.x) * channels
    cropped.set(bytes.subarray(from, from + part.width * channels), row * part.width * channels)
  }
  return cropped
}
