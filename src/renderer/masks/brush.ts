import type { ScaleTransform } from '../../geometry/contentFrame.ts'
import type { GradientMaskSource, MaskStroke, Size } from '../../layers/mask.ts'

export type MaskPen = OffscreenCanvasRenderingContext2D
type Scale = ScaleTransform | number

const SMALLEST_BRUSH_PX = 1
/** Steps between the edge of a soft brush and its core. */
const SOFT_PASSES = 16
/** A tap moves the pointer by less. */
const DOT_PX = 0.5

let scratch: MaskPen | null = null
/** One canvas for all: what is drawn there holds until the next call. */
export function getScratchCanvas(width: number, height: number): MaskPen {
  scratch ??= new OffscreenCanvas(width, height).getContext('2d', { colorSpace: 'srgb', willReadFrequently: true })!
  const { canvas } = scratch
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
  scratch.reset()
  return scratch
}

const toTransform = (scale: Scale): ScaleTransform =>
  typeof scale === 'number' ? { x: scale, y: scale, dx: 0, dy: 0 } : scale

function tracePath(pen: MaskPen, points: readonly number[]): void {
  const at = (index: number) => [points[index * 2]!, points[index * 2 + 1]!] as const
  const last = Math.floor(points.length / 2) - 1
  pen.beginPath()
  pen.moveTo(...at(0))
  for (let index = 1; index < last; index++) {
    const [[x, y], [nextX, nextY]] = [at(index), at(index + 1)]
    pen.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2)
  }
  pen.lineTo(...at(last))
}

function isDot(points: readonly number[]): boolean {
  return points.every((value, index) => Math.abs(value - points[index % 2]!) < DOT_PX)
}

/** A stroke in white on the scratch canvas; null when there is nothing to draw. */
export function rasterizeBrushStroke(
  width: number,
  height: number,
  flatPoints: readonly number[],
  { size, hardness }: { size: number; hardness: number },
  scale: Scale = 1,
): OffscreenCanvas | null {
  if (flatPoints.length < 2 || width <= 0 || height <= 0) return null
  const { x, y, dx, dy } = toTransform(scale)
  const mean = Math.sqrt(Math.abs(x * y)) || 1
  const diameter = Math.max(SMALLEST_BRUSH_PX, size * mean)
  const points = flatPoints.map((value) => value * mean)
  const pen = getScratchCanvas(width, height)
  pen.setTransform(x / mean, 0, 0, y / mean, dx, dy)
  pen.fillStyle = pen.strokeStyle = '#ffffff'
  pen.lineCap = pen.lineJoin = 'round'
  const passes = hardness >= 0.995 ? 1 : SOFT_PASSES
  for (let pass = 0; pass < passes; pass++) {
    const breadth = diameter * (1 - (pass / passes) * (1 - Math.max(0, hardness)))
    // Each pass takes the same share of what is still missing to full cover.
    pen.globalAlpha = 1 / (passes - pass)
    if (isDot(points)) {
      pen.beginPath()
      pen.arc(points[0]!, points[1]!, breadth / 2, 0, 2 * Math.PI)
      pen.fill()
    } else {
      pen.lineWidth = breadth
      tracePath(pen, points)
      pen.stroke()
    }
  }
  pen.globalAlpha = 1
  pen.resetTransform()
  return pen.canvas
}

/** The part of a canvas that a stroke can touch, in whole pixels. Most strokes are small. */
function strokeArea({ width, height }: Size, { points, brushSize }: MaskStroke, { x, y, dx, dy }: ScaleTransform) {
  const reach = (Math.max(SMALLEST_BRUSH_PX, brushSize) * Math.max(Math.abs(x), Math.abs(y))) / 2 + 2
  const range = (axis: 0 | 1, scale: number, shift: number, side: number) => {
    const places = points.filter((_, index) => index % 2 === axis).map((value) => value * scale + shift)
    const [from, to] = places.reduce(
      ([low, high], at) => [Math.min(low, at), Math.max(high, at)],
      [Infinity, -Infinity],
    )
    const start = Math.min(side, Math.max(0, Math.floor(from! - reach)))
    return [start, Math.min(side, Math.ceil(to! + reach)) - start] as const
  }
  const [[left, across], [top, down]] = [range(0, x, dx, width), range(1, y, dy, height)]
  return { left, top, width: across, height: down }
}

function drawStroke(pen: MaskPen, stroke: MaskStroke, scale: Scale, asAlpha: boolean): void {
  const alpha = Math.min(1, Math.max(0, stroke.opacity))
  if (!alpha || stroke.points.length < 2) return
  const place = toTransform(scale)
  const { left, top, width, height } = strokeArea(pen.canvas, stroke, place)
  const brush = { size: Math.max(SMALLEST_BRUSH_PX, stroke.brushSize), hardness: stroke.brushHardness }
  const shifted = { ...place, dx: place.dx - left, dy: place.dy - top }
  const raster = rasterizeBrushStroke(width, height, stroke.points, brush, shifted)
  if (!raster) return
  const hides = stroke.mode === 'hide'
  if (hides && !asAlpha) {
    const inBlack = scratch!
    inBlack.globalCompositeOperation = 'source-in'
    inBlack.fillStyle = '#000000'
    inBlack.fillRect(0, 0, width, height)
  }
  pen.save()
  pen.resetTransform()
  pen.globalAlpha = alpha
  pen.globalCompositeOperation = hides && asAlpha ? 'destination-out' : 'source-over'
  pen.drawImage(raster, left, top)
  pen.restore()
}
/** Into a mask whose alpha says what shows. */
export const paintMaskStroke = (pen: MaskPen, stroke: MaskStroke, scale: Scale = 1): void =>
  drawStroke(pen, stroke, scale, true)
/** Into a mask that shows where it is white and hides where it is black. */
export const paintLuminanceMaskStroke = (pen: MaskPen, stroke: MaskStroke, scale: Scale = 1): void =>
  drawStroke(pen, stroke, scale, false)

const clamp = (value: number, low = 0, high = 1) => Math.min(high, Math.max(low, value))

/** Multiplies the alpha of a mask by a gradient. */
export function applyGradientMask(pen: MaskPen, source: GradientMaskSource, scale: Scale = 1): void {
  const { x, y, dx, dy } = toTransform(scale)
  const { width, height } = pen.canvas
  const [startX, startY] = [source.start.x * x + dx, source.start.y * y + dy]
  const [endX, endY] = [source.end.x * x + dx, source.end.y * y + dy]
  const ramp = getScratchCanvas(width, height)
  const reach = Math.max(1, Math.hypot(endX - startX, endY - startY))
  const paint =
    source.type === 'radial'
      ? ramp.createRadialGradient(startX, startY, 0, startX, startY, reach)
      : ramp.createLinearGradient(startX, startY, endX, endY)
  const [startValue, endValue] = [clamp(source.startValue), clamp(source.endValue)]
  const stop = (offset: number, alpha: number) => paint.addColorStop(offset, `rgba(255, 255, 255, ${alpha})`)
  stop(0, startValue)
  stop(clamp(source.midpoint ?? 0.5, 0.02, 0.98), (startValue + endValue) / 2)
  stop(1, endValue)
  ramp.fillStyle = paint
  ramp.fillRect(0, 0, width, height)
  pen.save()
  pen.resetTransform()
  pen.globalCompositeOperation = 'destination-in'
  pen.drawImage(ramp.canvas, 0, 0)
  pen.restore()
}
