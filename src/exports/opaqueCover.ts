import type { Fill } from '../fills/fill.ts'
import { boundsOfPoints, type Rect } from '../geometry/transform.ts'
import type { Layer } from '../layers/layer.ts'
import type { Size } from '../layers/mask.ts'

/** Rounding at the edges of a slide makes nothing transparent. */
const tolerancePx = 1

const isClear = (color: string) =>
  /^(transparent|none|#[0-9a-f]{3}0|#[0-9a-f]{6}00|(rgb|hsl)a?\(.*[,/]\s*0(\.0+)?%?\s*\))$/i.test(color.trim())
const isPaint = (color: unknown): boolean => typeof color === 'string' && color !== '' && !isClear(color)

function turnedBox({ x, y, width, height }: Rect, degrees: number): Rect {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const [halfWidth, halfHeight] = [width / 2, height / 2]
  const corners = [-1, 1].flatMap((across) => [-1, 1].map((down) => ({ x: across * halfWidth, y: down * halfHeight })))
  const box = boundsOfPoints(
    corners.map((corner) => ({ x: corner.x * cos - corner.y * sin, y: corner.x * sin + corner.y * cos })),
  )
  return { ...box, x: box.x + x + halfWidth, y: box.y + y + halfHeight }
}

/** Whether the layer's box reaches every edge of the slide. */
export function coversCanvas(layer: Layer, canvas: Size): boolean {
  const width = layer.width * Math.abs(layer.scaleX ?? 1)
  const height = layer.height * Math.abs(layer.scaleY ?? 1)
  const box = turnedBox({ x: layer.x, y: layer.y, width, height }, layer.rotation || 0)
  return (
    box.x <= tolerancePx &&
    box.y <= tolerancePx &&
    box.x + box.width >= canvas.width - tolerancePx &&
    box.y + box.height >= canvas.height - tolerancePx
  )
}

function isOpaqueFill(fill: Fill): boolean {
  if (fill.visible === false || (fill.opacity ?? 1) < 1) return false
  if (fill.type === 'color') return isPaint((fill as { color?: unknown }).color)
  if (fill.type === 'gradient') return true
  return Boolean((fill.type === 'image' && fill.image?.src) || (fill.type === 'video' && fill.video?.src))
}

export function shapeHasOpaqueFill({ shape }: Layer): boolean {
  if (!shape) return false
  if (shape.fills?.length) return shape.fills.some(isOpaqueFill)
  return isPaint(shape.fill) || Boolean(shape.imageFill?.src || shape.gradient)
}

export function vectorHasOpaqueFill({ vector }: Layer): boolean {
  if (!vector) return false
  if (vector.fills?.length) return vector.fills.some(isOpaqueFill)
  const { fillType, fill, imageFill, gradient } = vector as {
    fillType?: string
    fill?: unknown
    imageFill?: { src?: string }
    gradient?: unknown
  }
  const byType: Record<string, boolean> = {
    color: isPaint(fill),
    image: Boolean(imageFill?.src),
    gradient: Boolean(gradient),
  }
  return fillType ? (byType[fillType] ?? false) : Object.values(byType).some(Boolean)
}

/** Pictures of other kinds can have clear parts. */
const mayBeClear = ({ src = '' }: { src?: string }) => !/\.jpe?g([?#].*)?$|^data:image\/jpeg/i.test(src)

function isOpaqueCover(layer: Layer, canvas: Size): boolean {
  const { shape, vector, masks, blendMode = 'normal' } = layer
  const isWhole = layer.visible && layer.opacity >= 1 && !masks?.length && blendMode === 'normal'
  const isRect = shape?.type === 'rect' && !shape.cornerRadius
  if (vector || !isWhole || !isRect || !coversCanvas(layer, canvas)) return false
  const fills = (shape.fills ?? []).filter(({ image }) => !image || !mayBeClear(image))
  if (shape.fills?.length ? !fills.length : shape.imageFill && mayBeClear(shape.imageFill)) return false
  return shapeHasOpaqueFill({ ...layer, shape: { ...shape, fills } })
}

/** Whether no part of the slide's picture is transparent. */
export const isOpaqueSlide = (slide: {
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
}): boolean =>
  (slide.backgroundEnabled !== false && isPaint(slide.backgroundColor)) ||
  slide.layers.some((layer) => isOpaqueCover(layer, slide.canvasSize))
