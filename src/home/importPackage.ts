import { getWorkspaceRoot } from '../services/app/workspaceRoot.ts'
import { getLibraryService } from '../services/projectFolder/library/LibraryService.ts'

/** A whole project that was sent as one file becomes a project of the workspace; answers its folder. */
export async function importPackage(archiveName: string, archive: Uint8Array): Promise<string> {
  const { importHeskProject } = await import('../services/projectFolder/packages/projectPackage.ts')
  const { projectPath } = await importHeskProject({
    archive,
    archiveName,
    destination: { kind: 'workspace', workspaceRoot: await getWorkspaceRoot() },
    isProjectIdTaken: (id) => getLibraryService().getProject(id) !== null,
  })
  return projectPath
}
