import { createProjectIn } from '../../projects/files/workspaceProjects.ts'
import { projectStarted } from '../../projects/projectStart.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { freeName, toProjectFolderName } from '../../services/projectFolder/fileNames.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { getProjectsPath, listFolder } from '../../services/projectFolder/project/workspaceFolders.ts'
import { showsImportSheet } from './importRequest.ts'

/**
 * On Home, where no project is open, one is made and named after what is imported. Called once the file has been read:
 * whoever cancels, or has a damaged file, is left with no empty project.
 */
export async function prepareImportProject(name: string): Promise<void> {
  await projectStarted()
  if (!showsImportSheet() || !hasHost() || getCurrentProjectService()) return
  const folders = await listFolder(getProjectsPath(await getWorkspaceRoot()))
  const wanted = toProjectFolderName(name)
  const free = freeName(
    wanted,
    folders.map((folder) => folder.name),
  )
  // The same file may have been imported before.
  await createProjectIn(free === wanted ? name : free)
}
