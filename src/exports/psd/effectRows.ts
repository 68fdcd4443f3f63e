import { fillOpacity, type Fill } from '../../fills/fill.ts'
import { getLayerFills, withLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { nativeTextStackStroke } from '../../services/proPresenter/design/analyzeLayer.ts'

type EffectFields = Record<string, unknown>

const named = (effect: string, record: EffectFields): EffectFields =>
  Object.fromEntries(
    Object.entries(record).map(([name, value]) => [effect + name[0]!.toUpperCase() + name.slice(1), value]),
  )

/** Undefined for a row that is no glow or bevel, or shows none. */
function fieldsOfRow(fill: Fill): EffectFields | undefined {
  const record = fill.type === 'bevel-emboss' ? fill.bevelEmboss : fill.type.endsWith('glow') ? fill.glow : undefined
  if (!fill.visible || !record || !(Number(record['size']) > 0)) return undefined
  if (record === fill.bevelEmboss) return named('bevel', { ...record, enabled: true })
  const { position, intensity = 50, ...glow } = record
  const opacity = (Number(intensity) / 100) * fillOpacity(fill)
  return named(position === 'inner' ? 'innerGlow' : 'outerGlow', { ...glow, opacity, enabled: true })
}

/** Undefined for a text whose outline has no counterpart among the styles. */
function fieldsOfOutline(layer: Layer): EffectFields | undefined {
  // A style lies around the letters as a stroke behind them does.
  const strokes = layer.text?.strokes?.map((stroke) => ({ ...stroke, placement: 'front' as const }))
  const around = strokes ? { ...layer, text: { ...layer.text!, strokes } } : layer
  const { paint, width, opacity = 1, dash, offset } = nativeTextStackStroke(around) ?? {}
  if (paint?.type !== 'color' || !paint.visible || dash || offset) return undefined
  const { color, colorRef } = paint
  return {
    stroke: color,
    ...named('stroke', { enabled: true, colorRef, width, opacity: opacity * fillOpacity(paint), position: 'outside' }),
  }
}

/** A later row wins. */
export const effectRowsToEffectFields = (fills: readonly Fill[]): EffectFields =>
  Object.assign({}, ...fills.map(fieldsOfRow)) as EffectFields

/** The layer with its glow and bevel rows, and the outline of its letters, as fields of `effects`. The layer's own fields win. */
export function withRowsAsEffects(layer: Layer): Layer {
  const fills = getLayerFills(layer)
  const outline = fieldsOfOutline(layer)
  const ofRows: EffectFields = { ...outline, ...effectRowsToEffectFields(fills) }
  // A switch that is off would take away the row's effect with its own.
  const own = Object.entries(layer.effects ?? {}).filter(([name, value]) => value !== false || !(name in ofRows))
  const staying = fills.filter((fill) => !fieldsOfRow(fill))
  const styled = { ...layer, ...withLayerFills(layer, staying), effects: { ...ofRows, ...Object.fromEntries(own) } }
  return outline ? { ...styled, text: { ...styled.text!, strokes: [] } } : styled
}
