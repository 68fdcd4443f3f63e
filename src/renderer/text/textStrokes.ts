import type { Fill, Stroke } from '../../fills/fill.ts'
import type { Layer } from '../../layers/layer.ts'
import { isStrokeShown, strokeDash, strokeShift, strokeStartOffsets } from '../geometry/strokeSpec.ts'
import type { GlyphStroke } from './glyphRaster.ts'
import type { ResolveColor } from './textColors.ts'

interface LegacyStroke {
  strokeEnabled?: boolean
  stroke?: string
  strokeColorRef?: Fill['colorRef']
  strokeWidth?: number
  strokeOpacity?: number
  strokePosition?: string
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

export interface ResolvedTextStroke extends GlyphStroke {
  color: string
  placement: 'behind' | 'front'
  dx: number
  dy: number
}
export function resolveGlyphStrokes(layer: Layer, resolveColor: ResolveColor): ResolvedTextStroke[] {
  const strokes = getTextStrokes(layer)
  const starts = strokeStartOffsets(strokes, layer.text?.strokeStacking)
  return strokes.flatMap((stroke, index): ResolvedTextStroke[] => {
    if (!isStrokeShown(stroke) || (stroke.scope ?? 'glyph') !== 'glyph') return []
    const { paint } = stroke
    const stop = paint.gradient?.colorStops[0]
    return [
      {
        color: resolveColor(paint.colorRef ?? stop?.colorRef, paint.color ?? stop?.color ?? '#000000'),
        width: stroke.width,
        position: (stroke.id === 'legacy-stroke' && (layer.effects as LegacyStroke).strokePosition) || 'outside',
        gap: starts[index],
        opacity: stroke.opacity * (paint.opacity ?? 1),
        join: stroke.join,
        cap: stroke.cap,
        dash: strokeDash(stroke),
        placement: stroke.placement === 'behind' ? 'behind' : 'front',
        ...strokeShift(stroke),
      },
    ]
  })
}
