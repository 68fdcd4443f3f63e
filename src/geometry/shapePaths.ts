import { glyphPathToPathData, mapGlyphPath } from '../text/glyphPath.ts'
import { readPath } from './pathData.ts'
import { ellipseSectorPath, lineTo, moveTo, polygonPath, trimPathData, TRIM_TOLERANCE } from './pathTools.ts'
import {
  arrowPoints,
  buildRoundedPolygonPath,
  buildRoundedStarPath,
  doubleArrowPoints,
  pointsOf,
  polygonVertices,
  starVertices,
} from './polygons.ts'
import { advancedOutline, roundedRectPath, type ShapeParameters } from './shapeKinds.ts'

export interface Trim {
  start: number
  end: number
  offset: number
}
const clamp01 = (value: number) => Math.min(1, Math.max(0, value))

/** The portion of its outline that a shape shows; null for all of it. */
export function activeTrim({ trimStart = 0, trimEnd = 1, trimOffset = 0 }: ShapeParameters): Trim | null {
  const [start, end] = [clamp01(trimStart), clamp01(trimEnd)]
  return start > TRIM_TOLERANCE || end < 1 - TRIM_TOLERANCE ? { start, end, offset: trimOffset } : null
}
/** Only the stroke is cut when the trim is aimed at it. */
const shapeTrim = (shape: ShapeParameters): Trim | null => (shape.trimTarget === 'stroke' ? null : activeTrim(shape))

function polygon(w: number, h: number, shape: ShapeParameters): string {
  const sides = Math.max(3, Math.round(shape.numSides || shape.polygonSides || 6))
  const radius = shape.polygonCornerRadius || 0
  if (radius > 0) return buildRoundedPolygonPath(w / 2, h / 2, w / 2, h / 2, sides, radius, shape.shapeRotation)
  return polygonPath(pointsOf(polygonVertices(w / 2, h / 2, w / 2, h / 2, sides, shape.shapeRotation)))
}
function star(w: number, h: number, shape: ShapeParameters): string {
  const points = Math.max(2, Math.round(shape.numPoints || shape.starPoints || 5))
  const inner = shape.innerRadius || shape.starInnerRadius || 0.5
  const roundness = shape.pointRoundness || 0
  if (roundness > 0)
    return buildRoundedStarPath(w / 2, h / 2, w / 2, h / 2, inner, points, roundness, shape.shapeRotation)
  return polygonPath(pointsOf(starVertices(w / 2, h / 2, w / 2, h / 2, inner, points, shape.shapeRotation)))
}
const rect = (w: number, h: number, { cornerRadius = 0 }: ShapeParameters) => roundedRectPath(w, h, cornerRadius)

type Outline = (w: number, h: number, shape: ShapeParameters) => string
/** Kinds that are cut like any outline when they are trimmed. */
const basicOutlines: Record<string, Outline> = {
  rect,
  'rounded-rect': rect,
  triangle: (w, h) =>
    polygonPath([
      [w / 2, 0],
      [w, h],
      [0, h],
    ]),
  'right-triangle': (w, h) =>
    polygonPath([
      [0, 0],
      [w, h],
      [0, h],
    ]),
  rhombus: (w, h) =>
    polygonPath([
      [w / 2, 0],
      [w, h / 2],
      [w / 2, h],
      [0, h / 2],
    ]),
  polygon,
  star,
}
const isRound = (kind: string) => kind === 'circle' || kind === 'ellipse'

/** The outline of kinds beyond the basic ones, and of these while they are trimmed; else null. */
export function buildParametricShapePath(
  kind: string,
  width: number,
  height: number,
  shape: ShapeParameters,
): string | null {
  if (!(width > 0) || !(height > 0)) return null
  const trim = shapeTrim(shape)
  if (isRound(kind)) return trim && ellipseSectorPath(width, height, trim.start, trim.end, { offset: trim.offset })
  const outline = advancedOutline(kind, width, height, shape) ?? (trim && basicOutlines[kind]?.(width, height, shape))
  if (!outline || !trim) return outline || null
  return trimPathData(outline, trim.start, trim.end, width / 2, height / 2, { offset: trim.offset })
}

/** A path drawn for other bounds; an axis without bounds keeps its size. */
export function scalePathData(pathData: string, sx: number, sy: number): string {
  if (sx === 1 && sy === 1) return pathData
  return glyphPathToPathData(mapGlyphPath(readPath(pathData), (x, y) => [x * sx, y * sy]))
}
export const boundsScale = (
  { width, height }: { width: number; height: number },
  bounds: ShapeParameters['originalBounds'],
): [sx: number, sy: number] => [bounds?.width ? width / bounds.width : 1, bounds?.height ? height / bounds.height : 1]

const otherOutlines: Record<string, Outline> = {
  line: (w, h) => `${moveTo([0, h / 2])} ${lineTo([w, h / 2])}`,
  arrow: (w, h, { arrowCorner }) =>
    polygonPath(arrowPoints(w, h, { x: arrowCorner?.x ?? 0.7, y: arrowCorner?.y ?? 0.25 })),
  'double-arrow': (w, h, { arrowCorner }) =>
    polygonPath(doubleArrowPoints(w, h, { x: arrowCorner?.x ?? 0.3, y: arrowCorner?.y ?? 0.25 })),
  path: (w, h, { pathData, originalBounds }) =>
    pathData ? scalePathData(pathData, ...boundsScale({ width: w, height: h }, originalBounds)) : rect(w, h, {}),
}

/** The whole outline of any shape, whatever is trimmed of it. */
export function wholeOutline(kind: string, width: number, height: number, shape: ShapeParameters): string {
  if (isRound(kind)) return ellipseSectorPath(width, height, 0, 1)
  const draw = basicOutlines[kind] ?? otherOutlines[kind]
  return draw?.(width, height, shape) ?? advancedOutline(kind, width, height, shape) ?? rect(width, height, {})
}

/** The outline of a kind as a small square shows it; null for a kind that can't be drawn so. */
export function shapeKindPreviewPath(kind: string, size: number): string | null {
  const half = size / 2
  if (kind === 'circle') return `M0,${half} A${half},${half} 0 1 0 ${size},${half} A${half},${half} 0 1 0 0,${half} Z`
  if (['rectangle', 'rect', 'rounded-rect'].includes(kind)) return `M0,0 H${size} V${size} H0 Z`
  const outline = kind in basicOutlines || kind === 'arrow' ? wholeOutline(kind, size, size, {}) : null
  return outline ?? buildParametricShapePath(kind, size, size, {})
}

/** The outline that every drawer of a shape traces: canvas, graphics card, masks, exports. */
export function shapeOutline(shape: ShapeParameters & { type?: string }, width: number, height: number): string {
  const kind = shape.type ?? 'rect'
  return buildParametricShapePath(kind, width, height, shape) ?? wholeOutline(kind, width, height, shape)
}
