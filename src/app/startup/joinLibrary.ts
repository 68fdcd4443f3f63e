import { joinAssetPorts } from '../../services/projectFolder/assets/assetPorts.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { joinProjectPorts } from '../../services/projectFolder/project/projectPorts.ts'

/** Projects and media then find what lies in other folders of the workspace. */
export function joinLibrary(): void {
  const library = getLibraryService()
  joinProjectPorts({ sharedProjectForPath: library.sharedProjectForPath })
  joinAssetPorts({ projectFolder: (projectId) => library.getProject(projectId)?.folderPath ?? null })
}
