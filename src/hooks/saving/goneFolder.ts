import type { ProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'

/**
 * Renamed, moved, or on a drive that is no longer connected: a write would make a new folder in its old place, where
 * nobody looks for the words, and pass for a save.
 */
export async function refuseGoneFolder(service: ProjectFileService): Promise<void> {
  const project = service.getProjectBackend()
  if (await project.fileExists('project.hesk')) return
  // Some folders have lost their manifest only.
  if ((await project.listDirectory?.('files'))?.length) return
  throw new Error(`The project's folder is no longer at ${service.requireProject()}`)
}
