import { createProjectIn } from '../../projects/files/workspaceProjects.ts'
import { projectStarted } from '../../projects/projectStart.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { showsImportSheet } from './importRequest.ts'

/**
 * On Home, where no project is open, one is made and named after what is imported. Called once the file has been read:
 * whoever cancels, or has a damaged file, is left with no empty project.
 */
export async function prepareImportProject(name: string): Promise<void> {
  await projectStarted()
  if (showsImportSheet() && hasHost() && !getCurrentProjectService()) await createProjectIn(name)
}
