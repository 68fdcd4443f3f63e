import { useState } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { isTextLayer, type TextLayer } from '../../../renderer/text/textLayout.ts'
import { LayerFrames } from '../overlays/LayerFrames.tsx'
import { CaretEditor } from './CaretEditor.tsx'
import { asTyped, isTypedOnSlide } from './textBox.ts'
import { TextField } from './TextField.tsx'

/** Words typed meanwhile must not take the caret away again. */
function Editor({ layer }: { layer: TextLayer }) {
  const [hasCaret, setHasCaret] = useState(false)
  if (!hasCaret && isTypedOnSlide(layer)) setHasCaret(true)
  if (hasCaret) return <CaretEditor layer={asTyped(layer)} />
  return (
    <>
      <LayerFrames layerIds={[layer.id]} mark="data-text-edit-frame" className="text-frame" />
      <TextField layer={layer} />
    </>
  )
}

/** Where the words of the text that is being edited are typed. */
export function TextEditing() {
  const layer = useEditorStore((state) => state.layers.find(({ id }) => id === state.textEditTargetId))
  return layer && isTextLayer(layer) ? <Editor key={layer.id} layer={layer} /> : null
}
