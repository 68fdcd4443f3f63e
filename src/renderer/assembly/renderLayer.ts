import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import { toRendererBlendMode } from '../blendModes.ts'
import { lacksEffects, loadEffects } from '../effects/connectEffects.ts'
import type { BuildContext, LayerRenderer } from '../engine/types.ts'
import { hasGroupStack } from '../layers/groupStack.ts'
import { applyMasks, applyParentMasks } from '../masks/layerMasks.ts'
import { applyEdgeFeather } from '../styles/edgeFeather.ts'
import {
  aboveShadows,
  addFilters,
  buildAdjustments,
  buildLayerEffectRows,
  buildLayerStyleFilters,
  buildOverlayFilters,
} from '../styles/layerStyles.ts'
import { blendLayer } from './blendLayer.ts'
import { applyCommonProperties } from './commonProperties.ts'
import { applyFreeDistort } from './freeDistort.ts'
import { hoistMaskedContent } from './hoistMaskedContent.ts'

const modules = import.meta.glob<{ default: LayerRenderer }>('../layers/*.renderer.ts', { eager: true })
const renderers = new Map(Object.values(modules).map((module) => [module.default.type, module.default]))

/** A frame is placed and bent at the size that its content gave it. */
export function atEffectiveSize(ctx: Pick<BuildContext, 'effectiveSizes'>, layer: Layer): Layer {
  const size = layer.type === 'frame' ? ctx.effectiveSizes.get(layer.id) : undefined
  return size ? { ...layer, width: size.w, height: size.h } : layer
}

function applyEffectRows(ctx: BuildContext, layer: Layer, node: Container, parentMask: unknown): void {
  const { ordinary, silhouette } = buildLayerEffectRows(ctx, layer)
  const isMasked = !!node.mask && node.mask !== parentMask
  addFilters(silhouette.length && isMasked ? hoistMaskedContent(node) : node, ordinary)
  addFilters(node, silhouette)
}

/** Styles of its own go on its parts: shadows and strokes lie among these. */
const isComposed = (layer: Layer) => layer.type === 'group' && hasGroupStack(layer)
const overlaysItself = (layer: Layer) => layer.type === 'text' || isComposed(layer)

function applyLayerStyles(ctx: BuildContext, layer: Layer, node: Container): void {
  const styles = isComposed(layer) ? [] : buildLayerStyleFilters(ctx, layer)
  addFilters(node, [...buildAdjustments(ctx, layer), ...styles])
}

async function build(ctx: BuildContext, layer: Layer): Promise<Container | null> {
  const renderer = renderers.get(layer.type)
  if (!renderer) {
    console.warn(`Unknown layer type: ${layer.type}`)
    return null
  }
  if (lacksEffects([layer])) await loadEffects()
  const renderResult = await renderer.build(ctx, layer)
  if (!renderResult) {
    const { type, name } = layer
    const kind = type[0]!.toUpperCase() + type.slice(1)
    console.warn(`[RenderEngine] ${kind} layer "${name}" returned null - ${type} property:`, layer[type])
    return null
  }
  const { node } = renderResult
  const sized = atEffectiveSize(ctx, layer)
  applyCommonProperties(ctx, node, sized)
  const overlays = overlaysItself(layer) ? [] : buildOverlayFilters(ctx, layer)
  const overlaid = overlays.length ? aboveShadows(node) : node
  await applyMasks(ctx, node, layer)
  const ownMask = node.mask
  if (layer.parentId) await applyParentMasks(ctx, node, layer)
  const parentMask = node.mask === ownMask ? null : node.mask
  applyEdgeFeather(ctx, node, layer)
  addFilters(overlaid, overlays)
  applyLayerStyles(ctx, sized, node)
  applyEffectRows(ctx, layer, node, parentMask)
  // Blended last: what is bent is first drawn apart, where there is nothing to blend with.
  const bent = applyFreeDistort(ctx, node, sized)
  blendLayer(bent === node ? renderResult : { node: bent, contentElement: bent }, toRendererBlendMode(layer.blendMode))
  return bent
}

/** A layer that can't be drawn is left out: one damaged layer must not cost the slide. */
export async function renderLayer(ctx: BuildContext, layer: Layer): Promise<Container | null> {
  if (!layer.visible || layer.type === 'adjustment') return null
  try {
    return await build(ctx, layer)
  } catch (error) {
    console.warn(`[RenderEngine] layer "${layer.name}" (${layer.type}) could not be drawn:`, error)
    return null
  }
}
