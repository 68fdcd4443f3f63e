import { createShapeLayer } from '../../layers/factories.ts'
import type { Layer } from '../../layers/layer.ts'
import type { SlideRenderState } from '../../layers/renderState.ts'
import { paintFills } from '../../renderer/engine/mediaContinuity.ts'

const isBackground = ({ tier }: Layer) => tier === 'background'
const blends = ({ blendMode = 'normal' }: { blendMode?: string }) => !/^(normal|pass.?through)$/i.test(blendMode)
const readsWhatIsBelow = (layer: Layer) =>
  layer.type === 'adjustment' || blends(layer) || paintFills(layer).some(blends)

/** The slide's colour as a layer: a pushed slide then brings its own ground along. */
function groundOf({ layers, backgroundColor, backgroundEnabled, width, height }: SlideRenderState): Layer[] {
  if (!backgroundEnabled || !backgroundColor || backgroundColor === 'transparent') return []
  const zIndex = Math.min(0, ...layers.map((layer) => layer.zIndex)) - 1
  return [{ ...createShapeLayer(0, 0, 'rect', [], backgroundColor), id: 'output-ground', width, height, zIndex }]
}

/** Blending and adjustments reach only what lies in their own scene, so such a slide keeps its background with it. */
export const hasBackgroundApart = ({ layers }: SlideRenderState): boolean =>
  layers.some(isBackground) && !layers.some((layer) => !isBackground(layer) && readsWhatIsBelow(layer))

export const slideSceneLayers = (state: SlideRenderState, isApart: boolean): Layer[] =>
  isApart ? state.layers.filter((layer) => !isBackground(layer)) : [...groundOf(state), ...state.layers]

/** Also under a slide that keeps its background with it: the next one may not. */
export function backgroundSceneLayers(state: SlideRenderState, isApart: boolean): Layer[] {
  const backgrounds = state.layers.filter(isBackground)
  if (!isApart && !backgrounds.length) return []
  return [...groundOf(state), ...backgrounds].map((layer, zIndex) => ({ ...layer, zIndex }))
}
