import type { GradientFill, Stroke, StrokeDash } from '../../fills/fill.ts'
import { offsetPathData, type Join } from '../../geometry/offsetPath.ts'
import { readPath } from '../../geometry/pathData.ts'
import { formatCoordinate, trimPathData } from '../../geometry/pathTools.ts'
import type { ShapeParameters } from '../../geometry/shapeKinds.ts'
import { activeTrim, wholeOutline } from '../../geometry/shapePaths.ts'
import { flattenGlyphPath } from '../../text/glyphPath.ts'
import { roundedRectPolygon, sideBorderPath } from '../text/boxBorder.ts'
import { cornerRadiusOf } from '../text/boxPerimeter.ts'
import { isTapered } from './dashes.ts'
import {
  isStrokeShown,
  resolveStrokePaint,
  strokeDash,
  strokeShift,
  strokeStartOffsets,
  type ResolveColor,
} from './strokeSpec.ts'

export type LineGeometry =
  | { kind: 'roundRect'; x: number; y: number; w: number; h: number; radius: number }
  | { kind: 'ellipse'; cx: number; cy: number; rx: number; ry: number }
  | { kind: 'path'; d: string }
/** An area to fill, without its hole. */
export interface RegionGeometry {
  kind: 'region'
  d: string
  hole?: string
}
/** One stroke, ready to be drawn on a canvas, by the graphics card or into a file. */
export interface StrokePass {
  geom: LineGeometry | RegionGeometry
  width: number
  color: string
  gradient: GradientFill | null
  alpha: number
  widthProfile: string
  dash: StrokeDash | null
  dashOffset: number
  flow: { speed: number } | null
  cap: NonNullable<Stroke['cap']>
  join: Join
  placement: 'front' | 'behind'
  dx: number
  dy: number
}
export interface StrokedShape extends ShapeParameters {
  type?: string
  width: number
  height: number
}

const boxKinds = new Set(['rect', 'rounded-rect', 'square'])

function boxGeometry({ width, height, cornerRadius }: StrokedShape, out: number, join: Join): LineGeometry | null {
  const [w, h] = [width + 2 * out, height + 2 * out]
  if (w <= 0 || h <= 0) return null
  const radius = cornerRadiusOf({ x: 0, y: 0, width, height, cornerRadius })
  const grown = radius || join === 'round' ? Math.min(Math.max(0, radius + out), Math.min(w, h) / 2) : 0
  return { kind: 'roundRect', x: -out, y: -out, w, h, radius: grown }
}

/** The shape's outline, moved out to the middle of its stroke, and of that the portion that a trim leaves. */
function lineGeometry(shape: StrokedShape, out: number, join: Join, trimOffset: number): LineGeometry | null {
  const { type = 'rect', width, height } = shape
  const trim = activeTrim(shape)
  if (!trim && boxKinds.has(type)) return boxGeometry(shape, out, join)
  const [rx, ry] = [width / 2, height / 2]
  if (!trim && (type === 'circle' || type === 'ellipse'))
    return rx + out > 0 && ry + out > 0 ? { kind: 'ellipse', cx: rx, cy: ry, rx: rx + out, ry: ry + out } : null
  const whole = offsetPathData(wholeOutline(type, width, height, shape), out, join)
  if (!whole) return null
  if (!trim) return { kind: 'path', d: whole }
  if (trim.end <= trim.start) return null
  const offset = trim.offset + trimOffset
  return { kind: 'path', d: trimPathData(whole, trim.start, trim.end, rx, ry, { offset, open: true }) }
}

/** A border that some edges of a box lack; undefined when all have it. */
function partialBorder(shape: StrokedShape, { sides, width, join = 'round' }: Stroke, start: number) {
  if (!sides || !boxKinds.has(shape.type ?? 'rect') || Object.values(sides).every((on) => on !== false)) return
  const on = (['top', 'right', 'bottom', 'left'] as const).map((side) => [side, sides[side] === false ? null : width])
  const box = { x: 0, y: 0, width: shape.width, height: shape.height, cornerRadius: shape.cornerRadius }
  return sideBorderPath(box, start, Object.fromEntries(on), join)
}

const simpleKinds = new Set([...boxKinds, 'circle', 'ellipse', 'line'])

/**
 * A plain stroke round an outline with corners of its own. As a line it would leave gaps in corners that point inwards,
 * and show its joins where it is see-through.
 */
function outlineBand(shape: StrokedShape, stroke: Stroke, start: number) {
  const { type = 'rect', width, height } = shape
  if (simpleKinds.has(type) || stroke.dash || isTapered(stroke.widthProfile ?? 'uniform')) return
  const outline = wholeOutline(type, width, height, shape)
  if (!/z\s*$/i.test(outline)) return
  const edge = (distance: number) => offsetPathData(outline, distance, stroke.join)
  return { d: edge(start + stroke.width), hole: edge(start) }
}

