import { isPaintFill, type Fill } from '../../fills/fill.ts'
import { hasFilteredLook } from '../../layers/adjustments.ts'
import { fillsOfLayer } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { rendererPorts } from '../ports.ts'

type Effects = typeof import('./effectFilters.ts')
let loaded: Effects | null = null

const needsFilter = (fill: Fill) =>
  !isPaintFill(fill) || !!fill.video?.chromaKey || !!fill.video?.liveInput || fill.video?.source?.kind === 'live-input'

const hasEffects = (layer: Layer): boolean =>
  layer.type === 'adjustment' ||
  !!layer.image?.['filters'] ||
  hasFilteredLook(layer) ||
  fillsOfLayer(layer).some(needsFilter) ||
  !!layer.masks?.some((mask) => mask?.type === 'ink-bleed')

/** The filters and their programs are loaded for the first layer that has an effect. */
export function lacksEffects(layers: readonly Layer[]): boolean {
  try {
    return !loaded && layers.some(hasEffects)
  } catch {
    // A damaged layer is left out when it is built; those behind it may still need their filters.
    return true
  }
}

/** Never fails: until a later pass succeeds, layers are drawn without their effects. */
export async function loadEffects(): Promise<void> {
  try {
    loaded = await import('./effectFilters.ts')
  } catch (error) {
    console.warn('[RenderEngine] The effects could not be loaded:', error)
  }
}

function attempt<Made>(name: string, make: (effects: Effects) => Made): Made | null {
  try {
    return loaded && make(loaded)
  } catch (error) {
    console.warn(`[RenderEngine] The effect "${name}" is left out:`, error)
    return null
  }
}

const { effects: port } = rendererPorts
port.filters = (fill, options) => attempt(fill.type, (effects) => effects.buildEffectRowFilters(fill, options)) ?? []
port.adjustment = (name, settings) => attempt(name, (effects) => effects.FilterFactory.create(name, settings))
port.layerStyle = (name, settings) => attempt(name, (effects) => effects.layerStyleFilters[name](settings))
