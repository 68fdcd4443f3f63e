import type { Container, Filter } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import { lacksEffects, loadEffects } from '../effects/connectEffects.ts'
import type { BuildContext, BuildResult, LayerRenderer } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { applyMasks, applyParentMasks } from '../masks/layerMasks.ts'
import { applyEdgeFeather } from '../styles/edgeFeather.ts'
import { buildAdjustments, buildLayerEffectRows, buildLayerStyleFilters } from '../styles/layerStyles.ts'
import { addActionLabel } from './actionLabel.ts'
import { blendLayer } from './blendLayer.ts'
import { placeNode } from './commonProperties.ts'
import { applyFreeDistort } from './freeDistort.ts'
import { hoistMaskedContent } from './hoistMaskedContent.ts'

const modules = import.meta.glob<{ default: LayerRenderer }>('../layers/*.renderer.ts', { eager: true })
const renderers = new Map(Object.values(modules).map((module) => [module.default.type, module.default]))

/** A frame is placed and bent at the size that its content gave it. */
export function atEffectiveSize(ctx: Pick<BuildContext, 'effectiveSizes'>, layer: Layer): Layer {
  const size = layer.type === 'frame' ? ctx.effectiveSizes.get(layer.id) : undefined
  return size ? { ...layer, width: size.w, height: size.h } : layer
}

function addFilters(node: Container, filters: readonly Filter[]): void {
  if (!filters.length) return
  node.filters = [...(node.filters ?? []), ...filters]
  own(node, ...filters)
}

function applyEffectsAndBlend(ctx: BuildContext, layer: Layer, result: BuildResult, parentMask: unknown): void {
  const { node } = result
  const { ordinary, silhouette } = buildLayerEffectRows(ctx, layer)
  const isMasked = !!node.mask && node.mask !== parentMask
  addFilters(silhouette.length && isMasked ? hoistMaskedContent(node) : node, ordinary)
  addFilters(node, silhouette)
  blendLayer(result, toRendererBlendMode(layer.blendMode))
}

async function build(ctx: BuildContext, layer: Layer): Promise<Container | null> {
  const renderer = renderers.get(layer.type)
  if (!renderer) {
    console.warn(`Unknown layer type: ${layer.type}`)
    return null
  }
  if (lacksEffects([layer])) await loadEffects()
  const result = await renderer.build(ctx, layer)
  if (!result) {
    const { type, name } = layer
    const kind = type[0]!.toUpperCase() + type.slice(1)
    console.warn(`[RenderEngine] ${kind} layer "${name}" returned null - ${type} property:`, layer[type])
    return null
  }
  const { node } = result
  if (layer.type === 'shape') addActionLabel(ctx, node, layer)
  const sized = atEffectiveSize(ctx, layer)
  placeNode(ctx, node, sized)
  await applyMasks(ctx, node, layer)
  const ownMask = node.mask
  if (layer.parentId) await applyParentMasks(ctx, node, layer)
  const parentMask = node.mask === ownMask ? null : node.mask
  applyEdgeFeather(ctx, node, layer)
  addFilters(node, [...buildAdjustments(ctx, sized), ...buildLayerStyleFilters(ctx, layer)])
  applyEffectsAndBlend(ctx, layer, result, parentMask)
  return applyFreeDistort(ctx, node, sized)
}

/** A layer that can't be drawn is left out: one damaged layer must not cost the slide. */
export async function buildLayer(ctx: BuildContext, layer: Layer): Promise<Container | null> {
  if (!layer.visible || layer.type === 'adjustment') return null
  try {
    return await build(ctx, layer)
  } catch (error) {
    console.warn(`[RenderEngine] layer "${layer.name}" (${layer.type}) could not be drawn:`, error)
    return null
  }
}
