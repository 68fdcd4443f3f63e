import type { Layer } from '../../layers/layer.ts'
import { RENDER_HASH_IGNORED_KEYS, stableLayerSignature } from '../../layers/signatures.ts'
import { digest } from '../hash.ts'
import { fontGeneration } from '../../services/fonts/fontRegistry.ts'
import { rendererPorts } from '../ports.ts'
import { boundValueParts, readsLiveValues, resolverStamp } from '../resolvedValues.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { slideRenderStamp } from './slideRenders.ts'
import type { RenderOptions } from './types.ts'

const layerDigests = new WeakMap<Layer, string>()

/** Everything of a layer that shows. Cached by record: whoever changes a layer makes a new one. */
export function computeLayerHash(engine: RenderEngine, layer: Layer): string {
  let own = layerDigests.get(layer)
  if (own === undefined) {
    own = digest(stableLayerSignature(layer, RENDER_HASH_IGNORED_KEYS))
    layerDigests.set(layer, own)
  }
  if (!readsLiveValues(layer)) return own
  return [own, ...boundValueParts(layer, engine.resolverCtx, engine.resolveScope)].join('|')
}

const ids = (label: string, set: ReadonlySet<string> | undefined) =>
  set?.size ? `${label}:${[...set].sort().join()}` : ''

export const passResolution = (engine: RenderEngine, renderScale: number | undefined): number =>
  renderScale ? Math.min(renderScale, engine.maxResolutionMultiplier ?? Infinity) : engine.currentResolution

/** Equal texts mean equal pictures: the request is skipped then. */
export function computeRenderHash(engine: RenderEngine, layers: readonly Layer[], options: RenderOptions = {}): string {
  const { camera, buildStep, renderScale } = options
  return [
    options.backgroundColor ?? '',
    String(options.backgroundEnabled),
    options.backgroundUrl ?? '',
    passResolution(engine, renderScale),
    engine.preferProxyTextures,
    options.sourceProjectPath ?? '',
    fontGeneration(),
    rendererPorts.values.revision(),
    rendererPorts.liveInputs.revision(),
    resolverStamp(engine.resolverCtx),
    ...layers.map((layer) => computeLayerHash(engine, layer)),
    slideRenderStamp(layers),
    buildStep === undefined || buildStep === null ? '' : `bstep:${buildStep}`,
    camera ? `cam:${camera.x.toFixed(2)},${camera.y.toFixed(2)},${camera.zoom.toFixed(3)}` : '',
    ids('edit', options.editingLayerIds),
    ids('rsz', options.resizingLayerIds),
    options.embeddedMaskStroke ? 'mask' : '',
  ].join('|')
}
