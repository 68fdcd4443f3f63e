import { CanvasSource, FillGradient, Matrix, Texture } from 'pixi.js'
import type { ColorStop, GradientFill } from '../../fills/fill.ts'
import { gradientGeometry, type GradientGeometry } from '../../fills/gradientGeometry.ts'

/** Fine enough that two stops at one place meet in a sharp edge. */
const LINE_PIXELS = 1024
const DISC_PIXELS = 512

const hexByte = (value: number) => Math.round(value).toString(16).padStart(2, '0')

/** A hex colour at a share of its own opacity. Other notations come back as they are. */
export function colorWithAlpha(color: string, alpha: number): string {
  if (alpha >= 1) return color
  const share = Math.max(0, alpha)
  const short = /^#([\da-f])([\da-f])([\da-f])$/i.exec(color)
  if (short)
    return `#${short
      .slice(1)
      .map((digit) => digit + digit)
      .join('')}${hexByte(share * 255)}`
  if (/^#[\da-f]{6}$/i.test(color)) return color + hexByte(share * 255)
  if (/^#[\da-f]{8}$/i.test(color)) return color.slice(0, 7) + hexByte(share * parseInt(color.slice(7), 16))
  return color
}

function paintStops(geometry: GradientGeometry, stops: readonly ColorStop[]): OffscreenCanvas {
  const isLine = geometry.kind === 'linear'
  const [width, height] = isLine ? [LINE_PIXELS, 1] : [DISC_PIXELS, DISC_PIXELS]
  const canvas = new OffscreenCanvas(width, height)
  const pen = canvas.getContext('2d')!
  const middle = DISC_PIXELS / 2
  const paint = isLine
    ? pen.createLinearGradient(0, 0, width, 0)
    : pen.createRadialGradient(middle, middle, 0, middle, middle, middle)
  for (const { offset, color, opacity } of stops)
    paint.addColorStop(Math.min(1, Math.max(0, offset)), colorWithAlpha(color, opacity ?? 1))
  pen.fillStyle = paint
  pen.fillRect(0, 0, width, height)
  return canvas
}

/** From the texture's pixels to the box: a row of them along the line, or the disc's square around its centre. */
function placement(geometry: GradientGeometry): Matrix {
  if (geometry.kind === 'radial') {
    const { center, radius } = geometry
    const scale = Math.max(1e-3, 2 * radius) / DISC_PIXELS
    return new Matrix(scale, 0, 0, scale, center.x - radius, center.y - radius)
  }
  const { start, end } = geometry
  const [dx, dy] = [end.x - start.x, end.y - start.y]
  const length = Math.max(1e-3, Math.hypot(dx, dy))
  return new Matrix(dx / LINE_PIXELS, dy / LINE_PIXELS, -dy / length, dx / length, start.x, start.y)
}

/**
 * A gradient over a box that lies at the origin of the shape it fills. Whoever fills with it owns its texture. Drawn
 * here, since the renderer's own gradients mirror lines that fall to one side and go flat on one axis.
 */
export function createFillGradient(
  gradient: GradientFill,
  width: number,
  height: number,
  colorStops: readonly ColorStop[] = gradient.colorStops,
): FillGradient {
  const geometry = gradientGeometry(gradient, width, height)
  const fill = new FillGradient({ type: geometry.kind, textureSpace: 'global' })
  fill.texture = new Texture({
    source: new CanvasSource({ resource: paintStops(geometry, colorStops), addressMode: 'clamp-to-edge' }),
  })
  fill.transform = placement(geometry)
  return fill
}
