import { useShallow } from 'zustand/react/shallow'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { placeLayers } from '../stage.ts'
import { LayerFrames } from './LayerFrames.tsx'

/** Of several, those whose group is chosen with them are shown by the others of their kind already. */
function boxedIds({ layers, selectedLayerIds, editingLayerIds }: EditorState): string[] {
  if (!selectedLayerIds.length) return []
  // Asked after every change of the store: the list's own tree is there already.
  const { byId } = placeLayers(layers).tree
  const isAlone = selectedLayerIds.length < 2
  const without = isAlone ? ['adjustment'] : ['group', 'frame', 'adjustment']
  return selectedLayerIds.filter((id) => {
    const layer = byId.get(id)
    return layer && !editingLayerIds.has(id) && !without.includes(layer.type)
  })
}

export const SelectionBoxes = () => (
  <LayerFrames layerIds={useEditorStore(useShallow(boxedIds))} mark="data-selection-box" className="selection-box" />
)
