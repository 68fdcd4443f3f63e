import type { Point } from '../fills/fill.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'
import {
  computeQuadHomography,
  distortCornerPoints,
  isDistorted,
  projectPoint,
  unprojectPoint,
  type Distort,
} from './distort.ts'
import { layerBox, layerPivot, type Rect } from './transform.ts'

/** Maps (x, y) to (x·scale.x + dx, y·scale.y + dy). */
export interface ScaleTransform {
  x: number
  y: number
  dx: number
  dy: number
}
/** Where a layer's content lies on the canvas. */
export interface ContentFrame extends Size {
  x: number
  y: number
  /** Degrees about the pivot. */
  rotation: number
  /** In the frame. */
  pivot: Point
  contentWidth: number
  contentHeight: number
  cropOrigin: Point
  flipX: boolean
  flipY: boolean
  scaleX: number
  scaleY: number
  distort?: Distort
}
type Cropping = Pick<Layer, 'width' | 'height' | 'originalBounds' | 'cropOrigin'>

/** A layer that shows only a part of its content. */
export const isCropped = ({ width, height, originalBounds, cropOrigin }: Cropping): boolean =>
  !!originalBounds && !!cropOrigin && (originalBounds.width !== width || originalBounds.height !== height)

/** The whole of a cropped layer's content, counted from the corner of the part that shows. */
export const uncroppedBox = (layer: Cropping): Rect | undefined =>
  isCropped(layer) ? { x: -layer.cropOrigin!.x, y: -layer.cropOrigin!.y, ...layer.originalBounds! } : undefined

export function getLayerContentFrame(layer: Layer, canvas: Size): ContentFrame {
  const still = { rotation: 0, cropOrigin: { x: 0, y: 0 }, flipX: false, flipY: false, scaleX: 1, scaleY: 1 }
  if (layer.type === 'group') {
    const { width, height } = canvas
    const pivot = { x: width / 2, y: height / 2 }
    return { ...still, x: 0, y: 0, width, height, pivot, contentWidth: width, contentHeight: height }
  }
  const { originalBounds, cropOrigin, rotation, flipX, flipY, scaleX, scaleY, distort } = layer
  const box = layerBox(layer)
  return {
    ...box,
    rotation: rotation || 0,
    pivot: layerPivot(layer).inBox,
    contentWidth: originalBounds && originalBounds.width > 0 ? originalBounds.width : box.width,
    contentHeight: originalBounds && originalBounds.height > 0 ? originalBounds.height : box.height,
    cropOrigin: isCropped(layer) ? cropOrigin! : still.cropOrigin,
    flipX: !!flipX,
    flipY: !!flipY,
    scaleX: scaleX || 1,
    scaleY: scaleY || 1,
    ...(isDistorted(distort) && { distort }),
  }
}

export interface MaskBakeFrame {
  canvasWidth: number
  canvasHeight: number
  frameWidth: number
  frameHeight: number
  contentWidth?: number
  contentHeight?: number
  cropOrigin?: Point
}
const above = (length: number | undefined, otherwise: number) => (length && length > 0 ? length : otherwise)

/** From the space in which strokes and gradients were recorded to the pixels of a mask's canvas. */
export function computeMaskBakeTransform(bounds: Size | null | undefined, frame: MaskBakeFrame): ScaleTransform {
  const { canvasWidth, canvasHeight, cropOrigin } = frame
  const [frameWidth, frameHeight] = [above(frame.frameWidth, canvasWidth), above(frame.frameHeight, canvasHeight)]
  const [kx, ky] = [frameWidth ? canvasWidth / frameWidth : 1, frameHeight ? canvasHeight / frameHeight : 1]
  const [width, height] = [above(frame.contentWidth, frameWidth), above(frame.contentHeight, frameHeight)]
  return {
    x: (width / above(bounds?.width, width)) * kx,
    y: (height / above(bounds?.height, height)) * ky,
    dx: -(cropOrigin?.x ?? 0) * kx,
    dy: -(cropOrigin?.y ?? 0) * ky,
  }
}

