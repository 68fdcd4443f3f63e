import { useCallback } from 'react'
import type { Size } from '../../layers/mask.ts'
import { getLibraryPath } from '../../services/app/config.ts'
import type { FileKind } from '../../model/records.ts'
import { createWorkspaceProject } from '../../services/projectFolder/project/libraryFolderService.ts'
import { useEditorStore } from '../useEditorStore.ts'
import {
  applyNewFileTheme,
  executeFileCreation,
  libraryPathOrEmpty,
  type FileCreationDeps,
  type FileCreationResult,
  type FileTarget,
} from './createHeskFile.ts'
import { useProjectFolderContext, type ProjectFolderContextValue } from './useProjectFolderV2.tsx'

/** What creating files and projects needs of this window. */
export const creationDeps = (folder: ProjectFolderContextValue, libraryPath: string): FileCreationDeps => ({
  closeProject: folder.closeProject,
  openProjectByDesktopPath: folder.openProjectByDesktopPath,
  enableAutoSync: folder.enableAutoSync,
  createProjectFolder: (name) => createWorkspaceProject(libraryPath, name),
  setCurrentProjectName: (currentProjectName) => useEditorStore.setState({ currentProjectName }),
  setEditorMode: (mode) => useEditorStore.getState().setEditorMode(mode),
  addFileToProject: (_projectId, { name, fileType, size }) => {
    const targetMode = fileType === 'document' ? 'document' : 'design'
    const fileId = useEditorStore.getState().addFile(name, fileType, size, { designRole: 'title', targetMode })
    return { fileId }
  },
})

/** Creates a file where it was asked for, and gives it its theme. */
export function useCreateHeskFile() {
  const folder = useProjectFolderContext()
  return useCallback(
    async (
      name: string,
      fileType: FileKind,
      size: Size,
      themeId?: string | null,
      target?: FileTarget,
      tag = 'useCreateHeskFile',
    ): Promise<FileCreationResult> => {
      const libraryPath = libraryPathOrEmpty(await getLibraryPath())
      const deps = creationDeps(folder, libraryPath)
      const result = await executeFileCreation(name, libraryPath, { fileType, size }, deps, {
        ...(target && { target }),
      })
      await applyNewFileTheme(themeId, tag)
      return result
    },
    [folder],
  )
}
