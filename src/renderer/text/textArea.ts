import { polygonVertices, starVertices } from '../../geometry/polygons.ts'
import type { TextAreaShape } from './textLayout.ts'

export interface AreaPoint {
  x: number
  y: number
}
export type AreaOutline = AreaPoint[][]
export interface Span {
  x0: number
  x1: number
}

const toPoints = (flat: number[]): AreaPoint[] =>
  Array.from({ length: flat.length / 2 }, (_, index) => ({ x: flat[index * 2]!, y: flat[index * 2 + 1]! }))

let vectorLibrary: paper.PaperScope | null = null
let libraryLoad: Promise<void> | null = null
let libraryGeneration = 0
/** Rises when areas that are paths can be laid out. */
export const getVectorLibraryGeneration = (): number => libraryGeneration

/** Only texts inside a path need it. A failure leaves them laid out in their box. */
export function loadVectorPathLibrary(): Promise<void> {
  libraryLoad ??= import('paper/dist/paper-core').then(
    ({ default: paper }) => {
      const scope = new paper.PaperScope()
      scope.setup(new scope.Size(1, 1))
      vectorLibrary = scope
      libraryGeneration++
    },
    () => {},
  )
  return libraryLoad
}

/** Null where it can't be loaded. */
export async function getVectorLibrary(): Promise<paper.PaperScope | null> {
  await loadVectorPathLibrary()
  return vectorLibrary
}

/** Empty until the path library is there. */
export function pathToAreaPolygons(
  pathData: string,
  width: number,
  height: number,
  originalBounds?: { width: number; height: number },
): AreaOutline {
  if (!vectorLibrary) {
    void loadVectorPathLibrary()
    return []
  }
  const scope = vectorLibrary
  try {
    scope.project.clear()
    const path = new scope.CompoundPath(pathData)
    const bounds = originalBounds ?? path.bounds
    const [sx, sy] = [bounds.width ? width / bounds.width : 1, bounds.height ? height / bounds.height : 1]
    ;(path as unknown as { flatten(tolerance: number): void }).flatten(2)
    return ((path.children ?? []) as paper.Path[])
      .map((part) => part.segments.map(({ point }) => ({ x: point.x * sx, y: point.y * sy })))
      .filter((polygon) => polygon.length >= 3)
  } catch {
    return []
  } finally {
    scope.project.clear()
  }
}

function buildOutline(shape: TextAreaShape, width: number, height: number): AreaOutline {
  const [rx, ry] = [width / 2, height / 2]
  const corners = (count: number | undefined) => Math.max(3, Math.round(count ?? 3))
  if (shape.kind === 'ellipse')
    return [
      Array.from({ length: 64 }, (_, index) => {
        const angle = (index * Math.PI) / 32
        return { x: rx + rx * Math.cos(angle), y: ry + ry * Math.sin(angle) }
      }),
    ]
  if (shape.kind === 'polygon') return [toPoints(polygonVertices(rx, ry, rx, ry, corners(shape.sides)))]
  if (shape.kind === 'star') {
    const inner = Math.min(0.95, Math.max(0.05, shape.innerRadius ?? 0.5))
    return [toPoints(starVertices(rx, ry, rx, ry, inner, corners(shape.points)))]
  }
  if (shape.kind === 'path' && shape.pathData)
    return pathToAreaPolygons(shape.pathData, width, height, shape.originalBounds)
  return []
}

const outlines = new Map<string, AreaOutline>()

export function getTextAreaOutline(shape: TextAreaShape, width: number, height: number): AreaOutline {
  if (!(width > 0) || !(height > 0)) return []
  const key = JSON.stringify({ shape, width, height })
  const known = outlines.get(key)
  if (known) return known
  const outline = buildOutline(shape, width, height)
  if (!outline.length && shape.kind === 'path' && !vectorLibrary) return outline
  if (outlines.size > 200) outlines.clear()
  outlines.set(key, outline)
  return outline
}

/** Where a horizontal line lies inside the outline (even-odd). */
export function scanlineSpans(outline: AreaOutline, y: number): Span[] {
  const crossings = outline.flatMap((polygon) =>
    polygon.flatMap((a, index) => {
      const b = polygon[(index + 1) % polygon.length]!
      const crosses = (a.y <= y && y < b.y) || (b.y <= y && y < a.y)
      return crosses ? [a.x + ((y - a.y) / (b.y - a.y)) * (b.x - a.x)] : []
    }),
  )
  crossings.sort((a, b) => a - b)
  return Array.from({ length: crossings.length >> 1 }, (_, index) => ({
    x0: crossings[index * 2]!,
    x1: crossings[index * 2 + 1]!,
  }))
}
export const widestSpan = (spans: readonly Span[]): Span | null =>
  spans.reduce<Span | null>((best, span) => (!best || span.x1 - span.x0 > best.x1 - best.x0 ? span : best), null)

const rowsPerBand = 5

/** The width that a line between two heights can take without leaving the shape. */
export function areaLineWidth(
  shape: TextAreaShape,
  width: number,
  height: number,
  top: number,
  bottom: number,
): number {
  if (!(width > 0) || !(height > 0)) return Math.max(0, width)
  const outline = getTextAreaOutline(shape, width, height)
  if (!outline.length) return width
  const [from, to] = [Math.max(0, top), Math.min(height, bottom)]
  if (to <= from) return 0
  let [left, right] = [-Infinity, Infinity]
  for (let row = 0; row < rowsPerBand; row++) {
    const span = widestSpan(scanlineSpans(outline, from + ((row + 0.5) / rowsPerBand) * (to - from)))
    if (!span) return 0
    left = Math.max(left, span.x0)
    right = Math.min(right, span.x1)
  }
  return Math.max(0, right - left)
}
