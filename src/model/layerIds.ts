import type { Layer } from '../layers/layer.ts'
import { isRecord, jsonValuesEqual } from './equality.ts'
import type { StoreSlide } from './records.ts'
import { getVariantLayers, withVariantLayers } from './variantLayers.ts'

type Records = Record<string, unknown>
type IdMap = ReadonlyMap<string, string>

const mapId = <T>(ids: IdMap, id: T): T => (typeof id === 'string' ? ((ids.get(id) as T | undefined) ?? id) : id)
/** The record itself when its `key` is not in the map. */
const withMappedId = (record: Records, key: string, ids: IdMap): Records =>
  typeof record[key] === 'string' && ids.has(record[key]) ? { ...record, [key]: ids.get(record[key]) } : record

function remapTrivia(group: Records, ids: IdMap): Records {
  const trivia = group.trivia
  if (!isRecord(trivia)) return group
  const mapped = withMappedId(trivia, 'correctOptionId', ids)
  const list = trivia.correctOptionIds
  if (!Array.isArray(list)) return mapped === trivia ? group : { ...group, trivia: mapped }
  return { ...group, trivia: { ...mapped, correctOptionIds: list.map((id: unknown) => mapId(ids, id)) } }
}
const remapMask = (mask: unknown, ids: IdMap): unknown => {
  if (!isRecord(mask) || !isRecord(mask.shapeSource)) return mask
  const shapeSource = withMappedId(mask.shapeSource, 'layerId', ids)
  return shapeSource === mask.shapeSource ? mask : { ...mask, shapeSource }
}
const remapTrigger = (trigger: unknown, ids: IdMap): unknown =>
  isRecord(trigger) && Array.isArray(trigger.actions)
    ? {
        ...trigger,
        actions: trigger.actions.map((action: unknown) =>
          isRecord(action) ? withMappedId(action, 'layerId', ids) : action,
        ),
      }
    : trigger

/** Copies of the layers in which every reference to a layer follows the map; ids outside it stay. */
export function remapLayerIds(layers: readonly Layer[], ids: IdMap): Layer[] {
  return layers.map((layer) => {
    const copy = { ...layer, id: mapId(ids, layer.id) } as Layer & Records
    if (copy.parentId !== undefined) copy.parentId = mapId(ids, copy.parentId)
    if (isRecord(copy.anchor))
      copy.anchor = withMappedId(copy.anchor as unknown as Records, 'targetLayerId', ids) as never
    if (Array.isArray(copy.isMaskSourceFor)) copy.isMaskSourceFor = copy.isMaskSourceFor.map((id) => mapId(ids, id))
    if (Array.isArray(copy.masks)) copy.masks = copy.masks.map((mask) => remapMask(mask, ids)) as Layer['masks']
    if (isRecord(copy.group)) copy.group = remapTrivia(copy.group, ids)
    if (Array.isArray(copy.triggers)) copy.triggers = copy.triggers.map((trigger) => remapTrigger(trigger, ids))
    return copy
  })
}

/** Some formats were drawn anew: there the same kind and name make the same piece, which takes the id of `others`. */
export function withSharedIds(layers: readonly Layer[], others: readonly Layer[]): Layer[] {
  const known = new Set(others.map(({ id }) => id))
  const own = new Set(layers.map(({ id }) => id))
  const free = others.filter(({ id }) => !own.has(id))
  const ids = new Map<string, string>()
  for (const { id, type, name } of layers) {
    const at = known.has(id) ? -1 : free.findIndex((other) => other.type === type && other.name === name)
    if (at >= 0) ids.set(id, free.splice(at, 1)[0]!.id)
  }
  return remapLayerIds(layers, ids)
}

const freeId = (id: string, taken: Set<string>): string => {
  let number = 2
  while (taken.has(`${id}-${number}`)) number++
  taken.add(`${id}-${number}`)
  return `${id}-${number}`
}

/**
 * Layers that share an id with another one before them but differ from it are copies that were never renumbered. What
 * was copied together refers to each other: the n-th holders of their ids are remapped as one set. Ids follow from the
 * old ones, so that two windows that open the same file agree.
 */
function renumberCollidingLayers(layers: Layer[]): Layer[] {
  const seen = new Map<string, Layer[]>()
  const copies = new Map<Layer, number>()
  for (const layer of layers) {
    const holders = seen.get(layer.id)
    if (!holders) seen.set(layer.id, [layer])
    else if (!holders.some((holder) => jsonValuesEqual(holder, layer))) copies.set(layer, holders.push(layer) - 2)
  }
  if (!copies.size) return layers
  const taken = new Set(seen.keys())
  const idsOfSet: Map<string, string>[] = []
  for (const [layer, set] of copies) (idsOfSet[set] ??= new Map()).set(layer.id, freeId(layer.id, taken))
  return layers.map((layer) => {
    const set = copies.get(layer)
    return set === undefined ? layer : remapLayerIds([layer], idsOfSet[set]!)[0]!
  })
}

/** Within each variant only: the variants of a slide share layer ids on purpose. */
export function dedupeLayerIds(slides: StoreSlide[]): { slides: StoreSlide[]; remappedSlideCount: number } {
  let remappedSlideCount = 0
  const healed = slides.map((slide) => {
    const next = Object.keys(slide.variants).reduce((current, key) => {
      const layers = getVariantLayers(current, key)
      const renumbered = renumberCollidingLayers(layers)
      return renumbered === layers ? current : withVariantLayers(current, key, renumbered)
    }, slide)
    if (next !== slide) remappedSlideCount++
    return next
  })
  return { slides: remappedSlideCount ? healed : slides, remappedSlideCount }
}
