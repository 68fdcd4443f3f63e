import type { Filter } from 'pixi.js'
import { fillOpacity, type Fill } from '../../fills/fill.ts'
import type { EffectOptions, LayerStyleName } from '../ports.ts'
import { buildAdjustmentFilters } from './adjustmentRows.ts'
import { buildEffectRowChain } from './blending.ts'
import { createInkBleedFilter } from './inkBleed.ts'
import { createColorOverlayFilter, createGradientOverlayFilter } from './overlayFilters.ts'
import type { Settings } from './settings.ts'
import { createBevelStyleFilter, createGlowStyleFilter, createInnerShadowStyleFilter } from './styleFilters.ts'
import { styleRows } from './styleRows.ts'
import { buildLayerEffectFilter } from './stylizingRows.ts'
import { buildPaperEffectFilter } from './paper/paperRows.ts'

export { FilterFactory } from './filterFactory.ts'

export function buildEffectRowFilters(fill: Fill, options: EffectOptions): Filter[] {
  const styleRow = styleRows.get(fill.type)
  if (styleRow)
    return buildEffectRowChain(
      [styleRow(fill, options)].filter((filter) => filter !== null),
      fill.blendMode,
      1,
    )
  const filters =
    buildPaperEffectFilter(fill, options) ??
    buildLayerEffectFilter(fill, options) ??
    buildAdjustmentFilters(fill, options)
  return buildEffectRowChain(filters, fill.blendMode, fillOpacity(fill))
}

export const layerStyleFilters: Record<LayerStyleName, (style: Settings) => Filter> = {
  colorOverlay: createColorOverlayFilter,
  gradientOverlay: createGradientOverlayFilter,
  glow: createGlowStyleFilter,
  innerShadow: createInnerShadowStyleFilter,
  bevel: createBevelStyleFilter,
  inkBleed: createInkBleedFilter,
}
