import type { Layer } from '../layers/layer.ts'
import {
  PLACE_KEYS,
  RENDER_HASH_IGNORED_KEYS,
  stableLayerSignature,
  STRUCTURAL_HASH_IGNORED_KEYS,
} from '../layers/signatures.ts'
import { digest } from './hash.ts'

interface Known {
  layer: Layer
  content: string
}
/** By the layer and by a record in it, which every copy of the layer shares while it only moves. */
const known = new WeakMap<object, Known>()

const recordIn = (layer: Layer): object => layer.shape ?? layer.text ?? layer.vector ?? layer.image ?? layer

function hasSameContent(a: Layer, b: Layer): boolean {
  const isSame = (key: string) =>
    STRUCTURAL_HASH_IGNORED_KEYS.has(key) || a[key as keyof Layer] === b[key as keyof Layer]
  return Object.keys(a).every(isSame) && Object.keys(b).every(isSame)
}

/**
 * Everything of a layer but its place, cached by record: whoever changes a layer makes a new one. A drag does so for each
 * layer in every frame, and to write all of them out again would take longer than the frame lasts.
 */
export function contentDigest(layer: Layer): string {
  const own = known.get(layer)
  if (own) return own.content
  const record = recordIn(layer)
  const before = known.get(record)
  const content =
    before && hasSameContent(before.layer, layer)
      ? before.content
      : digest(stableLayerSignature(layer, STRUCTURAL_HASH_IGNORED_KEYS))
  const entry = { layer, content }
  known.set(layer, entry)
  known.set(record, entry)
  return content
}

const layerHashCache = new WeakMap<Layer, string>()

/** Everything of a layer that shows, its place too. */
export function pictureDigest(layer: Layer): string {
  let picture = layerHashCache.get(layer)
  if (picture === undefined) {
    // The places of the layers that these carry inside them count, too.
    const isHolder = layer.frame || layer.adjustment
    picture = isHolder
      ? digest(stableLayerSignature(layer, RENDER_HASH_IGNORED_KEYS))
      : `${contentDigest(layer)}@${PLACE_KEYS.map((key) => layer[key] ?? '').join()}`
    layerHashCache.set(layer, picture)
  }
  return picture
}
