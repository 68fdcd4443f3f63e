import type { EditorState } from '../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { listOutermost } from '../../layers/layerTree.ts'
import { placeLayers } from '../canvas/stage.ts'

/** All that are chosen, where the section's own layer is one of them. */
export function targetsOf({ layers, selectedLayerIds }: EditorState, own: Layer): Layer[] {
  const chosen = listOutermost(placeLayers(layers).tree, selectedLayerIds)
  return chosen.some(({ id }) => id === own.id) ? chosen : layers.filter(({ id }) => id === own.id)
}

/** In one write, and without a step. */
export function changeTargets(own: Layer, changesOf: (target: Layer) => Partial<Layer>): void {
  const state = useEditorStore.getState()
  state.updateLayers(targetsOf(state, own).map((target) => ({ id: target.id, changes: changesOf(target) })))
}
