import { computeFrameSizes } from '../../layers/frameLayout.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree } from '../../layers/layerTree.ts'
import type { Size } from '../../layers/mask.ts'
import type { RenderEngine } from '../engine/RenderEngine.ts'
import type { SubScene } from '../engine/SubScene.ts'
import type { BuildClaims, BuildContext, RenderOptions } from '../engine/types.ts'
import { renderLayer } from './renderLayer.ts'

const EMPTY_LAYER_ID_SET: ReadonlySet<string> = new Set()
const createClaims = (): BuildClaims => ({ textBuildTargets: new Map(), effectKeys: new Set() })

export interface ContextRequest extends Partial<
  Pick<
    BuildContext,
    'resolver' | 'resolveScope' | 'detachedMotionTimeMs' | 'fullResolution' | 'textBuildRequest' | 'effects'
  >
> {
  purpose: BuildContext['purpose']
  slideSize: Size
  scale: number
}

/** The canvas size of a pass and how it fits the surface that shows it: from the top left, whole. */
export function fitSlide(viewport: Size, source: Size | undefined): { slideSize: Size; fit: number } {
  if (!source) return { slideSize: viewport, fit: 1 }
  return { slideSize: source, fit: Math.min(viewport.width / source.width, viewport.height / source.height) }
}

export function createBuildContext(
  engine: RenderEngine,
  scene: SubScene,
  layers: readonly Layer[],
  options: RenderOptions,
  request: ContextRequest,
): BuildContext {
  return withOwnClaims({
    engine,
    scene,
    layers,
    tree: createLayerTree(layers),
    effectiveSizes: computeFrameSizes(layers),
    editingLayerIds: options.editingLayerIds ?? EMPTY_LAYER_ID_SET,
    resizingLayerIds: options.resizingLayerIds ?? EMPTY_LAYER_ID_SET,
    buildStep: options.buildStep ?? null,
    resolver: engine.resolverCtx,
    resolveScope: engine.resolveScope,
    sourceProjectPath: options.sourceProjectPath ?? null,
    fullResolution: !engine.preferProxyTextures,
    suppressMaskPaintSurface: options.embeddedMaskStroke ?? false,
    textBuildRequest: scene.textBuilds.request,
    effects: scene.effects,
    ...request,
  })
}

/** The same view of the pass for one layer, which keeps what that layer's build leaves behind. */
export function withOwnClaims(base: Omit<BuildContext, 'claims' | 'renderLayer'>): BuildContext {
  const ctx: BuildContext = { ...base, claims: createClaims(), renderLayer: (layer) => renderLayer(ctx, layer) }
  return ctx
}
