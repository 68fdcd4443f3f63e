import type {
  LayerEffectBevel,
  LayerEffectGradientOverlay,
  LayerEffectShadow,
  LayerEffectsInfo,
  LayerEffectsOuterGlow,
} from 'ag-psd'
import type { LayerEffects } from '../../hooks/editorStore/legacy/manifestLayer.ts'
import { generateUuid } from '../../model/ids.ts'
import type { ShadowEntry } from '../../model/layerShadows.ts'
import { blendModeOf, percentOf, pixelsOf, psdColorToHex, rampColors } from './psdValues.ts'

export type PsdEffects = LayerEffects & { has_effects: true; enabled_effects: string[] }

type Effect = Pick<LayerEffectShadow, 'enabled' | 'opacity' | 'color' | 'size'>
const switchOf = ({ enabled = true, opacity }: Effect) => ({ enabled, opacity: percentOf(opacity) })
const inkOf = (effect: Effect) => ({
  ...switchOf(effect),
  color: psdColorToHex(effect.color),
  size: pixelsOf(effect.size),
})

function shadowOf(shadow: LayerEffectShadow, globalLight: number | undefined) {
  const light = (shadow.useGlobalLight ? globalLight : undefined) ?? shadow.angle
  // The file tells where the light stands; the editor, where the shadow falls.
  const angle = light === undefined ? 135 : (540 - light) % 360
  return { ...inkOf(shadow), distance: pixelsOf(shadow.distance) ?? 0, angle, choke: pixelsOf(shadow.choke) }
}
function listedShadow({ enabled, color, size, opacity, angle, distance }: ReturnType<typeof shadowOf>): ShadowEntry {
  const shadow = { id: generateUuid(), enabled, scope: 'glyph', color, blur: size, angle, distance }
  const radians = (angle * Math.PI) / 180
  const offset = { offsetX: Math.cos(radians) * distance, offsetY: Math.sin(radians) * distance }
  return { ...shadow, ...offset, ...(opacity !== undefined && { opacity: opacity / 100 }) }
}

const glowOf = (glow: LayerEffectsOuterGlow) => ({
  ...inkOf(glow),
  spread: pixelsOf(glow.choke) || undefined,
  technique: glow.source === 'center' ? 'precise' : 'softer',
})

const bevelOf = (bevel: LayerEffectBevel) => ({
  enabled: bevel.enabled ?? true,
  style: (bevel.style ?? 'inner bevel').replace(' ', '_'),
  technique: (bevel.technique ?? 'smooth').replace(' ', '_'),
  depth: percentOf(bevel.strength),
  direction: bevel.direction ?? 'up',
  size: pixelsOf(bevel.size),
  soften: pixelsOf(bevel.soften) || undefined,
  angle: bevel.angle,
  altitude: bevel.altitude,
  highlight_color: psdColorToHex(bevel.highlightColor),
  highlight_opacity: percentOf(bevel.highlightOpacity),
  shadow_color: psdColorToHex(bevel.shadowColor),
  shadow_opacity: percentOf(bevel.shadowOpacity),
})

function gradientOverlayOf(overlay: LayerEffectGradientOverlay) {
  const { gradient, type = 'linear', angle, scale, reverse } = overlay
  const colors = gradient?.type === 'solid' ? rampColors(gradient) : []
  return {
    ...switchOf(overlay),
    blend_mode: blendModeOf(overlay.blendMode),
    gradient: colors.length ? { type, angle, scale: percentOf(scale), reverse, colors } : undefined,
  }
}

function paintsOf({ solidFill, gradientOverlay, patternOverlay: pattern, satin, stroke }: LayerEffectsInfo) {
  const [flat, ramp, line] = [solidFill?.[0], gradientOverlay?.[0], stroke?.[0]]
  return {
    color_overlay: flat && { ...inkOf(flat), blend_mode: blendModeOf(flat.blendMode) },
    gradient_overlay: ramp && gradientOverlayOf(ramp),
    pattern_overlay: pattern && {
      ...switchOf(pattern),
      blend_mode: blendModeOf(pattern.blendMode),
      pattern_id: pattern.pattern?.id,
      pattern_name: pattern.pattern?.name,
      scale: percentOf(pattern.scale),
    },
    satin: satin && { ...inkOf(satin), angle: satin.angle, distance: pixelsOf(satin.distance), invert: satin.invert },
    stroke: line && { ...inkOf(line), position: line.position ?? 'outside', fill_type: line.fillType ?? 'color' },
  }
}

/** Undefined without any effect, and where all of them were switched off together. */
export function mapPsdLayerEffects(
  effects: LayerEffectsInfo | undefined,
  globalLight?: number,
): PsdEffects | undefined {
  if (!effects || effects.disabled) return undefined
  const { dropShadow = [], innerShadow, outerGlow, innerGlow, bevel } = effects
  const drops = dropShadow.map((shadow) => shadowOf(shadow, globalLight))
  const all = {
    drop_shadow: drops[0],
    inner_shadow: innerShadow?.[0] && shadowOf(innerShadow[0], globalLight),
    outer_glow: outerGlow && { ...glowOf(outerGlow), range: outerGlow.range },
    inner_glow: innerGlow && { ...glowOf(innerGlow), source: innerGlow.source ?? 'edge' },
    bevel_emboss: bevel && bevelOf(bevel),
    ...paintsOf(effects),
  }
  const present = Object.entries(all).filter(([, effect]) => effect)
  if (!present.length) return undefined
  return {
    ...all,
    ...(drops.length && { shadows: drops.map(listedShadow) }),
    has_effects: true,
    enabled_effects: present.filter(([, effect]) => effect?.enabled).map(([key]) => key),
  }
}
