import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { executeProjectCreation, libraryPathOrEmpty } from '../../hooks/projectFolder/createHeskFile.ts'
import { creationDeps } from '../../hooks/projectFolder/useCreateHeskFile.ts'
import {
  projectFolderOperations,
  type ProjectFolderContextValue,
} from '../../hooks/projectFolder/useProjectFolderV2.tsx'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getLibraryPath } from '../../services/app/config.ts'
import { resolveFontBytes } from '../../services/fonts/fontBytes.ts'
import type { ResolveProjectionFont } from '../../services/fonts/sharedFileFonts.ts'
import { createProjectAssetReader, packageStandaloneFileWithFonts } from '../../services/fonts/standaloneShare.ts'
import { joinAssetPorts } from '../../services/projectFolder/assets/assetPorts.ts'
import { fileNameForName, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import type { HeskFile } from '../../services/projectFolder/model/records.ts'
import { buildStandaloneSharePackage } from '../../services/projectFolder/packages/sharePackage.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { joinProjectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { filePorts } from '../frame/files/filePorts.ts'
import { projectFolder, type ProjectFolder } from '../projectFolder.ts'

const operations: Partial<ProjectFolder> = {
  ...(projectFolderOperations as unknown as Partial<ProjectFolder>),
  async closeProject() {
    // After a failed save the commands have asked already.
    const isAsked = useEditorStore.getState().saveStatus === 'error'
    await projectFolderOperations.closeProject({ mayLoseChanges: isAsked })
  },
}
function follow(): void {
  const state = folderState.getState()
  projectFolder.join(state as unknown as Partial<ProjectFolder>)
  globalThis.__projectFolder = { ...state, ...projectFolderOperations }
}

async function createProject(name: string, parentDir?: string) {
  const libraryPath = libraryPathOrEmpty(await getLibraryPath())
  const folder = projectFolderOperations as ProjectFolderContextValue
  const options = parentDir === undefined ? {} : { parentDir }
  const { path } = await executeProjectCreation(name, libraryPath, creationDeps(folder, libraryPath), options)
  return { name, path }
}

/** One file with everything that it needs on another computer. */
async function packageFile(fileId: string) {
  await useEditorStore.getState().flushAutoSaveNow()
  const service = getProjectFileService()
  const listed = useEditorStore.getState().files.find((one) => one.id === fileId)
  const file = listed && (await service.readFile<HeskFile>(storeFileFilename(listed)))
  if (!file) return null
  const readAsset = createProjectAssetReader({ projectPath: service.projectPath, readSettings: service.readSettings })
  const resolveFont: ResolveProjectionFont = async ({ family, weight, style }) =>
    (await resolveFontBytes(family, weight, style))?.bytes ?? null
  const blob = await packageStandaloneFileWithFonts({ file, readAsset, resolveFont }, buildStandaloneSharePackage)
  return { blob, suggestedFilename: fileNameForName(file.name) }
}

/** Gives the frame the window's project. */
export function joinProject(): void {
  projectFolder.join(operations)
  follow()
  folderState.subscribe(follow)
  filePorts.join({ createProject, packageFile })
  const library = getLibraryService()
  joinProjectPorts({ sharedProjectForPath: library.sharedProjectForPath })
  joinAssetPorts({ projectFolder: (projectId) => library.getProject(projectId)?.folderPath ?? null })
}
