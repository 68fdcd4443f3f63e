import {
  computeMaskBakeTransform,
  isCropped,
  placeMaskTexture,
  type ScaleTransform,
} from '../../geometry/contentFrame.ts'
import { getCanvasMatrix } from '../../geometry/canvasPlace.ts'
import { shapeOutline } from '../../geometry/shapePaths.ts'
import type { Matrix } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import type { BrushSource, LayerMask, Size, TextureMaskSource } from '../../layers/mask.ts'
import { createCanvas } from '../canvas2d/blur.ts'
import { loadImageElement } from '../canvas2d/pictures.ts'
import type { BuildContext } from '../engine/types.ts'
import { layerOutline } from '../geometry/outline.ts'
import { buildAgain, inTime } from '../fills/lateMedia.ts'
import { resolveFillMediaUrl } from '../fills/mediaAddress.ts'
import { applyGradientMask, paintLuminanceMaskStroke, type MaskPen } from './brush.ts'
import { levelsOf, mapValues } from './maskAdjustments.ts'

/** The box that a list of masks covers. */
export interface MaskArea extends Size {
  /** From the slide into the box: other layers' outlines stay where those layers lie. */
  fromCanvas: Matrix
  originalBounds?: Layer['originalBounds']
  cropOrigin?: Layer['cropOrigin']
}

const fillWith = (pen: MaskPen, color: string) => {
  pen.fillStyle = color
  pen.fillRect(0, 0, pen.canvas.width, pen.canvas.height)
}

export function strokeTransform(canvas: Size, area: MaskArea, bounds: Size | undefined): ScaleTransform {
  const { width, height, originalBounds, cropOrigin } = area
  const cropped = isCropped(area)
  return computeMaskBakeTransform(bounds, {
    canvasWidth: canvas.width,
    canvasHeight: canvas.height,
    frameWidth: width,
    frameHeight: height,
    contentWidth: originalBounds?.width,
    contentHeight: originalBounds?.height,
    ...(cropped && { cropOrigin }),
  })
}

function paintStrokes(pen: MaskPen, { strokes, originalBounds }: BrushSource, area: MaskArea): void {
  const transform = strokeTransform(pen.canvas, area, originalBounds)
  for (const stroke of strokes ?? []) paintLuminanceMaskStroke(pen, stroke, transform)
}

function paintGradient(pen: MaskPen, source: NonNullable<LayerMask['gradientSource']>, area: MaskArea): void {
  fillWith(pen, '#ffffff')
  applyGradientMask(pen, source, strokeTransform(pen.canvas, area, source.originalBounds))
  pen.globalCompositeOperation = 'destination-over'
  fillWith(pen, '#000000')
  pen.globalCompositeOperation = 'source-over'
}

type StoredSource = Pick<TextureMaskSource, 'src'> & Partial<TextureMaskSource>

/** Draws within the box of a mask's picture, in the units of the layer. */
function inPictureBox(
  pen: MaskPen,
  picture: HTMLImageElement,
  source: StoredSource,
  area: MaskArea,
  draw: (...box: [x: number, y: number, width: number, height: number]) => void,
): void {
  const natural = { width: picture.naturalWidth, height: picture.naturalHeight }
  const { x, y, width, height } = placeMaskTexture(natural, source, area)
  pen.scale(pen.canvas.width / area.width, pen.canvas.height / area.height)
  pen.translate(x + width / 2, y + height / 2)
  pen.rotate(((source.rotation ?? 0) * Math.PI) / 180)
  draw(-width / 2, -height / 2, width, height)
  pen.resetTransform()
}

function drawPicture(pen: MaskPen, picture: HTMLImageElement, source: StoredSource, area: MaskArea): void {
  if (source.fit !== 'tile') return inPictureBox(pen, picture, source, area, (...box) => pen.drawImage(picture, ...box))
  const { offset = { x: 0, y: 0 }, rotation = 0, scale = 1 } = source
  const tiles = pen.createPattern(picture, 'repeat')!
  tiles.setTransform(new DOMMatrix().translate(offset.x, offset.y).rotate(rotation).scale(scale))
  pen.scale(pen.canvas.width / area.width, pen.canvas.height / area.height)
  pen.fillStyle = tiles
  pen.fillRect(0, 0, area.width, area.height)
  pen.resetTransform()
}

function drawOpacity(pen: MaskPen, picture: HTMLImageElement, source: StoredSource, area: MaskArea): void {
  const white = createCanvas(pen.canvas.width, pen.canvas.height)
  drawPicture(white, picture, source, area)
  white.globalCompositeOperation = 'source-in'
  fillWith(white, '#ffffff')
  pen.fillStyle = '#000000'
  if (source.fit === 'tile') fillWith(pen, '#000000')
  else inPictureBox(pen, picture, source, area, (...box) => pen.fillRect(...box))
  pen.drawImage(white.canvas, 0, 0)
}

