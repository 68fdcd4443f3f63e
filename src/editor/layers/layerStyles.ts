import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerShadow } from '../../services/projectFolder/model/layerShadows.ts'

export const layerStyles = {
  dropShadow: 'Drop shadow',
  innerShadow: 'Inner shadow',
  outerGlow: 'Outer glow',
  innerGlow: 'Inner glow',
  bevel: 'Bevel',
  stroke: 'Stroke',
  colorOverlay: 'Color overlay',
  gradientOverlay: 'Gradient overlay',
} as const
export type LayerStyleType = keyof typeof layerStyles

const words = (prefix: string, names: string) => names.split(' ').map((name) => prefix + name)
/** What goes with a style, beside the switch that says whether it is on. */
const fields: Record<Exclude<LayerStyleType, 'dropShadow'>, readonly string[]> = {
  innerShadow: words('innerShadow', 'Color Blur OffsetX OffsetY Opacity Choke'),
  outerGlow: words('outerGlow', 'Color Size Spread Opacity'),
  innerGlow: words('innerGlow', 'Color Size Spread Opacity Source'),
  bevel: words(
    'bevel',
    'Style Depth Direction Size Soften Angle Altitude HighlightColor HighlightOpacity ShadowColor ShadowOpacity',
  ),
  stroke: words('stroke', 'Width Position Opacity BlendMode').concat('stroke'),
  colorOverlay: words('colorOverlay', 'Enabled Color Opacity BlendMode'),
  gradientOverlay: words('gradientOverlay', 'Enabled Opacity BlendMode Type Angle Scale Reverse Colors'),
}
const isOverlay = (style: LayerStyleType) => style === 'colorOverlay' || style === 'gradientOverlay'

type Effects = NonNullable<Layer['effects']>
const shadowsOf = (effects: Effects) => (effects['shadows'] ?? []) as LayerShadow[]
const isShadowOf = (style: LayerStyleType) => (shadow: LayerShadow) =>
  style === (shadow.inner ? 'innerShadow' : 'dropShadow')

export function listLayerStyles({ effects }: Pick<Layer, 'effects'>): LayerStyleType[] {
  if (!effects) return []
  const isOn = (style: LayerStyleType) =>
    Boolean(effects[`${style}Enabled`]) || shadowsOf(effects).some((one) => one.enabled && isShadowOf(style)(one))
  return (Object.keys(layerStyles) as LayerStyleType[]).filter(isOn)
}

function withoutLayerStyle(effects: Effects, style: LayerStyleType): Effects {
  const gone: readonly string[] = style === 'dropShadow' ? [] : fields[style]
  const kept = Object.fromEntries(Object.entries(effects).filter(([name]) => !gone.includes(name))) as Effects
  const shadows = shadowsOf(effects)
  return {
    ...kept,
    ...(shadows.some(isShadowOf(style)) && { shadows: shadows.filter((one) => !isShadowOf(style)(one)) }),
    ...(style !== 'dropShadow' && !isOverlay(style) && { [`${style}Enabled`]: false }),
  }
}

export function removeLayerStyle(layerId: string, style: LayerStyleType): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  if (!layer) return
  state.updateLayer(layerId, { effects: withoutLayerStyle(layer.effects ?? {}, style) })
  state.pushHistory()
}
