import type { GradientFill, Point } from '../../fills/fill.ts'
import type { Size } from '../../layers/mask.ts'
import type { ShadowPaintEffect } from '../geometry/strokeSpec.ts'
import { gradientPaint } from '../text/gradientPaint.ts'
import { createCanvas } from './blur.ts'

type Pen = OffscreenCanvasRenderingContext2D
export interface OverlayPattern {
  effect: ShadowPaintEffect
  color: string
  /** Degrees. */
  angleDeg: number
}

/** Smaller dots are not seen, and there can be many. */
const SMALLEST_DOT_PX = 0.35

/** What is drawn keeps its cover and takes another paint. */
function repaint(pen: Pen, paint: (pen: Pen) => void): void {
  pen.save()
  pen.resetTransform()
  pen.filter = 'none'
  pen.globalAlpha = 1
  pen.globalCompositeOperation = 'source-in'
  paint(pen)
  pen.restore()
}

/** Recolours what is drawn by a gradient over a box. */
export function paintGradientOverlay(pen: Pen, gradient: GradientFill, box: Point & Size): void {
  if (!gradient.colorStops.length) return
  const paint = gradientPaint(gradient, (_reference, color) => color)
  repaint(pen, () => {
    pen.translate(box.x, box.y)
    pen.fillStyle = typeof paint === 'string' ? paint : paint(pen, box.width, box.height)
    pen.fillRect(-box.x, -box.y, pen.canvas.width, pen.canvas.height)
  })
}

/** The points of a turned grid that covers a canvas. */
function eachGridPoint({ width, height }: Size, pitch: number, degrees: number, visit: (x: number, y: number) => void) {
  const angle = (degrees * Math.PI) / 180
  const [cos, sin] = [Math.cos(angle), Math.sin(angle)]
  const reach = Math.ceil(Math.hypot(width, height) / 2 / pitch) + 1
  for (let row = -reach; row <= reach; row++)
    for (let column = -reach; column <= reach; column++) {
      const x = width / 2 + (column * cos - row * sin) * pitch
      const y = height / 2 + (column * sin + row * cos) * pitch
      if (x > -pitch && y > -pitch && x < width + pitch && y < height + pitch) visit(x, y)
    }
}

function drawDots(pen: Pen, { effect, color, angleDeg: angle }: OverlayPattern, resolution: number): Pen {
  const { width, height } = pen.canvas
  const dots = createCanvas(width, height)
  if (effect.kind !== 'halftone') return dots
  const { cell, coverage, sizeBySource } = effect.params
  const pitch = Math.max(1, cell * resolution)
  const largest = (pitch / 2) * Math.min(1, Math.max(0, coverage))
  if (!largest) return dots
  const alphas = sizeBySource ? pen.getImageData(0, 0, width, height).data : null
  const inside = (value: number, side: number) => Math.min(side - 1, Math.max(0, Math.round(value)))
  dots.fillStyle = color
  eachGridPoint({ width, height }, pitch, angle, (x, y) => {
    // By area, so that grey looks as dark as it was.
    const share = alphas ? Math.sqrt(alphas[(inside(y, height) * width + inside(x, width)) * 4 + 3]! / 255) : 1
    if (largest * share < SMALLEST_DOT_PX) return
    dots.beginPath()
    dots.arc(x, y, largest * share, 0, 2 * Math.PI)
    dots.fill()
  })
  return dots
}

function drawStripes({ canvas }: Pen, { effect, color, angleDeg: angle }: OverlayPattern, resolution: number): Pen {
  const pen = createCanvas(canvas.width, canvas.height)
  if (effect.kind !== 'stripes') return pen
  const [width, gap] = [effect.params.width * resolution, effect.params.gap * resolution]
  const pitch = Math.max(1, width + gap)
  const reach = Math.ceil(Math.hypot(canvas.width, canvas.height) / 2 / pitch) * pitch
  pen.translate(canvas.width / 2, canvas.height / 2)
  pen.rotate((angle * Math.PI) / 180)
  pen.fillStyle = color
  for (let y = -reach; y <= reach; y += pitch) pen.fillRect(-reach, y, 2 * reach, width)
  return pen
}

/** Shows stripes or dots where something is drawn; dots can follow how opaque it is. */
export function paintPatternOverlay(pen: Pen, pattern: OverlayPattern, resolution: number): void {
  const { effect } = pattern
  const draw = effect.kind === 'halftone' ? drawDots : drawStripes
  const drawn = draw(pen, pattern, resolution).canvas
  repaint(pen, () => pen.drawImage(drawn, 0, 0))
}
