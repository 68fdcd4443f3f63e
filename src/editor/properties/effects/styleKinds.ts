import {
  advanced,
  angle,
  choice,
  color,
  percent,
  pixels,
  slider,
  type EffectParamDef,
} from '../../../fills/effectParams.ts'
import type { Layer } from '../../../layers/layer.ts'
import { generateUuid } from '../../../model/ids.ts'
import {
  applyShadowsToFx,
  legacyInnerShadow,
  legacyShadowFields,
  shadowOffset,
  type ShadowEntry,
} from '../../../model/layerShadows.ts'
import { overlayStopsOf } from '../../../layers/overlayStyles.ts'
import { blendModeLabel } from '../../inspector/fills/blendModes.ts'
import { patched } from './editedLayer.ts'

export const styleLabels = {
  dropShadow: 'Drop shadow',
  innerShadow: 'Inner shadow',
  outerGlow: 'Outer glow',
  innerGlow: 'Inner glow',
  bevel: 'Bevel',
  stroke: 'Stroke',
  colorOverlay: 'Color overlay',
  gradientOverlay: 'Gradient overlay',
}
export type LayerStyleKind = keyof typeof styleLabels
type Effects = Record<string, unknown>

const opacity = (key: string, initial: number, label = 'Opacity') => ({
  ...percent(key, label, initial),
  shownTimes: 100,
})
const offset = (key: string, label: string) => slider(key, label, [-50, 50], 2, 'px')
const glow = (prefix: string, ...more: EffectParamDef[]) => [
  color(`${prefix}Color`, 'Color', '#ffffff'),
  ...more,
  pixels(`${prefix}Size`, 'Size', 10),
  percent(`${prefix}Spread`, 'Spread', 0),
  opacity(`${prefix}Opacity`, 0.75),
]
const modes = (key: string, names: string) =>
  choice(
    key,
    'Mode',
    Object.fromEntries(['source-over', ...names.split(' ')].map((mode) => [mode, blendModeLabel(mode)])),
  )
const bevelStyles = {
  outer_bevel: 'Outer Bevel',
  inner_bevel: 'Inner Bevel',
  emboss: 'Emboss',
  pillow_emboss: 'Pillow Emboss',
}

export const styleParams: Record<LayerStyleKind, readonly EffectParamDef[]> = {
  dropShadow: [
    color('shadowColor', 'Color', '#000000'),
    pixels('shadowBlur', 'Blur', 10),
    angle('shadowAngle', 'Angle', 135),
    pixels('shadowDistance', 'Distance', 5),
    opacity('shadowOpacity', 0.5),
  ],
  innerShadow: [
    color('innerShadowColor', 'Color', '#000000'),
    pixels('innerShadowBlur', 'Blur', 5),
    percent('innerShadowChoke', 'Choke', 0),
    offset('innerShadowOffsetX', 'Offset X'),
    offset('innerShadowOffsetY', 'Offset Y'),
    opacity('innerShadowOpacity', 0.5),
  ],
  outerGlow: glow('outerGlow'),
  innerGlow: glow('innerGlow', choice('innerGlowSource', 'Source', { edge: 'Edge', center: 'Center' })),
  bevel: [
    { ...choice('bevelStyle', 'Style', bevelStyles), default: 'inner_bevel' },
    choice('bevelDirection', 'Direction', { up: 'Up', down: 'Down' }),
    slider('bevelDepth', 'Depth', [1, 1000], 100, '%'),
    pixels('bevelSize', 'Size', 5),
    pixels('bevelSoften', 'Soften', 0, 16),
    angle('bevelAngle', 'Angle', 120),
    slider('bevelAltitude', 'Altitude', [0, 90], 30, '°'),
    color('bevelHighlightColor', 'Highlight', '#ffffff'),
    opacity('bevelHighlightOpacity', 0.75, 'Highlight opacity'),
    color('bevelShadowColor', 'Shadow', '#000000'),
    opacity('bevelShadowOpacity', 0.75, 'Shadow opacity'),
  ],
  stroke: [
    color('stroke', 'Color', '#000000'),
    slider('strokeWidth', 'Width', [1, 50], 2, 'px'),
    opacity('strokeOpacity', 1),
    advanced(choice('strokePosition', 'Stroke Align', { outside: 'Outside', center: 'Center', inside: 'Inside' })),
    advanced(angle('strokeAngle', 'Angle', 0)),
    advanced(pixels('strokeDistance', 'Distance', 0)),
  ],
  colorOverlay: [
    color('colorOverlayColor', 'Color', '#ff0000'),
    modes(
      'colorOverlayBlendMode',
      'multiply screen overlay darken lighten color-dodge color-burn hard-light soft-light difference exclusion hue saturation color luminosity',
    ),
    opacity('colorOverlayOpacity', 1),
  ],
  gradientOverlay: [
    choice('gradientOverlayType', 'Type', { linear: 'Linear', radial: 'Radial' }),
    { ...angle('gradientOverlayAngle', 'Angle', 90), when: { gradientOverlayType: 'linear' } },
    modes('gradientOverlayBlendMode', 'multiply screen overlay difference hue color luminosity'),
    opacity('gradientOverlayOpacity', 1),
    slider('gradientOverlayScale', 'Scale', [10, 150], 100, '%'),
  ],
}

