import { runAsTask } from '../hooks/runAsTask.ts'
import { getWorkspaceRoot, requireWorkspace } from '../services/app/workspaceRoot.ts'
import { getLibraryService } from '../services/projectFolder/library/LibraryService.ts'
import { lastSegment } from '../services/projectFolder/library/folderPaths.ts'
import type { ProjectImportResult } from '../services/projectFolder/packages/projectPackage.ts'

interface Unpacking {
  archivePath: string
  /** Null: the workspace. */
  folderPath: string | null
  onProgress: (detail: string, percent: number) => void
  signal: AbortSignal
}
/** A whole project that was sent as one file becomes a project here. Cancelled or failed, it leaves nothing. */
export async function unpackProject({ archivePath, folderPath, ...work }: Unpacking): Promise<ProjectImportResult> {
  if (!folderPath) await requireWorkspace()
  const { importHeskProject } = await import('../services/projectFolder/packages/projectPackage.ts')
  return importHeskProject({
    archive: archivePath,
    archiveName: lastSegment(archivePath),
    destination: folderPath
      ? { kind: 'folder', folderPath }
      : { kind: 'workspace', workspaceRoot: await getWorkspaceRoot() },
    isProjectIdTaken: (projectId) => getLibraryService().getProject(projectId) !== null,
    ...work,
  })
}

/** Into the workspace, beside the user's work. Answers the project's folder; null when cancelled. */
export const importProjectArchiveToWorkspace = (archiveName: string, archivePath: string): Promise<string | null> =>
  runAsTask({ kind: 'download', label: `Import ${archiveName}` }, async (work) => {
    const { projectPath } = await unpackProject({ archivePath, folderPath: null, ...work })
    return projectPath
  })
