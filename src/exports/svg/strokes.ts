import type { StrokeDash } from '../../fills/fill.ts'
import { readPath } from '../../geometry/pathData.ts'
import type { Layer } from '../../layers/layer.ts'
import { buildStrokePasses, geometryPathData, type StrokePass } from '../../renderer/geometry/strokePasses.ts'
import { getShapeStrokes, type StrokeDrawSpec } from '../../renderer/geometry/strokeSpec.ts'
import { randomBase36 } from '../../model/ids.ts'
import { glyphPathBox } from '../../text/glyphPath.ts'
import { gradientPaint, type SvgPaint } from './fills.ts'
import { element, paintAttributes } from './markup.ts'

/** A stroke beside an outline: `gap` away from it, and into the shape where that is negative. */
export type StrokeRing = Omit<StrokeDrawSpec, 'placement'>
/** What is painted below a layer's fills, and what above them. */
export interface StrokeMarkup {
  behind: string
  front: string
}

const dashArray = (dash: StrokeDash | null) => dash && `${dash.length},${dash.gap}`
const moveBy = (dx: number, dy: number) => (dx || dy ? `translate(${dx},${dy})` : null)

interface RingPath {
  pathData: string
  fillRule: string
  /** Of what is filled in one colour: the stroke can then simply stick out from under it. */
  fillColor: string | null
}

function ringMask(ring: StrokeRing, { pathData: d, fillRule }: RingPath, outer: number, inner: number, id: string) {
  const line = { 'stroke-linecap': ring.cap, 'stroke-linejoin': ring.join }
  const box = glyphPathBox(readPath(d)) ?? { x: 0, y: 0, width: 0, height: 0 }
  // Pointed corners reach further than their stroke is wide.
  const reach = 4 * outer + Math.abs(ring.dx) + Math.abs(ring.dy)
  const area = {
    x: box.x - reach,
    y: box.y - reach,
    width: box.width + 2 * reach,
    height: box.height + 2 * reach,
  }
  const shown = { fill: '#fff', 'fill-rule': fillRule, stroke: '#fff', 'stroke-width': 2 * outer, ...line }
  const hidden = { fill: '#000', 'fill-rule': fillRule }
  return element(
    'mask',
    { id, maskUnits: 'userSpaceOnUse', ...area },
    element('path', { d, ...shown, 'stroke-dasharray': dashArray(ring.dash) }),
    element('path', { d, ...hidden, ...(inner > 0 && { stroke: '#000', 'stroke-width': 2 * inner, ...line }) }),
    inner < 0 ? element('path', { d, fill: 'none', stroke: '#fff', 'stroke-width': -2 * inner, ...line }) : '',
  )
}

export function buildStrokeRingSvg(ring: StrokeRing, path: RingPath, definitions: string[], maskId: string): string {
  const { pathData: d, fillRule, fillColor } = path
  const { gap, width, color, opacity, dash, dx, dy, cap, join } = ring
  if (!d || !(width > 0)) return ''
  const outer = gap + width > 0 ? gap + width : width
  const inner = gap + width > 0 ? Math.max(gap, -outer) : 0
  const line = { 'stroke-linecap': cap, 'stroke-linejoin': join }
  const transform = moveBy(dx, dy)
  // An open line has no inside that could hide a half of its stroke.
  if (!/z/i.test(d)) {
    const stroke = { ...paintAttributes('stroke', color, opacity), 'stroke-width': width, ...line }
    return element('path', { d, fill: 'none', ...stroke, 'stroke-dasharray': dashArray(dash), transform })
  }
  if (!inner && !dash && fillColor) {
    const stroke = { ...paintAttributes('stroke', color, opacity), 'stroke-width': 2 * outer, ...line }
    return element('path', { d, fill: fillColor, 'fill-rule': fillRule, ...stroke, 'paint-order': 'stroke', transform })
  }
  definitions.push(ringMask(ring, path, outer, inner, maskId))
  const stroke = { ...paintAttributes('stroke', color), 'stroke-width': 2 * outer, ...line }
  const masked = { mask: `url(#${maskId})`, opacity: opacity < 1 ? opacity : null }
  const drawn = element('g', masked, element('path', { d, fill: 'none', ...stroke }))
  return transform ? element('g', { transform }, drawn) : drawn
}

/** A layer's strokes around one path, each in a place of its own below or above the fills. */
export function buildStrokeRingsSvg(
  strokes: readonly (StrokeRing & { placement: string })[],
  path: RingPath,
  { definitions }: SvgPaint,
): StrokeMarkup {
  const draw = (placement: string) =>
    strokes
      .filter((stroke) => stroke.placement === placement)
      .map((stroke) => {
        // Moved away, it would take the fill along.
        const isMoved = stroke.dx !== 0 || stroke.dy !== 0
        const own = isMoved ? { ...path, fillColor: null } : path
        return buildStrokeRingSvg(stroke, own, definitions, `ring${randomBase36(9)}`)
      })
      .join('')
  return { behind: draw('behind'), front: draw('front') }
}

function passMarkup(pass: StrokePass, paint: SvgPaint): string {
  const { geom, color, gradient, alpha, width, cap, join, dash, dashOffset, dx, dy } = pass
  const painted = gradient ? gradientPaint(gradient, paint) : color
  const transform = moveBy(dx, dy)
  if (geom.kind === 'region') {
    const d = geom.hole ? `${geom.d} ${geom.hole}` : geom.d
    return element('path', { d, ...paintAttributes('fill', painted, alpha), 'fill-rule': 'evenodd', transform })
  }
  return element('path', {
    d: geometryPathData(geom),
    fill: 'none',
    ...paintAttributes('stroke', painted, alpha),
    'stroke-width': width,
    'stroke-linecap': cap,
    'stroke-linejoin': join,
    'stroke-dasharray': dashArray(dash),
    'stroke-dashoffset': dash && dashOffset ? -dashOffset : null,
    transform,
  })
}

/** Null when SVG has no such strokes, since their width changes along the line. */
export function buildShapeStrokeStackSvg({ width, height, shape }: Layer, paint: SvgPaint): StrokeMarkup | null {
  const outline = { ...shape!, width, height }
  const passes = buildStrokePasses(outline, getShapeStrokes({ shape }), paint.resolveColor, shape!.strokeStacking)
  if (passes.some(({ widthProfile }) => widthProfile !== 'uniform')) return null
  const draw = (placement: string) =>
    passes
      .filter((pass) => pass.placement === placement)
      .map((pass) => passMarkup(pass, paint))
      .join('')
  return { behind: draw('behind'), front: draw('front') }
}