function regionGeometry(shape: StrokedShape, stroke: Stroke, start: number): RegionGeometry | undefined {
  if (activeTrim(shape)) return
  const region = partialBorder(shape, stroke, start) ?? outlineBand(shape, stroke, start)
  return region && { kind: 'region', d: region.d, ...(region.hole && { hole: region.hole }) }
}

const finite = (value: unknown): number => (typeof value === 'number' && Number.isFinite(value) ? value : 0)

function buildPass(shape: StrokedShape, stroke: Stroke, start: number, resolveColor: ResolveColor): StrokePass | null {
  const paint = resolveStrokePaint(stroke, resolveColor)
  const { width, join = 'round', trimOffset = 0 } = stroke
  const common = {
    width,
    color: paint.color,
    gradient: paint.gradient,
    alpha: (stroke.opacity ?? 1) * paint.opacity,
    join,
    placement: stroke.placement === 'behind' ? ('behind' as const) : ('front' as const),
    ...strokeShift(stroke),
  }
  const region = regionGeometry(shape, stroke, start)
  if (region) {
    const plain = { widthProfile: 'uniform', dash: null, dashOffset: 0, flow: null, cap: 'butt' as const }
    return region.d ? { ...common, ...plain, geom: region } : null
  }
  const geom = lineGeometry(shape, start + width / 2, join, trimOffset)
  if (!geom) return null
  const dash = strokeDash(stroke)
  const speed = finite(stroke.flow?.speed)
  return {
    ...common,
    geom,
    widthProfile: stroke.widthProfile ?? 'uniform',
    dash,
    dashOffset: finite(stroke.dashOffset),
    flow: dash && speed ? { speed } : null,
    cap: stroke.cap ?? 'round',
  }
}

export function buildStrokePasses(
  shape: StrokedShape,
  strokes: readonly Stroke[],
  resolveColor: ResolveColor,
  stacking = 'concentric',
): StrokePass[] {
  const starts = strokeStartOffsets(strokes, stacking)
  return strokes.flatMap((stroke, index) =>
    isStrokeShown(stroke) ? (buildPass(shape, stroke, starts[index]!, resolveColor) ?? []) : [],
  )
}

export interface FlatLine {
  points: number[]
  closed: boolean
}
const ELLIPSE_POINTS = 96

/** The lines of a geometry as x0, y0, x1, y1, …, one for each of its figures. */
export function flattenGeometry(geom: LineGeometry): FlatLine[] {
  if (geom.kind === 'roundRect')
    return [{ points: roundedRectPolygon(geom.x, geom.y, geom.w, geom.h, geom.radius), closed: true }]
  if (geom.kind === 'ellipse') {
    const points = Array.from({ length: ELLIPSE_POINTS }, (_, index) => {
      const angle = (index / ELLIPSE_POINTS) * 2 * Math.PI - Math.PI / 2
      return [geom.cx + geom.rx * Math.cos(angle), geom.cy + geom.ry * Math.sin(angle)]
    })
    return [{ points: points.flat(), closed: true }]
  }
  return flattenGlyphPath(readPath(geom.d), 0.1)
    .filter(({ points }) => points.length > 1)
    .map(({ points, closed }) => ({ points: points.flatMap(({ x, y }) => [x, y]), closed }))
}

/** All figures of a path as one list of points. */
export const flattenSvgPath = (path: string): number[] =>
  flattenGeometry({ kind: 'path', d: path }).flatMap(({ points }) => points)

/** For drawers that know nothing but paths. */
export function geometryPathData(geom: LineGeometry): string {
  if (geom.kind === 'path') return geom.d
  const n = formatCoordinate
  if (geom.kind === 'ellipse') {
    const { cx, cy, rx, ry } = geom
    const half = (x: number) => `A${n(rx)} ${n(ry)} 0 0 1 ${n(x)} ${n(cy)}`
    return `M${n(cx - rx)} ${n(cy)}${half(cx + rx)}${half(cx - rx)}Z`
  }
  const { x, y, w, h, radius: r } = geom
  if (!r) return `M${n(x)} ${n(y)}H${n(x + w)}V${n(y + h)}H${n(x)}Z`
  const corner = (toX: number, toY: number) => `A${n(r)} ${n(r)} 0 0 1 ${n(toX)} ${n(toY)}`
  return [
    `M${n(x + r)} ${n(y)}H${n(x + w - r)}${corner(x + w, y + r)}V${n(y + h - r)}${corner(x + w - r, y + h)}`,
    `H${n(x + r)}${corner(x, y + h - r)}V${n(y + r)}${corner(x + r, y)}Z`,
  ].join('')
}
