import { createLayerTree, type LayerTree } from '../../layers/layerTree.ts'
import type { Layer } from '../../layers/layer.ts'
import { isBackgroundLayer } from '../../services/projectFolder/assets/mediaLayers.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { textEditTarget, withoutTextEditing } from './textEditing.ts'

export interface SelectionActions {
  setSelectedLayerIds(layerIds: string[]): void
  selectLayer(layerId: string, additive?: boolean, withDescendants?: boolean): void
  selectLayers(layerIds: string[]): void
  /** Through the stack, upwards unless `backwards`; round at the ends. */
  selectNextLayer(backwards?: boolean): void
  selectAllLayers(): void
  deselectAll(): void
}

function isSelectable(tree: LayerTree, layer: Layer | undefined): boolean {
  const seen = new Set<Layer>()
  for (let next = layer ?? null; next && !seen.has(next); next = tree.parentOf(next)) {
    if (next.locked) return false
    seen.add(next)
  }
  return layer !== undefined
}

function selectLayer(
  set: EditorSet,
  get: EditorGet,
  layerId: string,
  additive: boolean,
  withDescendants: boolean,
): void {
  const state = get()
  const tree = createLayerTree(state.layers)
  if (!isSelectable(tree, tree.byId.get(layerId))) return
  const below = withDescendants ? tree.descendantsOf([layerId]).map((layer) => layer.id) : []
  const ids = [layerId, ...below]
  const { selectedLayerIds: held } = state
  const toggled = held.includes(layerId) ? held.filter((id) => !ids.includes(id)) : [...new Set([...held, ...ids])]
  set({
    selectedLayerIds: additive ? toggled : ids,
    ...(textEditTarget(state) !== layerId && withoutTextEditing(state)),
  })
}

function selectLayers(set: EditorSet, get: EditorGet, layerIds: readonly string[]): void {
  const state = get()
  const tree = createLayerTree(state.layers)
  const selectable = (id: string) => isSelectable(tree, tree.byId.get(id))
  const kept = [...new Set(layerIds)].filter(selectable)
  const below = tree.descendantsOf(kept).map((layer) => layer.id)
  set({ selectedLayerIds: [...kept, ...below.filter(selectable)], ...withoutTextEditing(state) })
}

function selectNextLayer(set: EditorSet, get: EditorGet, backwards: boolean): void {
  const state = get()
  const stack = state.layers
    .filter((layer) => layer.visible && !layer.locked && !isBackgroundLayer(layer))
    .toSorted((a, b) => a.zIndex - b.zIndex)
  if (!stack.length) return
  const at = stack.findIndex((layer) => layer.id === state.selectedLayerIds[0])
  const next = at < 0 ? (backwards ? -1 : 0) : at + (backwards ? -1 : 1)
  const layer = stack.at(next % stack.length)!
  set({ selectedLayerIds: [layer.id], ...withoutTextEditing(state) })
}

export const createSelectionSlice: SliceCreator<SelectionActions> = (set, get) => ({
  setSelectedLayerIds: (selectedLayerIds) => set({ selectedLayerIds }),
  selectLayer: (layerId, additive = false, withDescendants = true) =>
    selectLayer(set, get, layerId, additive, withDescendants),
  selectLayers: (layerIds) => selectLayers(set, get, layerIds),
  selectNextLayer: (backwards = false) => selectNextLayer(set, get, backwards),
  selectAllLayers: () =>
    selectLayers(
      set,
      get,
      get()
        .layers.filter((layer) => layer.visible && !isBackgroundLayer(layer))
        .map((layer) => layer.id),
    ),
  deselectAll: () => set((state) => ({ selectedLayerIds: [], ...withoutTextEditing(state) })),
})
