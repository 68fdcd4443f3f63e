import { createFill, createStroke } from '../fills/createFill.ts'
import type { Fill, Stroke } from '../fills/fill.ts'
import type { SwatchRef } from '../fills/swatchRef.ts'
import { applyShadowsToFx, shadowOffset, type ShadowEntry } from '../model/layerShadows.ts'
import { getAdjustment, withAdjustment } from './adjustments.ts'
import { getLayerFills, withLayerFills } from './fillLists.ts'
import type { Layer } from './layer.ts'
import { createMask, maskTextureSource } from './layerMasks.ts'

type Fields = Record<string, unknown>
type Numbers = Record<string, number>
/** What a style says of its look in a few plain numbers. Layers keep more, in the fields that are drawn. */
export interface StyleLook {
  stroke?: Fields | undefined
  effects?: Fields | undefined
  adjustments?: Fields | undefined
  playback?: Fields | undefined
  luminanceMask?: unknown
}
export type SimpleEffect = 'shadow' | 'glow' | 'blur'

const given = (fields: Fields): Fields =>
  Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined))
const isRecord = (value: unknown): value is Fields => typeof value === 'object' && value !== null
const shadowsOf = (effects: Fields) => (effects['shadows'] ?? []) as ShadowEntry[]
const isDropShadow = ({ scope = 'glyph', inner }: ShadowEntry) => scope === 'glyph' && !inner

/** A style that was saved from a layer has them in the fields that are drawn. */
export function simpleEffectsOf(effects: Fields = {}): Partial<Record<SimpleEffect, Fields>> {
  const found = shadowsOf(effects).find((shadow) => shadow.enabled && isDropShadow(shadow))
  const { angle: _angle, distance: _distance, ...drop } = found ?? ({} as Partial<ShadowEntry>)
  const place = found && shadowOffset(found)
  const { outerGlowSize, outerGlowSpread, outerGlowOpacity } = effects
  const read = {
    shadow: effects['shadow'] ?? (place && { ...drop, offsetX: place.x, offsetY: place.y }),
    glow:
      effects['glow'] ??
      (effects['outerGlowEnabled']
        ? { blur: outerGlowSize, spread: outerGlowSpread, opacity: outerGlowOpacity }
        : null),
    blur: effects['blur'],
  }
  return Object.fromEntries(Object.entries(read).filter(([, value]) => isRecord(value)))
}

/** Also takes away what says the same in the fields that are drawn. */
export function withSimpleEffect(effects: Fields, key: SimpleEffect, effect: Fields | undefined): Fields {
  const others = shadowsOf(effects).filter((shadow) => !isDropShadow(shadow))
  const { [key]: _before, ...rest } = key === 'shadow' ? applyShadowsToFx(effects, others) : effects
  const kept = Object.entries(rest).filter(([name]) => key !== 'glow' || !name.startsWith('outerGlow'))
  return { ...Object.fromEntries(kept), ...(effect && { [key]: effect }) }
}

function withEffects(layer: Layer, { shadow, glow, blur }: Fields): Layer {
  let effects = (layer.effects ?? {}) as Fields
  if (isRecord(shadow)) {
    const usual = { id: 'style-shadow', enabled: true, scope: 'glyph', color: '#000000', blur: 0, opacity: 1 }
    const others = shadowsOf(effects).filter((one) => !isDropShadow(one))
    effects = applyShadowsToFx(effects, [{ ...usual, ...shadow }, ...others])
  }
  if (isRecord(glow)) {
    const { blur: outerGlowSize = 0, spread: outerGlowSpread = 0, opacity: outerGlowOpacity = 1 } = glow
    const color = { outerGlowColor: effects['outerGlowColor'] ?? '#ffffff' }
    effects = { ...effects, ...color, outerGlowEnabled: true, outerGlowSize, outerGlowSpread, outerGlowOpacity }
  }
  const styled = effects === layer.effects ? layer : { ...layer, effects: effects as Layer['effects'] }
  return isRecord(blur) ? withBlur(styled, blur['radius']) : styled
}
const withBlur = (layer: Layer, amount: unknown): Layer => ({
  ...layer,
  ...withAdjustment(layer, 'gaussianBlur', amount ? { enabled: true, amount } : null),
})

