import type { Container, Filter } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext } from '../engine/types.ts'

export function applyEdgeFeather(_ctx: BuildContext, _node: Container, _layer: Layer): void {}

/** Glows, inner shadows and bevel, in the order in which they run. */
export const buildLayerStyleFilters = (_ctx: BuildContext, _layer: Layer): Filter[] => []

export interface LayerEffectRows {
  /** Run on the masked content. */
  ordinary: Filter[]
  /** Run outside the mask, on its silhouette. */
  silhouette: Filter[]
}
/** The effect rows of a fill stack that act on the whole layer instead of on its fills. */
export const buildLayerEffectRows = (_ctx: BuildContext, _layer: Layer): LayerEffectRows => ({
  ordinary: [],
  silhouette: [],
})
