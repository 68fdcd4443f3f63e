import type { EditorState } from './state.ts'

export const textEditTarget = ({ isTextEditing, textEditTargetId }: EditorState): string | null =>
  isTextEditing ? textEditTargetId : null

/** Another layer was chosen: the text that was being edited is left. */
export function withoutTextEditing(state: EditorState): Partial<EditorState> {
  const target = textEditTarget(state)
  if (!target) return {}
  return {
    isTextEditing: false,
    textEditTargetId: null,
    textSelection: null,
    editingLayerIds: new Set([...state.editingLayerIds].filter((id) => id !== target)),
  }
}
