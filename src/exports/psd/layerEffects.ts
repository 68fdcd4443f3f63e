import type { BevelStyle, GradientStyle, LayerEffectShadow, LayerEffectsInfo } from 'ag-psd'
import { resolveColorRef, type ResolverContext } from '../../fills/resolveValue.ts'
import type { Layer } from '../../layers/layer.ts'
import { resolveShadowPaintEffect } from '../../renderer/geometry/strokeSpec.ts'
import { legacyInnerShadow, shadowOffset, type ShadowEntry } from '../../model/layerShadows.ts'
import { enabledShadows, isOnGlyphs } from '../../services/proPresenter/design/analyzeLayer.ts'
import { pixels, psdColor, psdGradient, toPsdBlendMode } from './vocabulary.ts'

const on = { present: true, enabled: true }

/** The fields of one effect, which all begin with its name. Undefined while it is switched off. */
function fieldsOf({ effects = {} }: Layer, effect: string, values: ResolverContext) {
  const read = <Value>(name: string, otherwise: Value) => (effects[effect + name] as Value | undefined) ?? otherwise
  if (!read('Enabled', false)) return undefined
  return {
    read,
    /** Zero counts as unset. */
    amount: (name: string, otherwise: number) => read(name, 0) || otherwise,
    color: (name: string, otherwise: string) =>
      psdColor(resolveColorRef(read(`${name}Ref`, undefined), read(name, otherwise), values)),
    blendMode: (otherwise?: string) => toPsdBlendMode(read('BlendMode', otherwise)),
  }
}
type Fields = NonNullable<ReturnType<typeof fieldsOf>>

function shadowOf(shadow: ShadowEntry, values: ResolverContext): LayerEffectShadow {
  const { inner, colorRef, color = '#000000', blur, opacity = 0.5, spread } = shadow
  const { x, y } = shadowOffset(shadow)
  return {
    ...on,
    color: psdColor(resolveColorRef(colorRef, color, values)),
    opacity,
    size: pixels(inner ? blur || 10 : (blur ?? 5)),
    // Where the light comes from, against the clock.
    angle: Math.round((Math.atan2(y, -x) * 180) / Math.PI),
    distance: pixels(Math.hypot(x, y)),
    blendMode: inner ? 'multiply' : toPsdBlendMode(shadow.blendMode),
    useGlobalLight: false,
    ...(spread && { choke: pixels(spread) }),
  }
}

const glowOf = ({ read, amount, color, blendMode }: Fields) => ({
  ...on,
  color: color('Color', '#ffffff'),
  size: pixels(amount('Size', 10)),
  choke: pixels(read('Spread', 0)),
  opacity: read('Opacity', 0.75),
  blendMode: blendMode('screen'),
})

const bevelStyles: Record<string, BevelStyle> = {
  outer: 'outer bevel',
  outer_bevel: 'outer bevel',
  emboss: 'emboss',
  pillow: 'pillow emboss',
  pillow_emboss: 'pillow emboss',
}
const strokePositions = ['inside', 'center'] as const
const gradientStyles: readonly GradientStyle[] = ['linear', 'radial', 'angle', 'reflected', 'diamond']

type Mappings = Record<string, (fields: Fields) => LayerEffectsInfo>
const mappings: Mappings = {
  outerGlow: (fields) => ({ outerGlow: glowOf(fields) }),
  innerGlow: (fields) => ({
    innerGlow: { ...glowOf(fields), source: fields.read<string>('Source', 'edge') === 'center' ? 'center' : 'edge' },
  }),
  bevel: ({ read, amount, color }) => ({
    bevel: {
      ...on,
      style: bevelStyles[read('Style', '')] ?? 'inner bevel',
      size: pixels(amount('Size', 5)),
      angle: amount('Angle', 120),
      altitude: amount('Altitude', 30),
      strength: amount('Depth', 100) / 100,
      direction: read<string>('Direction', 'up') === 'down' ? 'down' : 'up',
      soften: pixels(read('Soften', 0)),
      highlightColor: color('HighlightColor', '#ffffff'),
      highlightOpacity: read('HighlightOpacity', 0.75),
      shadowColor: color('ShadowColor', '#000000'),
      shadowOpacity: read('ShadowOpacity', 0.75),
    },
  }),
  colorOverlay: ({ read, color, blendMode }) => ({
    solidFill: [{ ...on, color: color('Color', '#000000'), opacity: read('Opacity', 1), blendMode: blendMode() }],
  }),
  gradientOverlay({ read, amount, blendMode }) {
    const stops = read<{ color: string; location: number }[]>('Colors', []).map((stop) => ({
      ...stop,
      location: stop.location / 100,
    }))
    const type = gradientStyles.find((style) => style === read('Type', '').replace('angular', 'angle')) ?? 'linear'
    const look = {
      type,
      // There angles turn the other way.
      angle: -amount('Angle', 90),
      scale: amount('Scale', 100) / 100,
      reverse: read('Reverse', false),
    }
    const overlay = { ...on, ...look, align: true, opacity: read('Opacity', 1), blendMode: blendMode() }
    return stops.length ? { gradientOverlay: [{ ...overlay, gradient: psdGradient(stops) }] } : {}
  },
  stroke({ read, amount, color, blendMode }) {
    const position = strokePositions.find((one) => one === read<string>('Position', '')) ?? 'outside'
    const look = { size: pixels(amount('Width', 1)), opacity: read('Opacity', 1), blendMode: blendMode() }
    return read('', '')
      ? { stroke: [{ ...on, ...look, position, fillType: 'color', color: color('Color', read('', '')) }] }
      : {}
  },
  satin: ({ read, amount, color, blendMode }) => ({
    satin: {
      ...on,
      color: color('Color', '#000000'),
      opacity: read('Opacity', 0.5),
      size: pixels(amount('Size', 14)),
      distance: pixels(amount('Distance', 11)),
      angle: amount('Angle', 19),
      invert: read('Invert', false),
      blendMode: blendMode('multiply'),
    },
  }),
}

/** Long and patterned shadows, and those of the box behind a text, have no counterpart. */
function isPlain(shadow: ShadowEntry, layer: Layer): boolean {
  const { transform, paint } = shadow as { transform?: { kind?: string }; paint?: { gradient?: unknown } }
  const isStyled = transform?.kind === 'long' || paint?.gradient || resolveShadowPaintEffect(shadow)
  return !isStyled && (layer.type !== 'text' || isOnGlyphs(shadow))
}

/** Undefined when the layer has none, or one that only its pixels can show. */
export function buildPsdLayerEffects(layer: Layer, values: ResolverContext): LayerEffectsInfo | undefined {
  const older = layer.effects?.['shadows'] ? [] : [legacyInnerShadow(layer.effects ?? {})]
  const shadows = [...enabledShadows(layer), ...older.filter(({ enabled }) => enabled)]
  if (!shadows.every((shadow) => isPlain(shadow, layer))) return undefined
  const [dropShadow, innerShadow] = [false, true].map((isInner) =>
    shadows.filter(({ inner = false }) => inner === isInner).map((shadow) => shadowOf(shadow, values)),
  )
  const effects: LayerEffectsInfo = {
    ...(dropShadow!.length && { dropShadow }),
    ...(innerShadow!.length && { innerShadow }),
  }
  for (const [effect, map] of Object.entries(mappings)) {
    const fields = fieldsOf(layer, effect, values)
    if (fields) Object.assign(effects, map(fields))
  }
  return Object.keys(effects).length ? effects : undefined
}
