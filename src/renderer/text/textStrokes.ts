import type { Fill, Stroke } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import type { GlyphStroke } from './glyphRaster.ts'
import type { ResolveColor } from './textColors.ts'

interface LegacyStroke {
  strokeEnabled?: boolean
  stroke?: string
  strokeColorRef?: Fill['colorRef']
  strokeWidth?: number
  strokeOpacity?: number
  strokeAngle?: number
  strokeDistance?: number
}

/** A text's strokes; of older files, the one kept beside its shadows. */
export function getTextStrokes({ text, effects }: Pick<Layer, 'text' | 'effects'>): Stroke[] {
  if (text?.strokes?.length) return text.strokes
  const legacy = (effects ?? {}) as LegacyStroke
  const { stroke: color, strokeColorRef: colorRef, strokeWidth: width = 0 } = legacy
  if (!legacy.strokeEnabled || width <= 0 || (!color && !colorRef)) return []
  const paint = {
    id: 'legacy-stroke-paint',
    type: 'color',
    visible: true,
    opacity: 1,
    blendMode: 'normal',
    color,
    colorRef,
  }
  const place = {
    offset: 0,
    dash: null,
    angle: legacy.strokeAngle,
    distance: legacy.strokeDistance,
    placement: 'front',
  }
  return [{ id: 'legacy-stroke', enabled: true, paint, opacity: legacy.strokeOpacity ?? 1, width, ...place }]
}

const isShown = (stroke: Stroke): boolean => stroke.enabled && stroke.width > 0 && stroke.paint.visible !== false

/** Where each stroke begins beside the edge: all at it, or each where the one before ends. */
export function strokeStartOffsets(strokes: readonly Stroke[], stacking: string | undefined): number[] {
  let reached = 0
  return strokes.map((stroke) => {
    const start = (stroke.offset ?? 0) + (stacking === 'outward' ? reached : 0)
    if (stacking === 'outward' && isShown(stroke)) reached = start + stroke.width
    return start
  })
}

export interface ResolvedTextStroke extends GlyphStroke {
  color: string
  placement: 'behind' | 'front'
  dx: number
  dy: number
}
const toDash = (dash: Stroke['dash'] | { length: number; gap: number }): GlyphStroke['dash'] => {
  if (!dash) return null
  const [length, gap] = Array.isArray(dash) ? dash : [dash.length, (dash as { gap: number }).gap]
  return length ? { length, gap: gap ?? length } : null
}

export function resolveGlyphStrokes(layer: Layer, resolveColor: ResolveColor): ResolvedTextStroke[] {
  const strokes = getTextStrokes(layer)
  const starts = strokeStartOffsets(strokes, layer.text?.strokeStacking)
  return strokes.flatMap((stroke, index): ResolvedTextStroke[] => {
    if (!isShown(stroke) || (stroke.scope ?? 'glyph') !== 'glyph') return []
    const { paint, angle, distance = 0 } = stroke as Stroke & { angle?: number; distance?: number }
    const radians = ((angle ?? 0) * Math.PI) / 180
    const stop = paint.gradient?.colorStops[0]
    return [
      {
        color: resolveColor(paint.colorRef ?? stop?.colorRef, paint.color ?? stop?.color ?? '#000000'),
        width: stroke.width,
        position: 'outside',
        gap: starts[index],
        opacity: stroke.opacity * (paint.opacity ?? 1),
        join: stroke.join,
        cap: stroke.cap,
        dash: toDash(stroke.dash),
        placement: stroke.placement === 'behind' ? 'behind' : 'front',
        dx: Math.cos(radians) * distance,
        dy: Math.sin(radians) * distance,
      },
    ]
  })
}