function rotate({ x, y }: Point, pivot: Point, degrees: number): Point {
  if (!degrees) return { x, y }
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [dx, dy] = [x - pivot.x, y - pivot.y]
  return { x: pivot.x + dx * cos - dy * sin, y: pivot.y + dx * sin + dy * cos }
}
/** Flips and scales about the pivot, or takes that back. */
function stretch({ x, y }: Point, frame: ContentFrame, direction: 'there' | 'back'): Point {
  const { flipX, flipY, scaleX, scaleY, pivot } = frame
  const [sx, sy] = [flipX ? -scaleX : scaleX, flipY ? -scaleY : scaleY]
  const factors = direction === 'there' ? { x: sx, y: sy } : { x: 1 / sx, y: 1 / sy }
  return { x: pivot.x + (x - pivot.x) * factors.x, y: pivot.y + (y - pivot.y) * factors.y }
}

function bend(point: Point, { distort, width, height }: ContentFrame, direction: 'there' | 'back'): Point {
  if (!distort || !width || !height) return point
  const matrix = computeQuadHomography(distortCornerPoints(distort, width, height))
  if (direction === 'there') return projectPoint(matrix, point.x / width, point.y / height) ?? point
  const unit = unprojectPoint(matrix, point.x, point.y)
  return unit ? { x: unit.x * width, y: unit.y * height } : point
}

const scaleToBounds = ({ contentWidth, contentHeight }: ContentFrame, bounds: Size | null | undefined): Point =>
  bounds && contentWidth > 0 && contentHeight > 0
    ? { x: bounds.width / contentWidth, y: bounds.height / contentHeight }
    : { x: 1, y: 1 }

/** With mask bounds, the answer is in the space in which that mask's strokes are recorded. */
export function canvasToLayerContentPoint(frame: ContentFrame, bounds: Size | null, x: number, y: number): Point {
  const turnedBack = rotate({ x: x - frame.x, y: y - frame.y }, frame.pivot, -frame.rotation)
  const inBox = bend(stretch(turnedBack, frame, 'back'), frame, 'back')
  const scale = scaleToBounds(frame, bounds)
  return { x: (inBox.x + frame.cropOrigin.x) * scale.x, y: (inBox.y + frame.cropOrigin.y) * scale.y }
}
export function layerContentToCanvasPoint(frame: ContentFrame, bounds: Size | null, x: number, y: number): Point {
  const scale = scaleToBounds(frame, bounds)
  const inBox = { x: x / scale.x - frame.cropOrigin.x, y: y / scale.y - frame.cropOrigin.y }
  const turned = rotate(stretch(bend(inBox, frame, 'there'), frame, 'there'), frame.pivot, frame.rotation)
  return { x: turned.x + frame.x, y: turned.y + frame.y }
}

export interface MaskPicturePlacement {
  fit?: string
  offset?: Point
  scale?: number
  originalBounds?: Size
}
/** How a mask picture's pixels with the fit "none" are scaled: as the layer was, since the mask was placed. */
export const storedBoundsScale = (bounds: Size | undefined, frame: Size): Point => ({
  x: bounds && bounds.width > 0 ? frame.width / bounds.width : 1,
  y: bounds && bounds.height > 0 ? frame.height / bounds.height : 1,
})

/** Where a mask's picture lies in the box of the layer. */
export function placeMaskTexture(
  picture: Size,
  { fit = 'fill', offset = { x: 0, y: 0 }, scale = 1, originalBounds }: MaskPicturePlacement,
  layer: Cropping,
): Size & Point {
  const cropped = isCropped(layer)
  const frame = cropped ? layer.originalBounds! : layer
  const crop = cropped ? layer.cropOrigin! : { x: 0, y: 0 }
  let [width, height] = [frame.width, frame.height]
  let [x, y] = [offset.x - crop.x, offset.y - crop.y]
  if (fit === 'none') {
    const grown = storedBoundsScale(originalBounds, frame)
    // The offset of an unfitted picture is its corner, so it grows from there.
    const placed = { width: picture.width * grown.x * scale, height: picture.height * grown.y * scale }
    return { ...placed, x: offset.x * grown.x - crop.x, y: offset.y * grown.y - crop.y }
  }
  if (fit === 'cover' || fit === 'contain') {
    const ratios: [number, number] = [frame.width / picture.width, frame.height / picture.height]
    const ratio = fit === 'cover' ? Math.max(...ratios) : Math.min(...ratios)
    ;[width, height] = [picture.width * ratio, picture.height * ratio]
    x += (frame.width - width) / 2
    y += (frame.height - height) / 2
  }
  return {
    x: x - (width * (scale - 1)) / 2,
    y: y - (height * (scale - 1)) / 2,
    width: width * scale,
    height: height * scale,
  }
}
