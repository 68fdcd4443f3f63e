import { isMap, type ReplicatedList } from './replicatedValues.ts'

export interface SchemaRepairReport {
  droppedLayerIds: string[]
  refilledGeometry: { layerId: string; key: string }[]
}
export const createSchemaRepairReport = (): SchemaRepairReport => ({ droppedLayerIds: [], refilledGeometry: [] })

export const geometryKeys = ['x', 'y', 'width', 'height'] as const
const tag = '[collabDocument/schemaRepair]'

/**
 * Two editors who move one layer in its list at once, or who both bring back a deleted slide, leave it there twice. All
 * keep the first.
 */
export function dropRepeats(list: ReplicatedList, kind: 'layer' | 'slide'): string[] {
  const ids = list.toArray().map((entry) => (isMap(entry) ? entry.get('id') : undefined))
  const dropped: string[] = []
  for (let index = ids.length - 1; index > 0; index--) {
    const id = ids[index]
    if (typeof id !== 'string' || ids.indexOf(id) === index) continue
    console.warn(`${tag} dropping ${kind} "${id}", which stands in its list twice`)
    dropped.push(id)
    list.delete(index, 1)
  }
  return dropped
}

/** An undo can bring back a layer without what others removed from it meanwhile. Runs inside a transaction. */
export function repairLayerList(layers: ReplicatedList): SchemaRepairReport {
  const report = createSchemaRepairReport()
  report.droppedLayerIds.push(...dropRepeats(layers, 'layer'))
  for (let index = layers.length - 1; index >= 0; index--) {
    const layer = layers.get(index)
    const [id, type] = isMap(layer) ? [layer.get('id'), layer.get('type')] : []
    if (!isMap(layer) || typeof id !== 'string' || typeof type !== 'string') {
      const label = typeof id === 'string' ? id : `<index ${index}>`
      console.warn(
        `${tag} dropping unrepairable layer ${label} — missing required id/type after an undo/redo restore ` +
          `(id=${JSON.stringify(id)}, type=${JSON.stringify(type)})`,
      )
      report.droppedLayerIds.push(label)
      layers.delete(index, 1)
      continue
    }
    for (const key of geometryKeys.filter((name) => !layer.has(name))) {
      console.warn(`${tag} layer "${id}" missing "${key}" after an undo/redo restore — refilling 0`)
      layer.set(key, 0)
      report.refilledGeometry.push({ layerId: id, key })
    }
  }
  return report
}
