import { folderState } from '../hooks/projectFolder/folderState.ts'
import { projectFolderOperations, type ProjectFolderContextValue } from '../hooks/projectFolder/useProjectFolderV2.tsx'

export type ProjectFolder = ProjectFolderContextValue
/** The window's one project as it is now, for commands; screens follow it with `useProjectFolderContext`. */
export const projectFolder = (): ProjectFolder => ({ ...folderState.getState(), ...projectFolderOperations })
