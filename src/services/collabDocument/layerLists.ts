import type { Layer } from '../../layers/layer.ts'
import { isMap, toReplicatedValue, writeRecord, type ReplicatedList } from './replicatedValues.ts'

const idsOf = (list: ReplicatedList) => list.toArray().map((layer) => (isMap(layer) ? layer.get('id') : undefined))
const areDistinct = (ids: readonly unknown[]) => new Set(ids).size === ids.length

/**
 * The list holds exactly these layers afterwards. Layers that stay are kept and merged: if two editors replaced the
 * whole list at once, both lists would be there, and every layer twice.
 */
export function writeLayerList(list: ReplicatedList, layers: readonly Layer[]): void {
  const wanted = layers.map((layer) => layer.id)
  if (!areDistinct(wanted) || !areDistinct(idsOf(list))) {
    list.delete(0, list.length)
    list.insert(0, layers.map(toReplicatedValue))
    return
  }
  const kept = new Set<unknown>(wanted)
  const before = idsOf(list)
  for (let index = before.length - 1; index >= 0; index--) if (!kept.has(before[index])) list.delete(index, 1)
  const held = idsOf(list)
  const takeOut = (index: number) => {
    list.delete(index, 1)
    held.splice(index, 1)
  }
  layers.forEach((layer, index) => {
    // One layer that moved down: taken out here, it comes again in its new place, and the others need not move.
    if (held[index] !== layer.id && held[index + 1] === layer.id) takeOut(index)
    const at = held.indexOf(layer.id, index)
    if (at === index) {
      writeRecord(list.get(index) as never, layer as never)
      return
    }
    if (at > index) takeOut(at)
    list.insert(index, [toReplicatedValue(layer)])
    held.splice(index, 0, layer.id)
  })
}
