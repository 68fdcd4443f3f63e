import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import type { EditorState } from '../editorStore/state.ts'

/** The folder of the open project. */
export const resolveCurrentProjectPath = (state: EditorState): string | null =>
  (state as { currentProjectPath?: string | null }).currentProjectPath || getProjectFileService().projectPath || null
