import { resolveEditorThemeId } from '../../hooks/editorStore/editorTheme.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'

/** The theme and the formats that a new slide of the open file takes; the format on the canvas first. */
export function openFileChoice(state: EditorState): { themeId: string | null; formatIds: string[] } {
  const formatIds = [state.activeFormatId, ...state.availableFormats.map(({ id }) => id)].map(normalizeFormatId)
  return { themeId: resolveEditorThemeId(state) ?? null, formatIds: [...new Set(formatIds)] }
}
