import type { Point } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'

export interface Rect {
  x: number
  y: number
  width: number
  height: number
}
/** a, b, c, d, tx, ty: maps (x, y) to (a·x + c·y + tx, b·x + d·y + ty). */
export type Matrix = [a: number, b: number, c: number, d: number, tx: number, ty: number]

const radians = (degrees: number) => (degrees * Math.PI) / 180
const degrees = (angle: number) => (angle * 180) / Math.PI

export const cornersOf = ({ x, y, width, height }: Rect): Point[] => [
  { x, y },
  { x: x + width, y },
  { x: x + width, y: y + height },
  { x, y: y + height },
]

export function boundsOfPoints(points: readonly Point[]): Rect {
  const xs = points.map((point) => point.x)
  const ys = points.map((point) => point.y)
  const x = Math.min(...xs)
  const y = Math.min(...ys)
  return { x, y, width: Math.max(...xs) - x, height: Math.max(...ys) - y }
}

export const unionOfRects = (rects: readonly Rect[]): Rect => boundsOfPoints(rects.flatMap(cornersOf))

function turned({ x, y }: Point, about: Point, rotation: number): Point {
  const angle = radians(rotation)
  const [dx, dy] = [x - about.x, y - about.y]
  return {
    x: about.x + dx * Math.cos(angle) - dy * Math.sin(angle),
    y: about.y + dx * Math.sin(angle) + dy * Math.cos(angle),
  }
}

export const rotatedBoundsAboutPoint = (rect: Rect, rotation: number, point: Point): Rect =>
  rotation ? boundsOfPoints(cornersOf(rect).map((corner) => turned(corner, point, rotation))) : rect

export const rotatedBoundsAboutCentre = (rect: Rect, rotation: number): Rect =>
  rotatedBoundsAboutPoint(rect, rotation, { x: rect.x + rect.width / 2, y: rect.y + rect.height / 2 })

export function getRotatedBounds(rect: Rect, rotation: number, pivotOverride?: Point): Rect {
  if (!pivotOverride) return rotatedBoundsAboutCentre(rect, rotation)
  return rotatedBoundsAboutPoint({ ...rect, x: rect.x - pivotOverride.x, y: rect.y - pivotOverride.y }, rotation, rect)
}

type Box = Pick<Layer, 'x' | 'y' | 'width' | 'height' | 'pivotOverride'>

/** The unrotated box from its top left corner; with a pivot of its own, a layer's `x` and `y` are that pivot. */
export const layerBox = ({ x, y, width, height, pivotOverride }: Box): Rect => ({
  x: x - (pivotOverride?.x ?? 0),
  y: y - (pivotOverride?.y ?? 0),
  width: width || 0,
  height: height || 0,
})

/** The point that the layer turns about, on its box and on the canvas. */
export function layerPivot(layer: Box): { inBox: Point; onCanvas: Point } {
  const box = layerBox(layer)
  const inBox = layer.pivotOverride ?? { x: box.width / 2, y: box.height / 2 }
  return { inBox, onCanvas: { x: box.x + inBox.x, y: box.y + inBox.y } }
}

const dependsOnPivot = (layer: Layer): boolean =>
  Boolean(layer.rotation || layer.skewX || layer.skewY || layer.flipX || layer.flipY) ||
  (layer.scaleX ?? 1) !== 1 ||
  (layer.scaleY ?? 1) !== 1

/** A layer's content moves by (dx, dy) in its box and takes a new size, without moving on the canvas. */
export function rebaseLayerBox(
  layer: Layer,
  dx: number,
  dy: number,
  width: number,
  height: number,
): Rect & { pivotOverride: Point | undefined } {
  if (!dx && !dy && width === layer.width && height === layer.height) {
    const { x, y, pivotOverride } = layer
    return { x, y, width, height, pivotOverride }
  }
  const { inBox, onCanvas } = layerPivot(layer)
  if (dependsOnPivot(layer)) return { ...onCanvas, width, height, pivotOverride: { x: inBox.x - dx, y: inBox.y - dy } }
  return { x: onCanvas.x - inBox.x + dx, y: onCanvas.y - inBox.y + dy, width, height, pivotOverride: undefined }
}

/** Maps points of the layer's box, counted from its corner, onto the canvas. Skew is not part of it. */
export function getLayerMatrix(layer: Layer): Matrix {
  const { inBox, onCanvas } = layerPivot(layer)
  const scaleX = (layer.scaleX ?? 1) * (layer.flipX ? -1 : 1)
  const scaleY = (layer.scaleY ?? 1) * (layer.flipY ? -1 : 1)
  const angle = radians(layer.rotation || 0)
  const [a, b] = [Math.cos(angle) * scaleX, Math.sin(angle) * scaleX]
  const [c, d] = [-Math.sin(angle) * scaleY, Math.cos(angle) * scaleY]
  return [a, b, c, d, onCanvas.x - (a * inBox.x + c * inBox.y), onCanvas.y - (b * inBox.x + d * inBox.y)]
}

export const applyMatrix = ([a, b, c, d, tx, ty]: Matrix, { x, y }: Point): Point => ({
  x: a * x + c * y + tx,
  y: b * x + d * y + ty,
})

/** First `inner`, then `outer`. */
export const combineMatrices = (outer: Matrix, inner: Matrix): Matrix => {
  const [a, b, c, d] = outer
  const origin = applyMatrix(outer, { x: inner[4], y: inner[5] })
  return [
    a * inner[0] + c * inner[1],
    b * inner[0] + d * inner[1],
    a * inner[2] + c * inner[3],
    b * inner[2] + d * inner[3],
    origin.x,
    origin.y,
  ]
}

/** Null when the matrix makes everything flat: no point has one place of its own then. */
export function invertMatrix([a, b, c, d, tx, ty]: Matrix): Matrix | null {
  const area = a * d - b * c
  if (!area) return null
  return [d / area, -b / area, -c / area, a / area, (c * ty - d * tx) / area, (b * tx - a * ty) / area]
}

export const transformRectCorners = (rect: Rect, matrix: Matrix): Point[] =>
  cornersOf(rect).map((corner) => applyMatrix(matrix, corner))

/** Where the layer's content lies, as an upright box. `context` may know another content box or transform. */
export function getTransformedLayerBounds(
  layer: Layer,
  context: { contentRect?: Rect; contentTransform?: Matrix | null } = {},
): Rect {
  const rect = context.contentRect ?? { x: 0, y: 0, width: layer.width, height: layer.height }
  const matrix = context.contentTransform === undefined ? getLayerMatrix(layer) : context.contentTransform
  return matrix ? boundsOfPoints(transformRectCorners(rect, matrix)) : rect
}

export interface MatrixParts {
  translateX: number
  translateY: number
  scaleX: number
  scaleY: number
  rotation: number
  skewX: number
  skewY: number
}
/** Angles in degrees. A mirrored matrix is told by a negative `scaleX`. */
export function decomposeMatrix(matrix: readonly number[]): MatrixParts {
  const [a = 1, b = 0, c = 0, d = 1, translateX = 0, translateY = 0] = matrix
  const sign = a * d - b * c < 0 ? -1 : 1
  const scale = Math.hypot(a, b)
  const angle = scale ? Math.atan2(b * sign, a * sign) : 0
  const shear = c * Math.cos(angle) + d * Math.sin(angle)
  return {
    translateX,
    translateY,
    scaleX: sign * scale,
    scaleY: -c * Math.sin(angle) + d * Math.cos(angle),
    rotation: degrees(angle),
    skewX: scale ? degrees(Math.atan(shear / scale)) : 0,
    skewY: 0,
  }
}
