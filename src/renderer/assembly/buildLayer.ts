import type { Container } from 'pixi.js'
import type { Layer } from '../../layers/layer.ts'
import type { BuildContext, LayerRenderer } from '../engine/types.ts'

const modules = import.meta.glob<{ default: LayerRenderer }>('../layers/*.renderer.ts', { eager: true })
const renderers = new Map(Object.values(modules).map((module) => [module.default.type, module.default]))

/** A layer's place on its parent: its pivot, turned and scaled about that point. */
export function applyCommonProperties(node: Container, layer: Layer): void {
  const pivot = layer.pivotOverride ?? { x: layer.width / 2, y: layer.height / 2 }
  const corner = layer.pivotOverride ? { x: layer.x - pivot.x, y: layer.y - pivot.y } : layer
  node.pivot.set(pivot.x, pivot.y)
  node.position.set(corner.x + pivot.x, corner.y + pivot.y)
  node.angle = layer.rotation
  node.scale.set((layer.scaleX ?? 1) * (layer.flipX ? -1 : 1), (layer.scaleY ?? 1) * (layer.flipY ? -1 : 1))
  node.alpha = layer.opacity
}

/** A layer that can't be drawn is left out: one damaged layer must not cost the slide. */
export async function buildLayer(ctx: BuildContext, layer: Layer): Promise<Container | null> {
  try {
    const result = await renderers.get(layer.type)?.build(ctx, layer)
    if (!result) return null
    result.node.label = layer.id
    applyCommonProperties(result.node, layer)
    return result.node
  } catch (error) {
    console.warn('[RenderEngine] layer skipped:', layer.id, layer.type, error)
    return null
  }
}
