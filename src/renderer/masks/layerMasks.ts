import { Matrix, type Container } from 'pixi.js'
import { getLayerMatrix } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { compositableMasks } from '../../layers/layerMasks.ts'
import type { LayerMask } from '../../layers/mask.ts'
import type { BuildContext } from '../engine/types.ts'
import { own } from '../gpu/ownership.ts'
import { hasGroupStack } from '../layers/groupStack.ts'
import { rendererPorts } from '../ports.ts'
import { compositeMasks } from './compositeMasks.ts'

function addInkBleed(node: Container, { masks = [] }: Layer): void {
  const filters = masks.flatMap((mask) => {
    const source = mask?.visible && mask.type === 'ink-bleed' && mask.inkBleedSource
    return (source && rendererPorts.effects.layerStyle('inkBleed', source)) || []
  })
  if (!filters.length) return
  node.filters = [...(node.filters ?? []), ...filters]
  own(node, ...filters)
}

const hidesParts = (mask: LayerMask, layer: Layer): boolean =>
  mask.type === 'texture' || (mask.type === 'shape' && mask.shapeSource?.layerId !== layer.id)

/** The masks of what a layer lies in, which take the place of its own. A group's act on all of it at once. */
function maskingParent(ctx: BuildContext, layer: Layer): Layer | null {
  const parent = ctx.tree.parentOf(layer)
  if (!parent || parent.type === 'group') return null
  const masks = compositableMasks(parent).filter((mask) => hidesParts(mask, layer))
  return masks.length ? { ...parent, masks } : null
}

/** Masks a built node. `preComposited`: the texture mask is in its pixels already. */
export async function applyMasks(
  ctx: BuildContext,
  node: Container,
  layer: Layer,
  preComposited: boolean,
): Promise<void> {
  addInkBleed(node, layer)
  const masks = compositableMasks(layer)
  if (!masks.length || maskingParent(ctx, layer)) return
  if (preComposited && masks.every((mask) => mask.type === 'texture')) return
  // Those with a look of their own mask the picture that they compose.
  if (layer.type === 'group' && hasGroupStack(layer)) return
  const sprite = await compositeMasks(ctx, layer)
  if (!sprite) return
  node.addChild(sprite)
  node.mask = sprite
}

/** A frame's masks act on its own node, children included; other parents hold their children only by name. */
export async function applyParentMasks(ctx: BuildContext, node: Container, layer: Layer): Promise<void> {
  const parent = maskingParent(ctx, layer)
  if (!parent || parent.type === 'frame') return
  const sprite = await compositeMasks(ctx, parent)
  if (!sprite) return
  const size = new Matrix().scale(sprite.scale.x, sprite.scale.y)
  const toLayer = new Matrix(...getLayerMatrix(layer)).invert().append(new Matrix(...getLayerMatrix(parent)))
  sprite.setFromMatrix(toLayer.append(size))
  node.addChild(sprite)
  node.mask = sprite
}
