import { useShallow } from 'zustand/react/shallow'
import { hasWords } from '../../../content/pour/carryText.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { LayerFrames } from './LayerFrames.tsx'

const emptyTextIds = ({ layers, editingLayerIds, templatePreviewMode }: EditorState): string[] =>
  templatePreviewMode
    ? []
    : layers
        .filter((layer) => layer.type === 'text' && layer.visible && !hasWords(layer) && !editingLayerIds.has(layer.id))
        .map(({ id }) => id)

const LayerName = ({ layerId }: { layerId: string }) =>
  useEditorStore((state) => state.layers.find(({ id }) => id === layerId)?.name)

/** Where a template wants words: without this, nobody would find a text that has none yet. Never a part of the slide. */
export const EmptyTexts = () =>
  useEditorStore(useShallow(emptyTextIds)).map((id) => (
    <LayerFrames key={id} layerIds={[id]} mark="data-empty-text" className="empty-text">
      <LayerName layerId={id} />
    </LayerFrames>
  ))