/** The picture's brightness, or how opaque it is, as grey; around it the default. */
function stampTextureMask(pen: MaskPen, picture: HTMLImageElement, source: StoredSource, area: MaskArea): void {
  fillWith(pen, (source.defaultColor ?? 255) === 255 ? '#ffffff' : '#000000')
  if (source.channel === 'alpha') drawOpacity(pen, picture, source, area)
  else {
    drawPicture(pen, picture, source, area)
    toLuminance(pen)
  }
  const levels = levelsOf(source.levels)
  const { black = 0, white = 255 } = source.levels ?? {}
  if (black !== 0 || white !== 255 || source.invert)
    mapValues(pen, (value) => (source.invert ? 1 - levels(value) : levels(value)))
}

function toLuminance(pen: MaskPen): void {
  const picture = pen.getImageData(0, 0, pen.canvas.width, pen.canvas.height)
  const { data } = picture
  for (let at = 0; at < data.length; at += 4) {
    const value = 0.2126 * data[at]! + 0.7152 * data[at + 1]! + 0.0722 * data[at + 2]!
    data[at] = data[at + 1] = data[at + 2] = Math.round(value)
  }
  pen.putImageData(picture, 0, 0)
}

/** What a shape mask shows, in the coordinates of the slide by its matrix. */
export interface MaskOutline {
  pathData: string
  matrix: Matrix
  rule: CanvasFillRule
}

function drawShapeMask(pen: MaskPen, area: MaskArea, { pathData, matrix, rule }: MaskOutline): void {
  fillWith(pen, '#000000')
  pen.scale(pen.canvas.width / area.width, pen.canvas.height / area.height)
  pen.transform(...area.fromCanvas)
  pen.transform(...matrix)
  pen.fillStyle = '#ffffff'
  pen.fill(new Path2D(pathData), rule)
  pen.resetTransform()
}

function outlineOfLayer(ctx: BuildContext, layerId: string): MaskOutline | null {
  const source = ctx.tree.byId.get(layerId)
  const hasOutline =
    (source?.type === 'shape' && source.shape) || (source?.type === 'vector' && source.vector?.pathData)
  if (!source || !hasOutline) {
    console.warn(`[RenderEngine] Shape mask references invalid layer: ${layerId}`)
    return null
  }
  const rule = source.vector?.fillRule ?? 'nonzero'
  return { pathData: layerOutline(ctx, source), matrix: getCanvasMatrix(source, ctx.tree), rule }
}

export function outlineOfMask(ctx: BuildContext, { shapeSource, shapeDefinition }: LayerMask): MaskOutline | null {
  if (shapeSource?.layerId) return outlineOfLayer(ctx, shapeSource.layerId)
  if (!shapeDefinition) return null
  const { x, y, width, height, ...shape } = shapeDefinition
  return { pathData: shapeOutline(shape, width, height), matrix: [1, 0, 0, 1, x, y], rule: 'nonzero' }
}

async function loadMaskTexture(
  ctx: BuildContext,
  source: TextureMaskSource,
): Promise<HTMLImageElement | 'late' | null> {
  try {
    const address = await resolveFillMediaUrl(ctx, source)
    if (!address) return null
    const loading = loadImageElement(address)
    const picture = await inTime(ctx, loading)
    // One that fails after all has no effect: what it hides until then must come back.
    if (!picture) loading.catch(() => buildAgain(ctx))
    return picture ?? 'late'
  } catch (error) {
    console.warn(`[RenderEngine] Failed to load mask texture ${source.src.slice(0, 80)}:`, error)
    return null
  }
}

/**
 * Paints one mask's picture: white shows, black hides. False when the mask has nothing to show and so no effect; "late"
 * when its picture may still come.
 */
export async function paintMaskPicture(
  ctx: BuildContext,
  pen: MaskPen,
  mask: LayerMask,
  area: MaskArea,
): Promise<boolean | 'late'> {
  const { brushSource, gradientSource, textureSource } = mask
  if (mask.type === 'brush' && brushSource) {
    fillWith(pen, brushSource.base === 'hide' ? '#000000' : '#ffffff')
    paintStrokes(pen, brushSource, area)
    return true
  }
  if (mask.type === 'gradient' && gradientSource) {
    paintGradient(pen, gradientSource, area)
    return true
  }
  if (mask.type === 'shape') {
    const outline = outlineOfMask(ctx, mask)
    if (outline) drawShapeMask(pen, area, outline)
    return !!outline
  }
  const picture = textureSource && (await loadMaskTexture(ctx, textureSource))
  if (!picture) return false
  if (picture === 'late') return 'late'
  stampTextureMask(pen, picture, textureSource, area)
  if (brushSource) paintStrokes(pen, brushSource, area)
  return true
}
