import type { Layer } from '../../../layers/layer.ts'
import type { Size } from '../../../layers/mask.ts'
import { adaptLayer, type AdaptContext } from './adaptLayer.ts'
import type { DesignLayer, ManifestLayer } from './manifestLayer.ts'

export interface ManifestDesign {
  id?: string
  name?: string
  dimensions?: Size
  layers: readonly DesignLayer[]
  background?: { has_flattened_background?: boolean; color?: string | null; enabled?: boolean; file_path?: string }
}

/** Manifests place everything on the canvas, frames what they hold from their own corner. */
function placeInFrames(layers: Layer[], made: ReadonlySet<string>): Layer[] {
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  const frameOf = ({ parentId }: Layer): Layer | undefined => {
    const seen = new Set<string>()
    let parent = byId.get(parentId ?? '')
    while (parent && parent.type !== 'frame' && !seen.has(parent.id)) {
      seen.add(parent.id)
      parent = byId.get(parent.parentId ?? '')
    }
    return parent?.type === 'frame' ? parent : undefined
  }
  return layers.map((layer) => {
    const frame = made.has(layer.id) ? frameOf(layer) : undefined
    return frame ? { ...layer, x: layer.x - frame.x, y: layer.y - frame.y } : layer
  })
}

/** The editor's layers for one design of a manifest, the lowest first. */
export function adaptManifestLayers(design: Pick<ManifestDesign, 'layers'>, context: AdaptContext = {}): Layer[] {
  const isClipping = (layer: DesignLayer) =>
    Boolean((layer as ManifestLayer)?.isClippingImage || (layer as ManifestLayer)?.isClippingAdjustment)
  const made = new Set<string>()
  const adapt = (layer: DesignLayer): Layer[] => {
    try {
      const adapted = adaptLayer(layer, context)
      if (!('width' in layer)) made.add(adapted.id)
      return [adapted]
    } catch (error) {
      // Manifests come from other programs: one that is odd in one place still has the rest.
      console.warn(`[manifestAdapter] Left out the layer "${layer?.name}"`, error)
      return []
    }
  }
  const layers = (design.layers ?? [])
    .filter((layer) => !isClipping(layer))
    .flatMap(adapt)
    .toSorted((a, b) => a.zIndex - b.zIndex)
  const ids = new Set(layers.map((layer) => layer.id))
  const byName = new Map<string, string>()
  for (const { id, name, type } of layers) if (!byName.has(name) || type === 'group') byName.set(name, id)
  const resolved = layers.map((layer) => {
    if (!layer.parentId || ids.has(layer.parentId)) return layer
    const parentId = byName.get(layer.parentId)
    if (parentId && parentId !== layer.id) return { ...layer, parentId }
    console.warn(`[manifestAdapter] Could not resolve parentId "${layer.parentId}" for layer "${layer.name}"`)
    return layer
  })
  return placeInFrames(resolved, made)
}
