import {
  executeProjectCreation,
  type CreationResult,
  type FileCreationDeps,
} from '../../hooks/projectFolder/createHeskFile.ts'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import { creationDeps } from '../../hooks/projectFolder/useCreateHeskFile.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { getWorkspaceRoot, requireWorkspace } from '../../services/app/workspaceRoot.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { projectFolder } from '../projectFolder.ts'

/** Where new projects go: the workspace, also before the person has chosen one. A page alone has its own storage. */
export async function creationPlace(): Promise<{ root: string; deps: FileCreationDeps }> {
  const root = hasHost() ? await getWorkspaceRoot() : ''
  return { root, deps: creationDeps(projectFolder(), root) }
}

export async function createProjectIn(name: string, parentDir?: string): Promise<CreationResult> {
  if (!parentDir) await requireWorkspace()
  const { root, deps } = await creationPlace()
  return executeProjectCreation(name, root, deps, parentDir ? { parentDir } : {})
}

/** On the disk, where the program can reach it: what a browser keeps for a page can be cleared with its data. */
export async function createFirstProject(name: string): Promise<ProjectService | null> {
  if (!hasHost()) return projectFolder().createNewProject(name)
  await createProjectIn(name)
  return folderState.getState().projectService
}

/** The project that is open, unless it is only the first one that nobody has named. */
export function openNamedProject(): { id: string; name: string } | null {
  const { project } = projectFolder()
  return project && !['Untitled', 'Untitled Project'].includes(project.name) ? project : null
}
