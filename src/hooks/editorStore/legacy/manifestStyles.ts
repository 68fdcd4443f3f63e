import { createFill } from '../../../fills/createFill.ts'
import type { ColorStop, Fill, GradientFill, Stroke } from '../../../fills/fill.ts'
import type { Layer } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import { applyShadowsToFx, type ShadowEntry } from '../../../model/layerShadows.ts'
import type { LayerEffects, ManifestGradient } from './manifestLayer.ts'
import { colorValueToHex, type ManifestColor } from './manifestValues.ts'

const share = (percent: number | undefined, missing = 1) => (typeof percent === 'number' ? percent / 100 : missing)

export function manifestGradient(gradient: ManifestGradient): GradientFill {
  const { type, angle = 0, scale = 100, reverse, colors = [] } = gradient
  // A ramp grows and shrinks about its middle, a round one about its start.
  const middle = type === 'radial' ? 0 : 0.5
  const stops = colors.map(({ color, location, opacity = 1 }): ColorStop => {
    const place = reverse ? 1 - location / 100 : location / 100
    return { color: colorValueToHex(color), offset: middle + ((place - middle) * scale) / 100, opacity }
  })
  return {
    enabled: true,
    type: type === 'radial' ? 'radial' : 'linear',
    angle,
    colorStops: reverse ? stops.toReversed() : stops,
  }
}

/** Colours and gradients that a layer style lays over everything that the layer paints. */
export function buildLayerEffectFills(effects: LayerEffects | null | undefined): Fill[] {
  const { color_overlay: flat, gradient_overlay: ramp } = effects ?? {}
  const fills: Fill[] = []
  if (flat?.enabled && flat.color) {
    const look = { opacity: share(flat.opacity), blendMode: flat.blend_mode ?? 'normal' }
    fills.push(createFill('color', { color: colorValueToHex(flat.color), ...look }))
  }
  if (ramp?.enabled && ramp.gradient?.colors?.length) {
    const look = { opacity: (ramp.opacity || 100) / 100, blendMode: ramp.blend_mode ?? 'normal' }
    fills.push(createFill('gradient', { gradient: manifestGradient(ramp.gradient), ...look }))
  }
  return fills
}

export const manifestStroke = (color: ManifestColor, width: number, fields: Partial<Stroke> = {}): Stroke => ({
  id: generateUuid(),
  enabled: true,
  paint: createFill('color', { color: colorValueToHex(color) }),
  opacity: 1,
  width,
  offset: 0,
  dash: null,
  join: 'miter',
  ...fields,
})
/** The outline that a layer style draws. */
export function styleStrokes({ stroke }: LayerEffects): Stroke[] {
  if (!stroke?.enabled || !stroke.size) return []
  const inside = { inside: 1, center: 0.5 }[stroke.position ?? ''] ?? 0
  const place = { offset: inside ? -inside * stroke.size : 0, opacity: share(stroke.opacity) }
  return [manifestStroke(stroke.color, stroke.size, place)]
}

type Styles = NonNullable<Layer['effects']>
const defined = (record: Record<string, unknown>): Styles =>
  Object.fromEntries(Object.entries(record).filter(([, value]) => value !== undefined))
const colorOf = (color: ManifestColor) => (color ? colorValueToHex(color) : undefined)

function glow(prefix: 'outerGlow' | 'innerGlow', style: LayerEffects['inner_glow']): Styles {
  if (!style?.enabled) return {}
  return defined({
    [`${prefix}Enabled`]: true,
    [`${prefix}Color`]: colorOf(style.color),
    [`${prefix}Size`]: style.size,
    [`${prefix}Spread`]: style.spread,
    [`${prefix}Opacity`]: share(style.opacity, 0.75),
    ...(prefix === 'innerGlow' && { innerGlowSource: style.source }),
  })
}
function bevel(style: LayerEffects['bevel_emboss']): Styles {
  if (!style?.enabled) return {}
  return defined({
    bevelEnabled: true,
    bevelStyle: style.style?.replace('_bevel', ''),
    bevelSize: style.size,
    bevelSoften: style.soften,
    bevelDepth: style.depth,
    bevelAngle: style.angle,
    bevelAltitude: style.altitude,
    bevelDirection: style.direction,
    bevelHighlightColor: colorOf(style.highlight_color),
    bevelHighlightOpacity: share(style.highlight_opacity, 0.75),
    bevelShadowColor: colorOf(style.shadow_color),
    bevelShadowOpacity: share(style.shadow_opacity, 0.75),
  })
}

/** Shadows, glows and bevel in the editor's own fields; undefined for a layer without any. */
export function manifestStyles(effects: LayerEffects): Layer['effects'] {
  const { shadows = [], inner_shadow: inner, outer_glow, inner_glow, bevel_emboss } = effects
  const all: ShadowEntry[] = [...shadows]
  if (inner?.enabled) {
    const { angle = 135, distance = 0, size: blur = 5, choke: spread = 0 } = inner
    const look = { color: colorValueToHex(inner.color), opacity: share(inner.opacity), blur, spread }
    all.push({ id: generateUuid(), enabled: true, inner: true, scope: 'glyph', angle, distance, ...look })
  }
  const styles = { ...glow('outerGlow', outer_glow), ...glow('innerGlow', inner_glow), ...bevel(bevel_emboss) }
  if (!all.length && !Object.keys(styles).length) return undefined
  return all.length ? applyShadowsToFx(styles, all) : styles
}
