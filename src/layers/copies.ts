import type { Fill } from '../fills/fill.ts'
import { generateUuid, randomBase36 } from '../model/ids.ts'
import { remapLayerIds } from '../model/layerIds.ts'
import { createLayerTree } from './layerTree.ts'
import type { Layer } from './layer.ts'
import { relinkTexts } from './textBinding.ts'

const withFreshFills = <T extends { fills?: Fill[] } | undefined>(record: T): T =>
  record?.fills
    ? { ...record, fills: record.fills.map((fill) => ({ ...fill, id: `fill-${Date.now()}-${randomBase36(9)}` })) }
    : record

/** Two layers that share a fill's id would share its playback and its edits. */
export function withFreshFillIds(layer: Layer): Layer {
  const { shape, text, vector } = layer
  return {
    ...withFreshFills(layer),
    ...(shape && { shape: withFreshFills(shape) }),
    ...(text && { text: withFreshFills(text) }),
    ...(vector && { vector: withFreshFills(vector) }),
  }
}

export interface LayerCopies {
  copies: Layer[]
  /** From old to new id. */
  ids: Map<string, string>
  /** Those whose parent was not copied with them. */
  roots: Set<string>
}

/**
 * Copies with ids of their own, above `existing`, whose references follow them. A parent or a followed layer that is
 * neither copied nor among `existing` is dropped: it belongs to another slide.
 */
export function copyLayersInto(originals: readonly Layer[], existing: readonly Layer[]): LayerCopies {
  const tree = createLayerTree(originals)
  const ids = new Map(originals.map((layer) => [layer.id, generateUuid()]))
  const made = new Set(ids.values())
  const known = createLayerTree(existing)
  const top = existing.reduce((highest, layer) => Math.max(highest, layer.zIndex), 0)
  const roots = new Set<string>()
  const renamed = relinkTexts(remapLayerIds(structuredClone(originals) as Layer[], ids), ids)
  const copies = renamed.map((layer, index) => {
    const { parentId: _parent, anchor, isMaskSourceFor, ...copy } = layer
    const original = originals[index]!
    const parent = tree.parentOf(original)
    const parentId = parent ? ids.get(parent.id) : known.parentOf(original)?.id
    if (!parent) roots.add(layer.id)
    const follows = anchor && (known.byId.has(anchor.targetLayerId) || tree.byId.has(original.anchor!.targetLayerId))
    // What was not copied with it is still masked by the original.
    const masked = isMaskSourceFor?.filter((id) => made.has(id))
    return {
      ...copy,
      zIndex: top + index + 1,
      ...(parentId && { parentId }),
      ...(follows && { anchor }),
      ...(masked?.length && { isMaskSourceFor: masked }),
    }
  })
  return { copies, ids, roots }
}

/** Moves whole trees: what lies in a frame goes with it, what lies in a group stands on the canvas by itself. */
export function shiftTrees(layers: readonly Layer[], dx: number, dy: number): Layer[] {
  const tree = createLayerTree(layers)
  const moves = (layer: Layer): boolean => {
    const parent = tree.parentOf(layer)
    if (!parent) return !layer.parentId
    return parent.type !== 'frame' && moves(parent)
  }
  return layers.map((layer) => (moves(layer) ? { ...layer, x: layer.x + dx, y: layer.y + dy } : layer))
}
