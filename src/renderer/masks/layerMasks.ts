import { Graphics, Matrix, type Container, type Sprite } from 'pixi.js'
import { getLayerMatrix } from '../../geometry/transform.ts'
import type { Layer } from '../../layers/layer.ts'
import { compositableMasks } from '../../layers/layerMasks.ts'
import type { LayerMask } from '../../layers/mask.ts'
import type { BuildContext } from '../engine/types.ts'
import { destroyNode, own } from '../gpu/ownership.ts'
import { hasGroupStack } from '../layers/groupStack.ts'
import { rendererPorts } from '../ports.ts'
import { compositeMasks, maskAreaOf } from './compositeMasks.ts'
import { drawSVGPath } from '../geometry/outline.ts'
import { isPlainMask } from './maskAdjustments.ts'
import { outlineOfMask } from './maskPictures.ts'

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

/** A node that cuts its picture to the box needs that no more: the masks end there too. */
function setMask(node: Container, sprite: Sprite | Graphics): void {
  const previous = node.mask as Container | null | undefined
  node.mask = null
  if (previous) destroyNode(previous)
  node.addChild(sprite)
  node.mask = sprite
}

/**
 * Under a picture a group's children are drawn apart; cut by an outline, they still blend with the slide. False where
 * only a picture can mask them.
 */
function applyGroupShapeMask(ctx: BuildContext, node: Container, group: Layer): boolean {
  const [mask, ...more] = compositableMasks(group)
  const isCut = group.type === 'group' && mask?.type === 'shape' && !more.length && isPlainMask(mask)
  const outline = isCut && outlineOfMask(ctx, mask)
  if (!outline) return false
  const clip = drawSVGPath(new Graphics({ label: `clip-${group.id}` }), outline.pathData, outline.rule).fill('#ffffff')
  clip.setFromMatrix(new Matrix(...maskAreaOf(ctx, group).fromCanvas).append(new Matrix(...outline.matrix)))
  setMask(node, clip)
  return true
}

export async function applyMasks(ctx: BuildContext, node: Container, layer: Layer): Promise<void> {
  addInkBleed(node, layer)
  if (!compositableMasks(layer).length || maskingParent(ctx, layer)) return
  // Those with a look of their own mask the picture that they compose.
  if (layer.type === 'group' && hasGroupStack(layer)) return
  if (applyGroupShapeMask(ctx, node, layer)) return
  const sprite = await compositeMasks(ctx, layer)
  if (sprite) setMask(node, sprite)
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
  setMask(node, sprite)
}
