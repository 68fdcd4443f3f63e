import type { GradientFill, Stroke, StrokeDash } from '../../fills/fill.ts'
import type { Layer, LegacyStrokeFields } from '../../layers/layer.ts'
import type { ShadowEntry } from '../../model/layerShadows.ts'

export type ResolveColor = (reference: unknown, literal: string) => string
const DEFAULT_STROKE_COLOR = '#000000'

export const isStrokeShown = (stroke: Stroke): boolean =>
  stroke.enabled !== false && stroke.width > 0 && stroke.paint?.visible !== false

/** Where each stroke begins beside the edge: all at it, or each where the one before ends. */
export function strokeStartOffsets(strokes: readonly Stroke[], stacking: string | undefined): number[] {
  let reached = 0
  return strokes.map((stroke) => {
    const start = (stroke.offset ?? 0) + (stacking === 'outward' ? reached : 0)
    if (stacking === 'outward' && isStrokeShown(stroke)) reached = start + stroke.width
    return start
  })
}

/** Older strokes keep their pattern as a list. */
export function strokeDash({ dash }: Pick<Stroke, 'dash'>): StrokeDash | null {
  if (!dash) return null
  const [length, gap] = Array.isArray(dash) ? dash : [dash.length, dash.gap]
  return length ? { length, gap: gap ?? length } : null
}

/** To the right for 0°, downwards for 90°. */
export function strokeShift({ angle = 0, distance = 0 }: Pick<Stroke, 'angle' | 'distance'>): {
  dx: number
  dy: number
} {
  const radians = (angle * Math.PI) / 180
  const place = (share: number) => (distance ? Math.round(share * distance * 1000) / 1000 + 0 : 0)
  return { dx: place(Math.cos(radians)), dy: place(Math.sin(radians)) }
}

export interface ResolvedStrokePaint {
  color: string
  gradient: GradientFill | null
  opacity: number
  hidden: boolean
}
export function resolveStrokePaint(stroke: Stroke, resolveColor: ResolveColor): ResolvedStrokePaint {
  const { paint } = stroke
  if (!paint) {
    const { color } = stroke as { color?: unknown }
    const resolved = typeof color === 'string' ? color : resolveColor(color, DEFAULT_STROKE_COLOR)
    return { color: resolved, gradient: null, opacity: 1, hidden: false }
  }
  const { opacity, visible, gradient } = paint
  const hidden = visible === false
  const isGradient = paint.type === 'gradient' && !!gradient && gradient.enabled !== false
  const stop = isGradient ? gradient.colorStops?.[0] : undefined
  const color = resolveColor(stop ? stop.colorRef : paint.colorRef, stop?.color ?? paint.color ?? DEFAULT_STROKE_COLOR)
  return {
    color,
    gradient: isGradient && gradient.colorStops?.length >= 2 ? gradient : null,
    opacity: opacity ?? 1,
    hidden,
  }
}

/** What one stroke needs to be drawn along a path; null when it isn't drawn. */
export function resolveStrokeDrawSpec(stroke: Stroke, resolveColor: ResolveColor, gap = stroke.offset ?? 0) {
  if (!isStrokeShown(stroke)) return null
  const { color, opacity } = resolveStrokePaint(stroke, resolveColor)
  return {
    color,
    width: stroke.width,
    gap,
    dash: strokeDash(stroke),
    cap: stroke.cap ?? 'round',
    join: stroke.join ?? 'round',
    opacity: (stroke.opacity ?? 1) * opacity,
    ...strokeShift(stroke),
    placement: stroke.placement === 'behind' ? ('behind' as const) : ('front' as const),
  }
}
export type StrokeDrawSpec = NonNullable<ReturnType<typeof resolveStrokeDrawSpec>>

const legacyStroke = (color: string, width: number, fields: Partial<Stroke>): Stroke => ({
  id: 'legacy-stroke',
  enabled: true,
  paint: { id: 'legacy-stroke-paint', type: 'color', visible: true, opacity: 1, blendMode: 'normal', color },
  opacity: 1,
  width,
  offset: 0,
  dash: null,
  placement: 'front',
  ...fields,
})

type OldVectorStroke = LegacyStrokeFields & Record<string, unknown>
const joins = new Set(['miter', 'round', 'bevel'])

/** A vector's strokes; of older files, the one kept in its own fields. */
export function getVectorStrokes({ vector }: Pick<Layer, 'vector'>): Stroke[] {
  if (vector?.strokes?.length) return vector.strokes
  const {
    strokeEnabled,
    stroke,
    strokeWidth = 0,
    strokeOpacity = 1,
    strokeDashArray,
    ...old
  } = (vector ?? {}) as OldVectorStroke
  if (!strokeEnabled || !stroke || !(strokeWidth > 0)) return []
  const [length, gap] = Array.isArray(strokeDashArray) ? strokeDashArray : []
  const join = (old['lineJoin'] ?? old['strokeLineJoin']) as Stroke['join']
  return [
    legacyStroke(stroke, strokeWidth, {
      opacity: strokeOpacity,
      dash: length !== undefined && gap !== undefined ? { length, gap } : null,
      cap: (old['lineCap'] ?? old['strokeLineCap']) === 'butt' ? 'butt' : 'round',
      join: join && joins.has(join) ? join : 'miter',
    }),
  ]
}

/** A shape's strokes; of older files, the one kept in its own fields. */
export function getShapeStrokes({ shape }: Pick<Layer, 'shape'>): Stroke[] {
  if (shape?.strokes?.length) return shape.strokes
  const { strokeEnabled, stroke, strokeWidth = 0, strokeOpacity = 1 } = shape ?? {}
  if (!strokeEnabled || !stroke || stroke === 'transparent' || !(strokeWidth > 0)) return []
  return [legacyStroke(stroke, strokeWidth, { opacity: strokeOpacity, join: 'miter' })]
}

export type ShadowPaintEffect =
  | { kind: 'stripes'; params: { width: number; gap: number; angleOffset: number } }
  | { kind: 'halftone'; params: { cell: number; coverage: number; angleOffset: number; sizeBySource: boolean } }

const stripes = { width: 6, gap: 6, angleOffset: 0 }
const halftone = { cell: 8, coverage: 0.5, angleOffset: 0, sizeBySource: false }

/** The pattern that a shadow is painted in; null for a plain one. */
export function resolveShadowPaintEffect(shadow: ShadowEntry): ShadowPaintEffect | null {
  const { effect } = (shadow['paint'] ?? {}) as { effect?: { kind?: string; type?: string; params?: object } }
  const kind = effect?.kind ?? effect?.type
  const pick = <T extends object>(defaults: T): T => {
    const given = { ...effect, ...effect?.params } as Record<string, unknown>
    const entries = Object.entries(defaults).map(([name, value]) => [
      name,
      typeof given[name] === typeof value ? given[name] : value,
    ])
    return Object.fromEntries(entries) as T
  }
  if (kind === 'stripes') return { kind, params: pick(stripes) }
  return kind === 'halftone' ? { kind, params: pick(halftone) } : null
}
