import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { isTextLayer } from '../../../renderer/text/textLayout.ts'
import type { Layer, TextRecord } from '../../../layers/layer.ts'
import { isTypedOnSlide } from './textBox.ts'

interface Session {
  layerId: string
  /** Null for a text that didn't exist before. */
  before: TextRecord | null
}
let session: Session | null = null
let newLayerId: string | null = null

/** Puts a text on the slide and the cursor into it. Both become one step when the typing ends. */
export function beginNewText(layer: Layer): void {
  const state = useEditorStore.getState()
  newLayerId = layer.id
  state.setLayers([...state.layers, layer])
  state.beginTextEdit(layer.id)
}

const isEmpty = ({ text }: Layer): boolean => {
  const content = text?.content
  if (typeof content !== 'object' || !('literal' in content)) return !content
  const { literal } = content
  const texts: object = typeof literal['values'] === 'object' ? literal['values'] : literal
  return Object.values(texts).every((words) => !String(words).trim())
}

/** The words of an edit are written while it runs; the step that takes them back is recorded here, once. */
function finish({ layerId, before }: Session): void {
  const state = useEditorStore.getState()
  const layer = state.layers.find(({ id }) => id === layerId)
  if (!layer) return
  // A box without words can't be seen, so nobody would ever find it again.
  if (!before && isEmpty(layer)) state.setLayers(state.layers.filter((one) => one !== layer))
  else if (layer.text !== before) state.pushHistory(true)
}

function follow({ textEditTargetId: target, layers }: EditorState): void {
  // Its slide was left, or somebody deleted it.
  if (target && !layers.some(({ id }) => id === target)) return useEditorStore.getState().endTextEdit()
  if (target === (session?.layerId ?? null)) return
  const ended = session
  const text = target ? layers.find(({ id }) => id === target)?.text : undefined
  session = target && text ? { layerId: target, before: target === newLayerId ? null : text } : null
  newLayerId = null
  if (ended) finish(ended)
  // The field shows the words: drawn below it as well, they would stand there twice.
  const layer = layers.find(({ id }) => id === target)
  if (!layer || useEditorStore.getState().editingLayerIds.has(layer.id)) return
  if (!(isTextLayer(layer) && isTypedOnSlide(layer))) useEditorStore.getState().beginEditingLayer(layer.id)
}

/** However an edit ends (Escape, a press elsewhere, another slide), what was typed becomes an undo step. */
export function watchTextEdits(): () => void {
  const stop = useEditorStore.subscribe(follow)
  return () => {
    useEditorStore.getState().endTextEdit()
    stop()
  }
}
