import type { Fill, ImageFill } from '../../../fills/fill.ts'
import { placeMedia } from '../../../fills/placeMedia.ts'
import { boundsScale, shapeOutline } from '../../../geometry/shapePaths.ts'
import { getLayerFills } from '../../../layers/fillLists.ts'
import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { buildStrokePasses, geometryPathData } from '../../../renderer/geometry/strokePasses.ts'
import { getShapeStrokes, getVectorStrokes, isStrokeShown, strokeDash } from '../../../renderer/geometry/strokeSpec.ts'

export type Pen = OffscreenCanvasRenderingContext2D
export type LoadImage = (source: ImageFill) => Promise<HTMLImageElement | null>

function gradientOf(pen: Pen, { angle = 0, colorStops }: NonNullable<Fill['gradient']>, { width, height }: Size) {
  const [reach, radians] = [Math.max(width, height) / 2, (angle * Math.PI) / 180]
  const [x, y] = [Math.cos(radians) * reach, Math.sin(radians) * reach]
  const ramp = pen.createLinearGradient(width / 2 - x, height / 2 - y, width / 2 + x, height / 2 + y)
  for (const { offset, color } of colorStops) ramp.addColorStop(Math.min(1, Math.max(0, offset)), color)
  return ramp
}

function paintImage(pen: Pen, picture: HTMLImageElement, box: Size, placement: ImageFill): void {
  const { naturalWidth: width, naturalHeight: height } = picture
  const { x, y, scaleX, scaleY, rotation } = placeMedia({ width, height }, box, placement)
  pen.translate(x, y)
  pen.rotate(rotation)
  pen.scale(scaleX, scaleY)
  pen.drawImage(picture, -width / 2, -height / 2)
}

/** Colours, gradients and pictures. Videos and effects need the engine. */
async function paintFills(pen: Pen, layer: Layer, outline: Path2D, load: LoadImage): Promise<void> {
  const rule = layer.vector?.fillRule === 'evenodd' ? 'evenodd' : 'nonzero'
  for (const { type, color, gradient, image, opacity = 1 } of getLayerFills(layer).filter(({ visible }) => visible)) {
    const picture = type === 'image' && image ? await load(image) : null
    const paint = type === 'color' ? color : type === 'gradient' && gradient && gradientOf(pen, gradient, layer)
    pen.save()
    pen.globalAlpha = opacity
    if (paint) {
      pen.fillStyle = paint
      pen.fill(outline, rule)
    } else if (picture) {
      pen.clip(outline, rule)
      paintImage(pen, picture, layer, image!)
    }
    pen.restore()
  }
}

interface Line {
  color: string
  width: number
  alpha: number
  cap?: CanvasLineCap
  join?: CanvasLineJoin
  dash?: { length: number; gap: number } | null
}
function paintLine(pen: Pen, path: Path2D, { color, width, alpha, cap = 'round', join = 'round', dash }: Line): void {
  Object.assign(pen, { strokeStyle: color, lineWidth: width, globalAlpha: alpha, lineCap: cap, lineJoin: join })
  pen.setLineDash(dash ? [dash.length, dash.gap] : [])
  pen.stroke(path)
}

function paintStrokePasses(pen: Pen, layer: Layer): void {
  const { shape, width, height } = layer
  const passes = buildStrokePasses({ ...shape, width, height }, getShapeStrokes(layer), (_reference, color) => color)
  for (const { geom, dx, dy, ...line } of passes) {
    pen.save()
    pen.translate(dx, dy)
    if (geom.kind === 'region') {
      Object.assign(pen, { fillStyle: line.color, globalAlpha: line.alpha })
      pen.fill(new Path2D(`${geom.d} ${geom.hole ?? ''}`), 'evenodd')
    } else paintLine(pen, new Path2D(geometryPathData(geom)), line)
    pen.restore()
  }
}
async function paintShapeLayer(pen: Pen, layer: Layer, load: LoadImage): Promise<void> {
  const { shape, width, height } = layer
  await paintFills(pen, layer, new Path2D(shapeOutline(shape!, width, height)), load)
  paintStrokePasses(pen, layer)
}

async function paintVectorLayer(pen: Pen, layer: Layer, load: LoadImage): Promise<void> {
  const outline = new Path2D()
  const [a, d] = boundsScale(layer, layer.vector!.originalBounds)
  outline.addPath(new Path2D(layer.vector!.pathData), { a, d })
  await paintFills(pen, layer, outline, load)
  for (const stroke of getVectorStrokes(layer).filter(isStrokeShown)) {
    const { paint, opacity } = stroke
    const alpha = opacity * (paint?.opacity ?? 1)
    if (paint?.color) paintLine(pen, outline, { ...stroke, color: paint.color, alpha, dash: strokeDash(stroke) })
  }
}

interface Drawing {
  points?: number[]
  closed?: boolean
  stroke?: string
  strokeWidth?: number
  lineCap?: CanvasLineCap
  lineJoin?: CanvasLineJoin
}
function paintDrawingLayer(pen: Pen, drawing: Drawing): void {
  const {
    points = [],
    closed,
    stroke: color = '#000000',
    strokeWidth: width = 2,
    lineCap: cap,
    lineJoin: join,
  } = drawing
  if (points.length < 4) return
  const path = new Path2D()
  path.moveTo(points[0]!, points[1]!)
  for (let at = 2; at < points.length - 3; at += 2) {
    const [x = 0, y = 0, nextX = 0, nextY = 0] = points.slice(at, at + 4)
    path.quadraticCurveTo(x, y, (x + nextX) / 2, (y + nextY) / 2)
  }
  path.lineTo(points.at(-2)!, points.at(-1)!)
  if (closed) path.closePath()
  paintLine(pen, path, { color, width, alpha: 1, cap, join })
}

async function paintImageLayer(pen: Pen, layer: Layer, load: LoadImage): Promise<void> {
  const picture = await load(layer.image!)
  if (picture) paintImage(pen, picture, layer, { fit: 'fill', ...layer.image })
}

/** In the layer's own box. Texts, groups and frames paint nothing. */
export async function paintLayer(pen: Pen, layer: Layer, load: LoadImage): Promise<void> {
  const { type, shape, vector, drawing, image } = layer
  if (type === 'shape' && shape) return paintShapeLayer(pen, layer, load)
  if (type === 'vector' && vector?.pathData) return paintVectorLayer(pen, layer, load)
  if (type === 'drawing' && drawing) return paintDrawingLayer(pen, drawing)
  if (type === 'image' && image) return paintImageLayer(pen, layer, load)
}
