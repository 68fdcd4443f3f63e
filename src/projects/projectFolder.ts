import { folderState } from '../hooks/projectFolder/folderState.ts'
import { projectFolderOperations, type ProjectFolderContextValue } from '../hooks/projectFolder/useProjectFolderV2.tsx'
import { useEditorStore } from '../hooks/useEditorStore.ts'

/** The window's one project as it is now, for commands; screens follow it with `useProjectFolderContext`. */
export const projectFolder = (): ProjectFolderContextValue => ({
  ...folderState.getState(),
  hasUnsavedChanges: useEditorStore.getState().isDirty,
  ...projectFolderOperations,
})
