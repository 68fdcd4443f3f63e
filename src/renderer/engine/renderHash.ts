import type { Layer } from '../../layers/layer.ts'
import { fontGeneration } from '../../services/fonts/fontRegistry.ts'
import { pictureDigest } from '../layerDigests.ts'
import { rendererPorts } from '../ports.ts'
import { boundValueParts, readsLiveTokens, resolverStamp } from '../resolvedValues.ts'
import type { RenderEngine } from './RenderEngine.ts'
import { slideRenderStamp } from './slideRenders.ts'
import type { RenderOptions } from './types.ts'

/** Everything of a layer that shows. */
export function computeLayerHash(engine: RenderEngine, layer: Layer): string {
  const own = pictureDigest(layer)
  if (!readsLiveTokens(layer)) return own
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