/** A style multiplies by them, a layer adds so many percent. */
const multipliers = ['brightness', 'contrast', 'saturation'] as const
function withAdjustments(layer: Layer, { hueRotate, blur, ...given }: Fields): Layer {
  const percents = multipliers.flatMap((name) =>
    typeof given[name] === 'number' ? [[name, Math.max(-100, Math.min(100, Math.round((given[name] - 1) * 100)))]] : [],
  )
  const hue = typeof hueRotate === 'number' ? { hue: ((hueRotate + 180) % 360) - 180 } : {}
  const colors = { ...Object.fromEntries(percents), ...hue }
  const before = getAdjustment(layer, 'colorAdjust')
  const colored = Object.keys(colors).length
    ? { ...layer, ...withAdjustment(layer, 'colorAdjust', { ...before, ...colors, enabled: true }) }
    : layer
  return typeof blur === 'number' ? withBlur(colored, blur) : colored
}
/** The adjustments of a layer as a style says them. */
export function styleAdjustmentsOf(layer: Layer): Numbers | undefined {
  const [colors, blur] = [getAdjustment(layer, 'colorAdjust'), getAdjustment(layer, 'gaussianBlur')]
  const factors = multipliers.flatMap((name) => (colors?.[name] ? [[name, 1 + Number(colors[name]) / 100]] : []))
  const said: Numbers = {
    ...(colors?.enabled && {
      ...Object.fromEntries(factors),
      ...(colors['hue'] ? { hueRotate: Number(colors['hue']) } : {}),
    }),
    ...(blur?.enabled && { blur: Number(blur['amount'] ?? 0) }),
  }
  return Object.keys(said).length ? said : undefined
}

function withPlayback(layer: Layer, { loop, muted, rate }: Fields): Layer {
  const fills = getLayerFills(layer)
  const clip = fills.find(({ type, video }) => type === 'video' && !video?.source)
  if (!clip) return layer
  const video = {
    ...clip.video,
    ...(typeof loop === 'boolean' && { playbackMode: loop ? 'loop' : 'once', playbackModeSource: 'user' }),
    ...(typeof muted === 'boolean' && { muted }),
    ...(typeof rate === 'number' && rate > 0 && { playbackRate: rate }),
  } as NonNullable<Fill['video']>
  return { ...layer, ...withLayerFills(layer, fills.with(fills.indexOf(clip), { ...clip, video })) }
}

interface StyleStroke {
  width?: number
  opacity?: number
  position?: string
  dashArray?: number[]
  lineCap?: Stroke['cap']
  lineJoin?: Stroke['join']
  colorRef?: SwatchRef & { literal?: string }
}
const strokeHolders = ['shape', 'vector'] as const
/** How much of the line lies inside the edge. */
const insideShares: Record<string, number> = { inside: 1, center: 0.5 }

/** The main stroke of a shape or drawing, in its own colour unless the style has one. */
function withStroke(layer: Layer, style: StyleStroke): Layer {
  const holder = strokeHolders.find((name) => name === layer.type)
  const record = holder && layer[holder]
  if (!record) return layer
  const { width, opacity, position, dashArray, lineCap: cap, lineJoin: join, colorRef } = style
  const older = record.stroke && record.stroke !== 'transparent' ? record.stroke : '#000000'
  const [first = createStroke(createFill('color', { color: older })), ...others] = record.strokes ?? []
  const { colorRef: followed, ...paint } = first.paint
  const color = colorRef ? { color: colorRef.literal ?? paint.color, colorRef } : { colorRef: followed }
  const stroke = {
    ...first,
    enabled: true,
    paint: { ...paint, ...given(color) },
    ...given({ width, opacity, cap, join, dash: dashArray?.length ? dashArray : undefined }),
    ...(position && { offset: -(insideShares[position] ?? 0) * (width ?? first.width) }),
  } as Stroke
  return { ...layer, [holder]: { ...record, strokes: [stroke, ...others] } }
}

const styleMaskId = 'style-mask'
function withLuminanceMask(layer: Layer, mask: Fields, src = ''): Layer {
  const { assetHash, opacity = 1, blendMode = 'multiply' } = mask as Partial<Record<string, string & number>>
  const others = (layer.masks ?? []).filter(({ id }) => id !== styleMaskId)
  if (!assetHash) return { ...layer, masks: others }
  const textureSource = maskTextureSource({ src, assetHash }, 'cover')
  const made = { id: styleMaskId, ...createMask('texture', 'Style mask', { textureSource, opacity, blendMode }) }
  return { ...layer, masks: [...others, made] }
}

/** The layer as the style wants it drawn. `maskSrc` is where the picture of its mask can be shown now. */
export function withStyleLook(layer: Layer, look: StyleLook, maskSrc?: string): Layer {
  const { stroke, effects = {}, adjustments = {}, playback = {}, luminanceMask } = look
  const lined = stroke ? withStroke(layer, stroke) : layer
  const styled = withPlayback(withAdjustments(withEffects(lined, effects), adjustments), playback)
  return isRecord(luminanceMask) ? withLuminanceMask(styled, luminanceMask, maskSrc) : styled
}
