import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { download } from '../../../services/app/download.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { toProjectFolderName } from '../../../services/projectFolder/fileNames.ts'
import { generateUuid } from '../../../services/projectFolder/model/ids.ts'
import { projectFolder } from '../../projectFolder.ts'
import { askWhereToSave, rememberFolderOf } from './saveLocation.ts'
import { noProject } from './saveProject.ts'

type Report = (detail: string, percent: number) => void

/** Runs beside the user's work, who follows and can end it in the list of tasks. False when it was ended. */
async function asTask(label: string, work: (onProgress: Report, signal: AbortSignal) => Promise<unknown>) {
  const tasks = useEditorStore.getState()
  const id = generateUuid()
  const cancelling = new AbortController()
  const { signal } = cancelling
  tasks.registerTask({ id, kind: 'upload', label, progress: 0, cancel: () => cancelling.abort() })
  try {
    await work((detail, percent) => tasks.updateTask(id, { detail, progress: percent / 100 }), signal)
    tasks.completeTask(id)
    return true
  } catch (error) {
    if (signal.aborted) return false
    tasks.failTask(id, error instanceof Error ? error.message : String(error))
    throw error
  }
}

/** The whole project as one file, which another computer unpacks again. */
export async function exportPackage(): Promise<void> {
  const { project, saveAsHeskFile, exportAsHeskFile } = projectFolder()
  if (!project) return toastService.warning(noProject)
  const name = `${toProjectFolderName(project.name)}.heskproject`
  if (!hasHost()) {
    await asTask(`Export ${name}`, async (onProgress) => download((await exportAsHeskFile({ onProgress }))!, name))
    return toastService.success(`Downloaded "${name}"`)
  }
  const path = await askWhereToSave({ title: 'Export Package', name, kind: 'Hesk Project', ending: 'heskproject' })
  if (!path) return
  rememberFolderOf(path)
  const chosen = path.split(/[\\/]/).at(-1)!
  const pack = (onProgress: Report, signal: AbortSignal) => saveAsHeskFile(path, { onProgress, signal })
  if (!(await asTask(`Export ${chosen}`, pack))) return
  toastService.success(`Saved "${chosen}"`)
  await globalThis.desktopAPI!.showItemInFolder(path).catch(() => {})
}
