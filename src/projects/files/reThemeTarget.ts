import { isInOpenProject } from '../../hooks/deck/openProjectFiles.ts'
import type { EditorState } from '../../hooks/editorStore/state.ts'

interface ConsoleFields {
  ovcActivePresentationFileId?: string | null
  ovcActivePresentationFilePath?: string | null
  ovcActivePresentationFile?: { name?: string } | null
}
export interface ReThemeTarget {
  fileId: string
  name: string
  disabledReason?: string
}

/** The presentation that is being presented, when a theme can be put on it. */
export function reThemeTarget(state: EditorState): ReThemeTarget | null {
  const { ovcActivePresentationFileId: fileId, ovcActivePresentationFile: shown, ...rest } = state as ConsoleFields
  if (state.editorMode !== 'control' || !fileId) return null
  const file = state.files.find(({ id }) => id === fileId)
  if (file && isInOpenProject(rest.ovcActivePresentationFilePath)) return { fileId, name: file.name }
  return {
    fileId,
    name: shown?.name || 'this presentation',
    disabledReason: 'Open this presentation in Design at least once, then it can be re-themed from Control.',
  }
}
