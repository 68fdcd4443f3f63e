import { useEditorStore } from '../hooks/useEditorStore.ts'
import { getWorkspaceRoot } from '../services/app/workspaceRoot.ts'
import { getLibraryService } from '../services/projectFolder/library/LibraryService.ts'
import { generateUuid } from '../services/projectFolder/model/ids.ts'

/** A whole project that was sent as one file becomes a project of the workspace. Answers its folder; null when cancelled. */
export async function importPackage(archiveName: string, archivePath: string): Promise<string | null> {
  const { importHeskProject } = await import('../services/projectFolder/packages/projectPackage.ts')
  const tasks = useEditorStore.getState()
  const id = generateUuid()
  const cancelling = new AbortController()
  const { signal } = cancelling
  tasks.registerTask({ id, kind: 'download', label: `Import ${archiveName}`, cancel: () => cancelling.abort() })
  try {
    const { projectPath } = await importHeskProject({
      archive: archivePath,
      archiveName,
      destination: { kind: 'workspace', workspaceRoot: await getWorkspaceRoot() },
      isProjectIdTaken: (projectId) => getLibraryService().getProject(projectId) !== null,
      onProgress: (detail, percent) => tasks.updateTask(id, { detail, progress: percent / 100 }),
      signal,
    })
    tasks.completeTask(id)
    return projectPath
  } catch (error) {
    if (signal.aborted) return null
    tasks.failTask(id, error instanceof Error ? error.message : String(error))
    throw error
  }
}
