import type { Fill, GradientFill } from '../../fills/fill.ts'
import { gradientGeometry } from '../../fills/gradientGeometry.ts'
import type { Size } from '../../layers/mask.ts'
import type { ResolveColor } from '../../renderer/geometry/strokeSpec.ts'
import { randomBase36 } from '../../model/ids.ts'
import { blendStyle, element, paintAttributes } from './markup.ts'

/** What a layer's paint is written with. */
export interface SvgPaint {
  /** Gradients and masks of the whole document, in its order. */
  definitions: string[]
  resolveColor: ResolveColor
  /** The layer's box, over which gradients lie. */
  box: Size
  /** Of the path's units to the layer's. */
  scale?: [x: number, y: number]
}

export const resolveVisibleFills = (fills: readonly Fill[]): Fill[] => fills.filter(({ visible }) => visible !== false)

const hasSvgForm = ({ type }: GradientFill): boolean => type === 'linear' || type === 'radial' || !type
const isSvgPaint = ({ type, gradient }: Fill): boolean =>
  type === 'color' || (type === 'gradient' && !!gradient && hasSvgForm(gradient))
export const canWriteFills = (fills: readonly Fill[]): boolean => resolveVisibleFills(fills).every(isSvgPaint)

/** The colour of what is painted in one colour only. */
export function solidFillColor(fills: readonly Fill[], resolveColor: ResolveColor): string | null {
  const [only, ...others] = resolveVisibleFills(fills)
  if (!only || others.length || only.type !== 'color' || only.opacity < 1 || blendStyle(only.blendMode)) return null
  const color = resolveColor(only.colorRef, only.color ?? '#cccccc')
  return /^#[\da-f]{6}$/i.test(color) ? color : null
}

interface StoredStop {
  offset?: number
  position?: number
  /** In percent. */
  location?: number
}
const placeOf = ({ offset, position, location }: StoredStop): number =>
  offset ?? position ?? (location === undefined ? 0 : location / 100)

/** As the canvas shows it: over the layer's box, not over the path's own bounds. */
export function buildSvgGradientDef(
  gradient: GradientFill,
  id: string,
  { resolveColor, box, scale = [1, 1] }: SvgPaint,
): { definition: string; paint: string } | null {
  if (!hasSvgForm(gradient)) return null
  const stops = gradient.colorStops
    .toSorted((a, b) => placeOf(a) - placeOf(b))
    .map((stop) => {
      const color = paintAttributes('stop', resolveColor(stop.colorRef, stop.color), stop.opacity ?? 1)
      return element('stop', { offset: `${placeOf(stop) * 100}%`, ...color })
    })
  const geometry = gradientGeometry(gradient, box.width, box.height)
  const [x, y] = scale
  const common = {
    id,
    gradientUnits: 'userSpaceOnUse',
    gradientTransform: x === 1 && y === 1 ? null : `scale(${1 / x},${1 / y})`,
  }
  const definition =
    geometry.kind === 'radial'
      ? element(
          'radialGradient',
          { ...common, cx: geometry.center.x, cy: geometry.center.y, r: geometry.radius },
          ...stops,
        )
      : element(
          'linearGradient',
          { ...common, x1: geometry.start.x, y1: geometry.start.y, x2: geometry.end.x, y2: geometry.end.y },
          ...stops,
        )
  return { definition, paint: `url(#${id})` }
}

/** Adds the gradient to the document's definitions. Without a form in SVG it is grey. */
export function gradientPaint(gradient: GradientFill, paint: SvgPaint): string {
  const made = buildSvgGradientDef(gradient, `grad${randomBase36(9)}`, paint)
  if (made) paint.definitions.push(made.definition)
  return made?.paint ?? '#cccccc'
}

/** One path for each fill, the lowest first. */
export function buildFillPathsSvg(fills: readonly Fill[], pathData: string, fillRule: string, paint: SvgPaint): string {
  return resolveVisibleFills(fills)
    .map((fill) => {
      const { type, gradient, colorRef, color = '#cccccc', opacity, blendMode } = fill
      const painted =
        type === 'gradient' && gradient ? gradientPaint(gradient, paint) : paint.resolveColor(colorRef, color)
      const attributes = { d: pathData, ...paintAttributes('fill', painted, opacity), 'fill-rule': fillRule }
      return element('path', { ...attributes, style: blendStyle(blendMode) })
    })
    .join('')
}
