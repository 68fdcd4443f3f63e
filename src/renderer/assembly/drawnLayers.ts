import { hasFilteredLook } from '../../layers/adjustments.ts'
import type { Layer } from '../../layers/layer.ts'
import type { LayerMask } from '../../layers/mask.ts'
import type { BuildContext } from '../engine/types.ts'
import { hasGroupStack } from '../layers/groupStack.ts'

function acts(mask: LayerMask | null): boolean {
  if (!mask?.visible) return false
  if (mask.type === 'texture') return !!mask.textureSource?.src
  if (mask.type === 'shape') return !!mask.shapeSource?.layerId || !!mask.shapeDefinition
  if (mask.type === 'brush') return !!mask.brushSource?.strokes?.length
  if (mask.type === 'gradient') return !!mask.gradientSource
  return mask.type === 'ink-bleed' && !!mask.inkBleedSource
}

/** Only a group that masks or decorates its children needs a container; others leave them to the slide. */
export const needsContainer = (group: Layer) =>
  hasGroupStack(group) || hasFilteredLook(group) || (group.masks ?? []).some(acts)

function isShown(ctx: BuildContext, layer: Layer): boolean {
  const seen = new Set<string>()
  for (let one: Layer | null = layer; one; one = ctx.tree.parentOf(one)) {
    if (!one.visible) return false
    if (seen.has(one.id)) {
      if (one.parentId !== one.id)
        console.warn('[RenderEngine] Circular parent reference detected for layer:', one.id, one.name)
      return true
    }
    seen.add(one.id)
  }
  return true
}

function liesInFrame(ctx: BuildContext, layer: Layer): boolean {
  const seen = new Set([layer.id])
  for (let one = ctx.tree.parentOf(layer); one && !seen.has(one.id); one = ctx.tree.parentOf(one)) {
    if (one.type === 'frame') return true
    seen.add(one.id)
  }
  return false
}

/** What the slide itself draws, in drawing order. Frames draw their own children. */
export const selectDrawnLayers = (ctx: BuildContext): Layer[] =>
  ctx.tree.parentsFirst.filter((layer) => {
    if (layer.type === 'group' && !needsContainer(layer)) return false
    if (ctx.editingLayerIds.has(layer.id) || liesInFrame(ctx, layer)) return false
    return isShown(ctx, layer)
  })
