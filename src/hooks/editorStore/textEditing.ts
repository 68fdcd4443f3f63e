import type { EditorState } from './state.ts'

/** Fields of the text editing and canvas slices, which may not be there. */
interface TextEditing {
  isTextEditing?: boolean
  textEditTargetId?: string | null
  editingLayerIds?: ReadonlySet<string>
}
export const textEditTarget = (state: EditorState): string | null => {
  const { isTextEditing, textEditTargetId } = state as TextEditing
  return isTextEditing ? (textEditTargetId ?? null) : null
}

/** Another layer was chosen: the text that was being edited is left. */
export function withoutTextEditing(state: EditorState): Partial<EditorState> {
  const target = textEditTarget(state)
  if (!target) return {}
  const { editingLayerIds } = state as TextEditing
  const others = editingLayerIds && new Set([...editingLayerIds].filter((id) => id !== target))
  const ended: TextEditing = {
    isTextEditing: false,
    textEditTargetId: null,
    ...(others && { editingLayerIds: others }),
  }
  return ended as Partial<EditorState>
}
