import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { placeLayers } from '../canvas/stage.ts'
import { placesKeptIn } from './keepPlace.ts'

export type DropPosition = 'above' | 'below' | 'into'

export const isHolder = ({ type }: Pick<Layer, 'type'>): boolean => type === 'group' || type === 'frame'

/** Where a row that is dropped at this height goes. Groups and frames also take it in. */
export function resolveLayerRowInsertPosition(layer: Layer, y: number, height: number): DropPosition {
  if (!isHolder(layer)) return y < height / 2 ? 'above' : 'below'
  if (y < height / 4) return 'above'
  return y > (height * 3) / 4 ? 'below' : 'into'
}

/** What goes along: the whole selection when the dragged row belongs to it. Members travel with their group. */
function listMoving(layers: readonly Layer[], selected: readonly string[], draggedId: string, targetId: string) {
  const isSelection = selected.includes(draggedId) && selected.length > 1
  const byId = new Map(layers.map((layer) => [layer.id, layer]))
  return (isSelection ? selected : [draggedId])
    .filter((id) => id !== targetId)
    .flatMap((id) => byId.get(id) ?? [])
    .filter((layer) => !isSelection || !selected.includes(layer.parentId ?? ''))
}

const frontFirst = (layers: readonly Layer[]) => layers.toSorted((a, b) => b.zIndex - a.zIndex)

/** Depths for `count` layers right above or below the target, the front one first. Nobody else's depth changes. */
function depthsBeside(target: Layer, siblings: readonly Layer[], count: number, position: 'above' | 'below'): number[] {
  const at = siblings.indexOf(target)
  const neighbour = siblings[at + (position === 'above' ? -1 : 1)]
  const places = Array.from({ length: count }, (_, index) => index)
  if (!neighbour) return places.map((i) => target.zIndex + (position === 'above' ? count - i : -1 - i))
  const gap = Math.abs(neighbour.zIndex - target.zIndex)
  const step = gap / (count + 1)
  return places.map((i) => target.zIndex + (position === 'above' ? gap : 0) - step * (i + 1))
}

/** Puts the dragged row, or the selection that it belongs to, where it was dropped. */
export function handleLayerReorder(draggedId: string, targetId: string, position: DropPosition): void {
  const state = useEditorStore.getState()
  const { layers, selectedLayerIds } = state
  const target = layers.find(({ id }) => id === targetId)
  if (!target || draggedId === targetId || !layers.some(({ id }) => id === draggedId)) return
  const moving = frontFirst(listMoving(layers, selectedLayerIds, draggedId, targetId))
  if (!moving.length || isInside(layers, target, moving)) return
  if (position === 'into' && !isHolder(target)) return
  const ids = moving.map(({ id }) => id)
  state.updateLayers(
    placesKeptIn(layers, ids, position === 'into' ? targetId : placeLayers(layers).tree.parentOf(target)?.id),
  )
  if (position === 'into') return state.moveLayersToGroup(ids, targetId)
  const parentId = target.parentId || undefined
  const siblings = frontFirst(layers.filter((one) => !moving.includes(one) && (one.parentId || undefined) === parentId))
  const depths = depthsBeside(target, siblings, moving.length, position)
  const isTie = depths.includes(target.zIndex)
  moving.forEach(({ id }, index) => state.updateLayer(id, { parentId, zIndex: depths[index]! } as Partial<Layer>))
  if (isTie) {
    const at = siblings.indexOf(target) + (position === 'above' ? 0 : 1)
    state.updateLayers(renumbered(siblings.toSpliced(at, 0, ...moving)))
  }
  state.pushHistory(true)
}

/** Between two layers of one depth there is no room: all of them get depths of their own. */
function renumbered(order: readonly Layer[]): { id: string; changes: Partial<Layer> }[] {
  const lowest = Math.min(...order.map(({ zIndex }) => zIndex))
  return order.map(({ id }, index) => ({ id, changes: { zIndex: lowest + order.length - 1 - index } }))
}

/** A group beside its own member would hold itself. */
function isInside(layers: readonly Layer[], target: Layer, moving: readonly Layer[]): boolean {
  const seen = new Set<Layer>()
  for (let next: Layer | undefined = target; next && !seen.has(next);) {
    seen.add(next)
    if (moving.includes(next)) return true
    const { parentId }: Layer = next
    next = parentId ? layers.find(({ id, name }) => id === parentId || name === parentId) : undefined
  }
  return false
}
