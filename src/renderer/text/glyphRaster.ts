import { decorationBars } from './decorationBars.ts'
import type { Texture } from 'pixi.js'
import { canvasTexture } from '../gpu/canvasTexture.ts'
import { preparePen } from '../../services/fonts/canvasFont.ts'

type Pen = OffscreenCanvasRenderingContext2D

/** Text on a canvas: in one style, at one place. */
export interface TextSegment {
  text: string
  x: number
  baseline: number
  /** For a pen; its first size in pixels is replaced when the text is drawn larger. */
  font: string
  fontSize: number
  letterSpacing?: number
  color?: string
  underline?: boolean
  strikethrough?: boolean
  isRtl?: boolean
  /** Turned about its anchor, for text on a path. */
  rotation?: number
  anchor?: { x: number; y: number }
}
export interface GlyphSheet {
  segments: readonly TextSegment[]
  boxWidth: number
  boxHeight: number
  /** Room on every side for what reaches out of the box. */
  padding: number
  /** What a gradient or picture spans, from the box's corner, when these letters are a part of a text. */
  paintBox?: { x: number; y: number; width: number; height: number }
}
export const paintBoxOf = ({ paintBox, boxWidth: width, boxHeight: height }: GlyphSheet) =>
  paintBox ?? { x: 0, y: 0, width, height }
export type GradientPen = Pick<Pen, 'createLinearGradient' | 'createRadialGradient'>
/** A colour, or what makes a paint for the box of the text. */
export type GlyphPaint = string | ((pen: GradientPen, width: number, height: number) => CanvasGradient | string)
export interface RasterResult {
  canvas: OffscreenCanvas
  texture: Texture
}
export interface GlyphStroke {
  color: GlyphPaint
  width: number
  position?: 'inside' | 'outside' | (string & {})
  /** From the letters' edge to the stroke. */
  gap?: number
  opacity?: number
  join?: CanvasLineJoin
  cap?: CanvasLineCap
  dash?: { length: number; gap: number } | null
}

const largestSide = 8192

/** The resolution at which a sheet fits into a texture. */
const fittingScale = ({ boxWidth, boxHeight }: GlyphSheet, padding: number, resolution: number): number =>
  Math.min(resolution, (largestSide - 2) / (Math.max(boxWidth, boxHeight) + 2 * padding))

interface Surface {
  canvas: OffscreenCanvas
  pen: Pen
  scale: number
}
function createSurface(sheet: GlyphSheet, padding: number, resolution: number): Surface {
  const scale = fittingScale(sheet, padding, resolution)
  const pad = Math.ceil(padding * scale)
  const side = (length: number) => Math.max(1, Math.ceil(length * scale) + 2 * pad)
  const canvas = new OffscreenCanvas(side(sheet.boxWidth), side(sheet.boxHeight))
  const pen = preparePen(canvas.getContext('2d')!)
  pen.textAlign = 'left'
  pen.textBaseline = 'alphabetic'
  pen.translate(pad, pad)
  return { canvas, pen, scale }
}
function finish({ canvas, scale }: Surface): RasterResult {
  return { canvas, texture: canvasTexture(canvas, scale) }
}

const scaledFont = ({ font, fontSize }: TextSegment, scale: number) => font.replace(/[\d.]+px/, `${fontSize * scale}px`)

function eachText(
  { pen, scale }: Pick<Surface, 'pen' | 'scale'>,
  sheet: GlyphSheet,
  draw: (segment: TextSegment, x: number, y: number) => void,
) {
  for (const segment of sheet.segments) {
    pen.font = scaledFont(segment, scale)
    pen.letterSpacing = `${(segment.letterSpacing ?? 0) * scale}px`
    pen.direction = segment.isRtl ? 'rtl' : 'ltr'
    if (!segment.rotation || !segment.anchor) {
      draw(segment, segment.x * scale, segment.baseline * scale)
      continue
    }
    pen.save()
    pen.translate(segment.anchor.x * scale, segment.anchor.y * scale)
    pen.rotate(segment.rotation)
    draw(segment, segment.x * scale, segment.baseline * scale)
    pen.restore()
  }
}
function paintOf({ pen, scale }: Surface, sheet: GlyphSheet, paint: GlyphPaint) {
  if (typeof paint === 'string') return paint
  const { x, y, width, height } = paintBoxOf(sheet)
  const [left, top] = [x * scale, y * scale]
  const shifted: GradientPen = {
    createLinearGradient: (x0, y0, x1, y1) => pen.createLinearGradient(x0 + left, y0 + top, x1 + left, y1 + top),
    createRadialGradient: (x0, y0, r0, x1, y1, r1) =>
      pen.createRadialGradient(x0 + left, y0 + top, r0, x1 + left, y1 + top, r1),
  }
  return paint(shifted, width * scale, height * scale)
}

function drawBars(pen: Pen, segment: TextSegment, x: number, y: number, scale: number): void {
  if (!segment.underline && !segment.strikethrough) return
  const width = pen.measureText(segment.text).width
  for (const bar of decorationBars(segment, segment.fontSize * scale)) pen.fillRect(x, y + bar.y, width, bar.height)
}