/** A stroke style is drawn on a text that has no strokes of its own; an imported picture throws no shadow. */
export const styleKindsFor = ({ type, text }: Layer): LayerStyleKind[] =>
  (Object.keys(styleParams) as LayerStyleKind[]).filter((kind) =>
    kind === 'stroke'
      ? !!text && !text.strokes?.length
      : kind !== 'dropShadow' || !['image', 'frame', 'drawing'].includes(type),
  )

const prefixOf = (kind: LayerStyleKind) => (kind === 'dropShadow' ? 'shadow' : kind)
export const enabledField = (kind: LayerStyleKind): string => `${prefixOf(kind)}Enabled`

export const createLayerStyleDefaults = (kind: LayerStyleKind): Effects => ({
  [enabledField(kind)]: true,
  ...Object.fromEntries(
    styleParams[kind].filter(({ tier }) => tier !== 'advanced').map((param) => [param.key, param.default]),
  ),
  ...(kind === 'gradientOverlay' && { gradientOverlayColors: overlayStopsOf({}), gradientOverlayReverse: false }),
})

const markers: Record<LayerStyleKind, string[]> = {
  dropShadow: ['shadowColor', 'shadowBlur'],
  innerShadow: ['innerShadowColor', 'innerShadowBlur'],
  outerGlow: ['outerGlowColor', 'outerGlowSize'],
  innerGlow: ['innerGlowColor', 'innerGlowSize'],
  bevel: ['bevelStyle', 'bevelDepth'],
  stroke: ['stroke', 'strokeWidth'],
  colorOverlay: ['colorOverlayColor'],
  gradientOverlay: ['gradientOverlayColors'],
}
export const hasLayerStyle = (effects: Effects, kind: LayerStyleKind): boolean =>
  [enabledField(kind), ...markers[kind]].some((field) => effects[field] !== undefined)

export function getLayerStyleOpacity(effects: Effects, kind: LayerStyleKind): number {
  const stored = effects[`${prefixOf(kind)}Opacity`]
  return typeof stored === 'number' ? stored : 1
}

const shadowsOf = (effects: Effects) => (effects['shadows'] ?? []) as ShadowEntry[]
const isShadowKind = (kind: LayerStyleKind) => kind === 'dropShadow' || kind === 'innerShadow'
const indexOfShadow = (effects: Effects, kind: LayerStyleKind) =>
  shadowsOf(effects).findIndex(
    ({ scope = 'glyph', inner }) => scope === 'glyph' && !!inner === (kind === 'innerShadow'),
  )

/** The same shadow, with its offset said the way that its controls say it: an angle would win over X and Y. */
function asEdited(shadow: ShadowEntry): ShadowEntry {
  const { x, y } = shadowOffset(shadow)
  if (shadow.inner) return patched(shadow, { offsetX: x, offsetY: y, angle: undefined, distance: undefined })
  const { angle: degrees = (Math.atan2(y, x) * 180) / Math.PI, distance = Math.hypot(x, y) } = shadow
  return { ...shadow, angle: degrees, distance }
}

/** The fields as the controls show them. Shadows are drawn from their list, so the list holds. */
export const shownStyles = (effects: Effects = {}): Effects =>
  effects['shadows'] ? applyShadowsToFx(effects, shadowsOf(effects).map(asEdited)) : effects

export function withLayerStyle(effects: Effects = {}, kind: LayerStyleKind, patch: Effects): Effects {
  if (!isShadowKind(kind)) return patched(effects, patch)
  const flat = { ...shownStyles(effects), ...patch }
  const fields = kind === 'innerShadow' ? legacyInnerShadow(flat) : legacyShadowFields(flat)
  const [shadows, index] = [shadowsOf(effects), indexOfShadow(effects, kind)]
  const before = index < 0 ? { id: generateUuid(), enabled: true, scope: 'glyph' } : asEdited(shadows[index]!)
  const shadow = patched<ShadowEntry>(before, { ...fields, id: before.id })
  return applyShadowsToFx(effects, index < 0 ? [...shadows, shadow] : shadows.with(index, shadow))
}

/** Unlike switching it off, this leaves nothing of it. */
export function removeLayerStyle(effects: Effects = {}, kind: LayerStyleKind): Effects {
  if (!isShadowKind(kind))
    return Object.fromEntries(Object.entries(effects).filter(([field]) => !field.startsWith(kind)))
  const index = indexOfShadow(effects, kind)
  return applyShadowsToFx(
    effects,
    shadowsOf(effects).filter((_shadow, at) => at !== index),
  )
}
