import type { Fill } from '../fills/fill.ts'
import { boundsOfPoints, type Rect } from '../geometry/transform.ts'
import { parseSvgPathData } from '../geometry/pathData.ts'
import type { Layer, VectorRecord } from '../layers/layer.ts'
import { createLayerTree } from '../layers/layerTree.ts'
import type { Size } from '../layers/mask.ts'
import { holdersOf } from '../services/proPresenter/design/convertDesign.ts'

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

function vectorHasOpaqueFill({ vector }: Layer): boolean {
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

const isTinted = (color: unknown) =>
  typeof color === 'string' &&
  /^#[\da-f]{3}[\da-e]$|^#[\da-f]{6}(?!ff)[\da-f]{2}$|^\w+\(.*([,/]\s*0?\.\d+|\/\s*\d\d?%)\s*\)$/i.test(color.trim())
/** What lies behind the slide is seen through such a fill. */
function isSeenThrough({ color, gradient, image }: Fill): boolean {
  const stops = gradient?.colorStops ?? []
  return (
    isTinted(color) ||
    stops.some((stop) => (stop.opacity ?? 1) < 1 || isTinted(stop.color)) ||
    Boolean(image && mayBeClear(image))
  )
}

/** A rectangle that came as a drawing. */
function isBox({ pathData, originalBounds }: VectorRecord): boolean {
  const corners = new Set<string>()
  let [x, y] = [0, 0]
  for (const { type, values } of parseSvgPathData(pathData)) {
    if (!'MLHVZz'.includes(type)) return false
    if (type === 'H' || type === 'M' || type === 'L') x = values[0]!
    if (type === 'V') y = values[0]!
    else if (type === 'M' || type === 'L') y = values[1]!
    corners.add(`${x} ${y}`)
  }
  const { width, height } = originalBounds ?? { width: 0, height: 0 }
  return corners.size === 4 && ['0 0', `${width} 0`, `0 ${height}`, `${width} ${height}`].every((at) => corners.has(at))
}

const isWhole = ({ visible, opacity, masks, blendMode = 'normal', isMaskSourceFor }: Layer) =>
  visible && opacity >= 1 && !masks?.length && !isMaskSourceFor?.length && /^(normal|pass-through)$/.test(blendMode)

/** Turned a little or bent, a layer leaves corners free in the box around it. */
const fillsItsBox = ({ rotation, skewX, skewY, distort, edgeFeather }: Layer) =>
  (rotation || 0) % 90 === 0 && !skewX && !skewY && !distort && !edgeFeather

function isOpaqueCover(layer: Layer, canvas: Size): boolean {
  const { shape, vector } = layer
  const isRect = vector ? isBox(vector) : shape?.type === 'rect' && !shape.cornerRadius
  if (!isWhole(layer) || !isRect || !fillsItsBox(layer) || !coversCanvas(layer, canvas)) return false
  const paint = vector ?? shape!
  const fills = paint.fills?.filter((fill) => !isSeenThrough(fill))
  if (paint.fills?.length ? !fills?.length : isTinted(paint.fill)) return false
  if (vector) return vectorHasOpaqueFill({ ...layer, vector: { ...vector, fills } })
  const hasClearPicture = !fills?.length && shape!.imageFill && mayBeClear(shape!.imageFill)
  return !hasClearPicture && shapeHasOpaqueFill({ ...layer, shape: { ...shape!, fills } })
}

/** Whether no part of the slide's picture is transparent. */
export function isOpaqueSlide(slide: {
  layers: readonly Layer[]
  canvasSize: Size
  backgroundColor?: string
  backgroundEnabled?: boolean
  backgroundUrl?: string
}): boolean {
  if (slide.backgroundEnabled !== false && isPaint(slide.backgroundColor)) return true
  const tree = createLayerTree(slide.layers)
  // A frame cuts off what it holds, and moves it.
  const isSeenWhole = (layer: Layer) =>
    holdersOf(layer, tree).every((holder) => holder.type === 'group' && isWhole(holder))
  return slide.layers.some((layer) => isOpaqueCover(layer, slide.canvasSize) && isSeenWhole(layer))
}