export interface GlyphFill extends GlyphSheet {
  color: GlyphPaint
  opacity?: number
  /** Also for runs that have a colour of their own. */
  overridesRuns?: boolean
  blurPx?: number
  /** Pixels by which the letters grow. */
  spreadPx?: number
}
/** The letters, each run in its own colour, else in the given one. */
export function renderMixedRunFill(fill: GlyphFill, resolution = 1): RasterResult {
  const surface = createSurface(fill, fill.padding, resolution)
  const { pen, scale } = surface
  const paint = paintOf(surface, fill, fill.color)
  pen.globalAlpha = fill.opacity ?? 1
  if (fill.blurPx) pen.filter = `blur(${fill.blurPx * scale}px)`
  if (fill.spreadPx) {
    pen.lineJoin = 'round'
    pen.lineWidth = fill.spreadPx * 2 * scale
  }
  eachText(surface, fill, (segment, x, y) => {
    pen.fillStyle = (!fill.overridesRuns && segment.color) || paint
    pen.strokeStyle = pen.fillStyle
    if (fill.spreadPx) pen.strokeText(segment.text, x, y)
    pen.fillText(segment.text, x, y)
    drawBars(pen, segment, x, y, scale)
  })
  return finish(surface)
}

/** Only where the letters are, at the pen's place. */
export function paintSilhouette(pen: Pen, sheet: GlyphSheet, scale: number): void {
  pen.fillStyle = '#ffffff'
  eachText({ pen, scale }, sheet, (segment, x, y) => {
    pen.fillText(segment.text, x, y)
    drawBars(pen, segment, x, y, scale)
  })
}

export interface StrokePlan {
  padding: number
  lineWidth: number
  clipToSilhouette: boolean
  cutInterior: boolean
  cutLineWidth: number
  restoreLineWidth: number
}
/** How a stroke beside an edge is made of a wider one on it. All in pixels of the surface. */
function planStrokePlacement(position: string | undefined, width: number, gap = 0): StrokePlan {
  const none = { clipToSilhouette: false, cutInterior: false, cutLineWidth: 0, restoreLineWidth: 0 }
  if (position === 'inside') return { ...none, padding: 0, lineWidth: 2 * width, clipToSilhouette: true }
  if (position !== 'outside') return { ...none, padding: Math.ceil(width), lineWidth: width }
  const reach = gap + width
  if (reach <= 0) return planStrokePlacement(position, width)
  return {
    ...none,
    padding: Math.ceil(reach),
    lineWidth: 2 * reach,
    cutInterior: true,
    cutLineWidth: Math.max(0, 2 * gap),
    restoreLineWidth: Math.min(2 * reach, Math.max(0, -2 * gap)),
  }
}

const SEAM_PX = 1.2

/** A stroke inside, outside or on the edge of the letters. */
export function renderTextStroke(sheet: GlyphSheet, stroke: GlyphStroke, resolution = 1): RasterResult {
  const surface = createSurface(sheet, sheet.padding, resolution)
  const { pen, scale } = surface
  const plan = planStrokePlacement(stroke.position, stroke.width * scale, (stroke.gap ?? 0) * scale)
  const dash = stroke.dash ? [stroke.dash.length, stroke.dash.gap].map((part) => Math.max(0.01, part * scale)) : []
  const paint = paintOf(surface, sheet, stroke.color)
  const strokeAll = (lineWidth: number) => {
    pen.lineWidth = lineWidth
    pen.strokeStyle = paint
    eachText(surface, sheet, ({ text }, x, y) => pen.strokeText(text, x, y))
  }
  const fillAll = () => eachText(surface, sheet, ({ text }, x, y) => pen.fillText(text, x, y))
  pen.lineJoin = stroke.join ?? 'round'
  pen.lineCap = stroke.cap ?? 'round'
  if (plan.clipToSilhouette) {
    // Solid letters first; what the stroke leaves of them is taken away again.
    strokeAllInside(surface, sheet, { paint, lineWidth: plan.lineWidth, dash })
  } else {
    pen.setLineDash(dash)
    strokeAll(plan.lineWidth)
  }
  if (plan.cutInterior) {
    pen.globalCompositeOperation = 'destination-out'
    pen.setLineDash([])
    fillAll()
    if (plan.cutLineWidth) strokeAll(plan.cutLineWidth)
    pen.globalCompositeOperation = 'source-over'
    pen.setLineDash(dash)
    // Two soft edges that only meet would let the slide show between the letters and their stroke.
    if (!plan.cutLineWidth) strokeAll(Math.max(plan.restoreLineWidth, Math.min(SEAM_PX, plan.lineWidth)))
  }
  return withOpacity(finish(surface), stroke.opacity ?? 1)
}

function strokeAllInside(
  surface: Surface,
  sheet: GlyphSheet,
  line: { paint: string | CanvasGradient | CanvasPattern; lineWidth: number; dash: number[] },
): void {
  const { pen } = surface
  pen.setLineDash(line.dash)
  pen.lineWidth = line.lineWidth
  pen.strokeStyle = line.paint
  eachText(surface, sheet, ({ text }, x, y) => pen.strokeText(text, x, y))
  pen.globalCompositeOperation = 'destination-in'
  const mask = createSurface(sheet, sheet.padding, surface.scale)
  mask.pen.fillStyle = '#fff'
  eachText(mask, sheet, ({ text }, x, y) => mask.pen.fillText(text, x, y))
  pen.resetTransform()
  pen.drawImage(mask.canvas, 0, 0)
  pen.globalCompositeOperation = 'source-over'
}

/** Overlapping strokes of one text must not add up, so the whole picture fades at once. */
function withOpacity(result: RasterResult, opacity: number): RasterResult {
  if (opacity >= 1) return result
  const pen = result.canvas.getContext('2d')!
  pen.resetTransform()
  pen.globalCompositeOperation = 'destination-in'
  pen.fillStyle = `rgba(0, 0, 0, ${opacity})`
  pen.fillRect(0, 0, result.canvas.width, result.canvas.height)
  return result
}
