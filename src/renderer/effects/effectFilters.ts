import type { Filter } from 'pixi.js'
import { fillOpacity, type Fill } from '../../fills/fill.ts'
import type { EffectOptions, LayerStyleName } from '../ports.ts'
import { buildAdjustmentFilters } from './adjustmentRows.ts'
import { blendRow } from './blending.ts'
import { createInkBleedFilter } from './inkBleed.ts'
import type { Settings } from './settings.ts'
import { createBevelStyleFilter, createGlowStyleFilter, createInnerShadowStyleFilter } from './styleFilters.ts'
import { styleRows } from './styleRows.ts'
import { buildStylizingFilters } from './stylizingRows.ts'

export { FilterFactory } from './filterFactory.ts'

export function buildRowFilters(fill: Fill, options: EffectOptions): Filter[] {
  const styleRow = styleRows.get(fill.type)
  if (styleRow) return [styleRow(fill, options)].filter((filter) => filter !== null)
  const filters = buildStylizingFilters(fill, options) ?? buildAdjustmentFilters(fill, options)
  return blendRow(filters, fill.blendMode, fillOpacity(fill))
}

export const layerStyleFilters: Record<LayerStyleName, (style: Settings) => Filter> = {
  glow: createGlowStyleFilter,
  innerShadow: createInnerShadowStyleFilter,
  bevel: createBevelStyleFilter,
  inkBleed: createInkBleedFilter,
}
