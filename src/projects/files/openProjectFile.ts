import { adoptProjectFile } from '../../hooks/saving/projectFiles.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { toastService } from '../../services/app/toastService.ts'
import { foldName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import type { StoreFile } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { openProjectAtPath } from './openProject.ts'

const plain = (path: string) => foldName(path.replaceAll('\\', '/'))
const isOpen = (projectPath: string) => {
  const { projectPath: openPath } = getProjectFileService()
  return openPath !== null && plain(openPath) === plain(projectPath)
}

function findProjectFileIdForPath(filePath: string, files: readonly StoreFile[]): string | null {
  const { projectPath } = getProjectFileService()
  const isThere = (file: StoreFile) => plain(`${projectPath}/files/${storeFileFilename(file)}`) === plain(filePath)
  return files.find(isThere)?.id ?? null
}

/** False when the project can't be opened, or the person kept the one before; null when it has no such file. */
export async function openProjectFile(projectPath: string, filePath: string): Promise<StoreFile | null | false> {
  if (!isOpen(projectPath) && !(await openProjectAtPath(projectPath))) return false
  const { getState, setState } = useEditorStore
  const fileId = () => findProjectFileIdForPath(filePath, getState().files)
  if (!fileId()) {
    const arrived = await adoptProjectFile(getProjectFileService(), lastSegment(filePath), getState().files)
    if (arrived && findProjectFileIdForPath(filePath, [arrived]) && !fileId())
      saveState.withoutMarks(() => setState(({ files }) => ({ files: [...files, arrived] })))
  }
  const file = getState().files.find(({ id }) => id === fileId())
  if (file) await getState().setActiveFile(file.id)
  return file ?? null
}

/** Opens a presentation or document of the library. What went wrong, the person is told. */
export async function openLibraryFile({ origin, projectId, filePath, name }: LibraryFileEntry): Promise<boolean> {
  const project = getLibraryService().getProjectByOrigin(origin, projectId)
  if (!project) {
    toastService.error('Could not find this presentation in the library.')
    return false
  }
  try {
    const file = await openProjectFile(project.folderPath, filePath)
    if (file) useEditorStore.getState().setEditorMode(file.fileType === 'document' ? 'document' : 'design')
    else if (file === null) toastService.error(`Couldn't open "${name}" — it isn't in the loaded project.`)
    return Boolean(file)
  } catch (error) {
    console.error('[openLibraryFile] failed:', error)
    toastService.error('Failed to open presentation in Design.')
    return false
  }
}
