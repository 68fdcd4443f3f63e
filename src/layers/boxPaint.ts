import { createFill } from '../fills/createFill.ts'
import type { Fill, Stroke } from '../fills/fill.ts'
import { randomBase36 } from '../model/ids.ts'
import type { Layer, TextRecord } from './layer.ts'

export type SimpleFill = Pick<Fill, 'type' | 'color' | 'colorRef' | 'gradient' | 'image' | 'video'>

const colorOnly = ({ color, colorRef }: Fill): SimpleFill => ({
  type: 'color',
  ...(color !== undefined && { color }),
  ...(colorRef && { colorRef }),
})

/** A text box's background as one plain fill, for formats that know no more. */
export function normalizeBoxFill(fill: Fill | null | undefined): SimpleFill | null {
  if (fill?.type === 'color') return colorOnly(fill)
  if (fill?.type === 'repeat') return colorOnly({ ...fill, color: fill.color ?? '#ffffff' })
  if (fill?.type === 'gradient' && fill.gradient) return { type: 'gradient', gradient: fill.gradient }
  if (fill?.type === 'image' && fill.image) return { type: 'image', image: fill.image }
  if (fill?.type === 'video' && fill.video) return { type: 'video', video: fill.video }
  return null
}

export interface BoxBorderChange {
  enabled?: boolean
  width?: number
  color?: string
}
/** The text's strokes with its box border changed, or with a new one behind the text. */
export function setTextBoxBorder(text: TextRecord, change: BoxBorderChange): Stroke[] {
  const { enabled, width, color } = change
  const strokes = text.strokes ?? []
  const at = strokes.findIndex((stroke) => stroke.scope && stroke.scope !== 'glyph')
  const held = strokes[at]
  if (held)
    return strokes.with(at, {
      ...held,
      ...(enabled !== undefined && { enabled }),
      ...(width !== undefined && { width }),
      ...(color !== undefined && { paint: { ...held.paint, type: 'color', color } }),
    })
  const border: Stroke = {
    id: `boxborder-${Date.now()}-${randomBase36(7)}`,
    enabled: enabled ?? true,
    paint: createFill('color', { color: color ?? '#000000' }),
    opacity: 1,
    width: width ?? 2,
    offset: 0,
    dash: null,
    placement: 'behind',
    scope: (text.backgroundScope ?? 'box') as NonNullable<Stroke['scope']>,
    ...(text.backgroundAdjust && { adjust: text.backgroundAdjust }),
  }
  return [...strokes, border]
}

/** Changes the layer it is given: only for a copy that is about to be written. */
export function stripLegacyStrokes({ effects, shape, vector }: Layer): void {
  if (effects) {
    effects.strokeEnabled = false
    delete effects.stroke
    delete effects.strokeWidth
  }
  if (shape) {
    delete shape.stroke
    delete shape.strokeWidth
  }
  if (vector) {
    vector.strokeEnabled = false
    for (const name of ['stroke', 'strokeWidth', 'strokeOpacity', 'strokeDashArray'] as const) delete vector[name]
  }
}
