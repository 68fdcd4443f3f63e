import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { layerUnder, type Press } from '../canvasInput.ts'
import { looksOf } from '../livePreviews.ts'

/** Shows how a button looks next, as the audience will see it: each press goes on to its next state. */
export const pressInteract: Press = (input, press) => {
  const state = useEditorStore.getState()
  const hit = layerUnder(input, press)
  const names = hit ? Object.keys(looksOf(hit)) : []
  const shown = state.previewLayerState?.layerId === hit?.id ? state.previewLayerState : null
  const next = names[shown ? names.indexOf(shown.state) + 1 : 0]
  state.setPreviewLayerState(hit && next ? { layerId: hit.id, state: next } : null)
  return null
}

/** Back in the editor, layers look as they are. */
export const watchInteracting = (): (() => void) =>
  useEditorStore.subscribe((state, before) => {
    if (before.interactionMode === 'interact' && state.interactionMode !== 'interact' && state.previewLayerState)
      state.setPreviewLayerState(null)
  })
