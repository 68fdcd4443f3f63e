import type { Fill, FillTransform, Point } from '../fills/fill.ts'
import { isCropped, storedBoundsScale } from '../geometry/contentFrame.ts'
import type { Rect } from '../geometry/transform.ts'
import type { ImageRecord, Layer } from './layer.ts'
import type { LayerMask, Size } from './mask.ts'

/** Where the picture of a layer lies in its content. */
export interface ImagePlacement {
  src: string
  frame: Size
  fit: string
  scale?: number
  offset?: Point
  /** When present it alone decides the placement. */
  transform?: FillTransform
  cropOrigin?: Point
  /** Percent of the frame. */
  pan?: Point
  zoom?: number
}
export interface PlacedRect extends Rect {
  /** Degrees about the centre. */
  rotation: number
}
export type ImageSlot =
  | { kind: 'fills'; bag: 'shape' | 'text' | 'vector'; index: number }
  | { kind: 'layer-image' }
  | { kind: 'shape-image-fill' }

const fillBag = (layer: Layer) => (['shape', 'text', 'vector'] as const).find((name) => layer[name]?.fills) ?? null
const showsPicture = (fill: Fill) => fill.visible !== false && fill.type === 'image' && !!fill.image?.src

/** Where a layer keeps the picture that it shows. */
export function findImageBearingSlot(layer: Layer): ImageSlot | null {
  const bag = fillBag(layer)
  const index = bag ? layer[bag]!.fills!.findIndex(showsPicture) : -1
  if (bag && index >= 0) return { kind: 'fills', bag, index }
  if (layer.type === 'image' && layer.image?.src) return { kind: 'layer-image' }
  return layer.shape?.imageFill?.src ? { kind: 'shape-image-fill' } : null
}

type PannedImage = ImageRecord & { panX?: number; panY?: number; zoom?: number }

export function getLayerImageFill(layer: Layer | null | undefined): ImagePlacement | null {
  const slot = layer && findImageBearingSlot(layer)
  if (!slot) return null
  const { width, height } = layer
  const cropped = isCropped(layer)
  const inContent = {
    frame: cropped ? { ...layer.originalBounds! } : { width, height },
    ...(cropped && { cropOrigin: layer.cropOrigin! }),
  }
  if (slot.kind === 'layer-image') {
    const { src, fit = 'fill', panX, panY, zoom } = layer.image as PannedImage
    const pan = (panX || panY) && { x: panX || 0, y: panY || 0 }
    return { src: src!, frame: { width, height }, fit, ...(pan && { pan }), ...(zoom !== undefined && { zoom }) }
  }
  if (slot.kind === 'shape-image-fill') {
    const { src, fit = 'cover', scale } = layer.shape!.imageFill!
    return { src: src!, ...inContent, fit, ...(scale !== undefined && { scale }) }
  }
  const { src, fit = 'cover', scale, offset, transform } = layer[slot.bag]!.fills![slot.index]!.image!
  return {
    src: src!,
    ...inContent,
    fit,
    ...(scale !== undefined && { scale }),
    ...(offset && { offset }),
    ...(transform && { transform }),
  }
}

export function computeImageFillRect(natural: Size, placement: ImagePlacement): PlacedRect {
  const [naturalWidth, naturalHeight] = [Math.max(1, natural.width), Math.max(1, natural.height)]
  const { frame, fit, transform, scale = 1, offset, pan, zoom = 1 } = placement
  if (transform) {
    const { cx, cy, rotation = 0, scale: both = 1 } = transform
    const [width, height] = [naturalWidth * (transform.scaleX ?? both), naturalHeight * (transform.scaleY ?? both)]
    return { x: cx - width / 2, y: cy - height / 2, width, height, rotation }
  }
  const ratios: [number, number] = [frame.width / naturalWidth, frame.height / naturalHeight]
  const ratio = fit === 'cover' ? Math.max(...ratios) : fit === 'contain' ? Math.min(...ratios) : null
  const fitted = ratio === null ? frame : { width: naturalWidth * ratio, height: naturalHeight * ratio }
  const [width, height] = [fitted.width * scale, fitted.height * scale]
  const x = (frame.width - width) / 2 + (offset?.x ?? 0) + ((pan?.x ?? 0) / 100) * frame.width
  const y = (frame.height - height) / 2 + (offset?.y ?? 0) + ((pan?.y ?? 0) / 100) * frame.height
  if (zoom === 1) return { x, y, width, height, rotation: 0 }
  const zoomed = { width: width * zoom, height: height * zoom }
  return {
    x: x - (zoomed.width - frame.width) / 2,
    y: y - (zoomed.height - frame.height) / 2,
    ...zoomed,
    rotation: 0,
  }
}

/** Points beside the picture give pixels beyond its edges. */
export function framePointToImagePixel(point: Point, natural: Size, placement: ImagePlacement): Point | null {
  const { x, y, width, height, rotation } = computeImageFillRect(natural, placement)
  if (!(width > 0) || !(height > 0)) return null
  const angle = (-rotation * Math.PI) / 180
  const [dx, dy] = [point.x - x - width / 2, point.y - y - height / 2]
  const inRect = {
    x: dx * Math.cos(angle) - dy * Math.sin(angle) + width / 2,
    y: dx * Math.sin(angle) + dy * Math.cos(angle) + height / 2,
  }
  return {
    x: (inRect.x / width) * Math.max(1, natural.width),
    y: (inRect.y / height) * Math.max(1, natural.height),
  }
}

/**
 * The mask for a layer whose content grew by (dx, dy) on its left and top and now has the new bounds. What was recorded
 * before the layer was resized keeps its own units.
 */
export function remapMaskForImageGrowth(
  mask: LayerMask,
  dx: number,
  dy: number,
  bounds: Size,
  oldFrame?: Size | null,
): LayerMask {
  const { brushSource, gradientSource, textureSource } = mask
  const inUnitsOf = ({ originalBounds }: { originalBounds?: Size }) => {
    const { x, y } = oldFrame ? storedBoundsScale(originalBounds, oldFrame) : { x: 1, y: 1 }
    return { dx: dx / x, dy: dy / y, originalBounds: { width: bounds.width / x, height: bounds.height / y } }
  }
  const remapped = { ...mask }
  if (brushSource) {
    const { originalBounds, ...by } = inUnitsOf(brushSource)
    const strokes = brushSource.strokes.map((stroke) => ({
      ...stroke,
      points: stroke.points.map((value, index) => value + (index % 2 ? by.dy : by.dx)),
    }))
    remapped.brushSource = { ...brushSource, strokes, originalBounds }
  }
  if (gradientSource) {
    const { originalBounds, ...by } = inUnitsOf(gradientSource)
    const moved = ({ x, y }: Point) => ({ x: x + by.dx, y: y + by.dy })
    const { start, end } = gradientSource
    remapped.gradientSource = { ...gradientSource, start: moved(start), end: moved(end), originalBounds }
  }
  if (textureSource?.fit === 'none') {
    const { originalBounds, ...by } = inUnitsOf(textureSource)
    const { x, y } = textureSource.offset ?? { x: 0, y: 0 }
    const offset = { x: x + by.dx, y: y + by.dy }
    remapped.textureSource = { ...textureSource, offset, ...(textureSource.originalBounds && { originalBounds }) }
  }
  return remapped
}
