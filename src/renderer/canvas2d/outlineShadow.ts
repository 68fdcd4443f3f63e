import type { Texture } from 'pixi.js'
import { canvasTexture } from '../gpu/canvasTexture.ts'
import type { Size } from '../../layers/mask.ts'
import { geometryPathData, type StrokePass } from '../geometry/strokePasses.ts'
import { shadowReach, type ResolvedShadow } from '../styles/shadows.ts'
import { createCanvas } from './blur.ts'
import { paintGradientOverlay, paintPatternOverlay } from './shadowPaint.ts'

type Pen = OffscreenCanvasRenderingContext2D

export type CastingStroke = Pick<StrokePass, 'geom' | 'width' | 'cap' | 'join' | 'dash' | 'dx' | 'dy'>
/** What throws a shadow: an outline in its box, and the strokes around it. */
export interface ShadowCaster extends Size {
  path: string
  fillRule?: CanvasFillRule
  /** Without a paint only the strokes throw one. */
  isFilled?: boolean
  strokes?: readonly CastingStroke[]
}

/** How far strokes reach out of the box. */
const strokeReach = (strokes: readonly CastingStroke[] = []): number =>
  Math.ceil(Math.max(0, ...strokes.map(({ width, dx, dy }) => 2 * width + Math.hypot(dx, dy))))

function drawStrokeIntoShadow(pen: Pen, { geom, width, cap, join, dash, dx, dy }: CastingStroke, spread: number): void {
  pen.save()
  pen.translate(dx, dy)
  pen.lineJoin = join
  if (geom.kind === 'region') {
    const region = new Path2D(geom.hole ? `${geom.d} ${geom.hole}` : geom.d)
    pen.fill(region, 'evenodd')
    pen.lineWidth = 2 * spread
    if (spread) pen.stroke(region)
  } else {
    pen.lineCap = cap
    pen.lineWidth = width + 2 * spread
    if (dash) pen.setLineDash([dash.length, dash.gap])
    pen.stroke(new Path2D(geometryPathData(geom)))
  }
  pen.restore()
}

function drawCaster(caster: ShadowCaster, shadow: ResolvedShadow, pad: number, scale: number): Pen {
  const { width, height, path, fillRule = 'nonzero', isFilled = true, strokes = [] } = caster
  const pen = createCanvas((width + 2 * pad) * scale, (height + 2 * pad) * scale)
  pen.scale(scale, scale)
  pen.translate(pad, pad)
  pen.fillStyle = pen.strokeStyle = shadow.color
  if (isFilled) {
    const outline = new Path2D(path)
    pen.fill(outline, fillRule)
    pen.lineWidth = 2 * shadow.spreadPx
    if (shadow.spreadPx) pen.stroke(outline)
  }
  for (const stroke of strokes) drawStrokeIntoShadow(pen, stroke, shadow.spreadPx)
  return pen
}

/** Gives a drawn shadow its pattern and gradient. `pad` is the room around what throws it, in pixels. */
export function paintShadow(pen: Pen, shadow: ResolvedShadow, pad: number, scale: number): void {
  const { width, height } = pen.canvas
  const { effect, color, patternAngle: angle, gradient } = shadow
  if (effect) paintPatternOverlay(pen, { effect, color, angleDeg: angle }, scale)
  if (gradient)
    paintGradientOverlay(pen, gradient, { x: pad, y: pad, width: width - 2 * pad, height: height - 2 * pad })
}

/** A silhouette in the shadow's colour, blurred and painted. */
export function finishShadow(silhouette: OffscreenCanvas, shadow: ResolvedShadow, pad: number, scale: number): Texture {
  const pen = createCanvas(silhouette.width, silhouette.height)
  if (shadow.blurPx) pen.filter = `blur(${shadow.blurPx * scale}px)`
  pen.drawImage(silhouette, 0, 0)
  paintShadow(pen, shadow, pad, scale)
  return canvasTexture(pen.canvas, scale)
}

export const casterPad = (caster: ShadowCaster, shadow: ResolvedShadow): number =>
  shadowReach(shadow) + strokeReach(caster.strokes)

/** The shadow at its full strength; its box's corner lies `casterPad` in from the picture's. */
export function createPathShadow(caster: ShadowCaster, shadow: ResolvedShadow, scale: number): Texture {
  const pad = casterPad(caster, shadow)
  return finishShadow(drawCaster(caster, shadow, pad, scale).canvas, shadow, pad * scale, scale)
}
