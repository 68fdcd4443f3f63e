import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { textBoxInsets, isTextLayer } from '../../../renderer/text/textLayout.ts'
import { LayerFrames } from './LayerFrames.tsx'

/** The one chosen text that keeps its words away from its edges. */
function insetText({ layers, selectedLayerIds, editingLayerIds }: EditorState): string | null {
  const [id] = selectedLayerIds
  const layer = selectedLayerIds.length === 1 ? layers.find((one) => one.id === id) : undefined
  if (!layer || !isTextLayer(layer) || editingLayerIds.has(layer.id)) return null
  const { top, right, bottom, left } = textBoxInsets(layer).inset
  return top || right || bottom || left ? layer.id : null
}

export function TextInset() {
  const id = useEditorStore(insetText)
  const layer = useEditorStore((state) => state.layers.find((one) => one.id === id))
  const zoom = useEditorStore((state) => state.cameraZoom)
  if (!layer || !isTextLayer(layer)) return null
  const { top, right, bottom, left } = textBoxInsets(layer).inset
  const inset = [top, right, bottom, left].map((side) => `${Math.max(0, side) * zoom}px`).join(' ')
  return (
    <LayerFrames layerIds={[layer.id]} mark="data-text-inset-overlay">
      <div style={{ position: 'absolute', inset, border: '1px dashed rgba(38, 198, 218, 0.85)' }} />
    </LayerFrames>
  )
}
