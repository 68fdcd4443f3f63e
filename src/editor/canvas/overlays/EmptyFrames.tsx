import { useShallow } from 'zustand/react/shallow'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { placeLayers } from '../stage.ts'
import { LayerFrames } from './LayerFrames.tsx'

function emptyFrameIds({ layers }: EditorState): string[] {
  const frames = layers.filter(({ type, visible }) => type === 'frame' && visible)
  return frames.filter(({ id }) => !placeLayers(layers).tree.childrenOf(id).length).map(({ id }) => id)
}

/** A frame draws nothing of its own: without this, an empty one could not be found again. */
export const EmptyFrames = () => (
  <LayerFrames layerIds={useEditorStore(useShallow(emptyFrameIds))} mark="data-empty-frame" className="empty-frame" />
)
