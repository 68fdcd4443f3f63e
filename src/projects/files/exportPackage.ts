import { runAsTask } from '../../hooks/runAsTask.ts'
import { download } from '../../services/app/download.ts'
import { failureText } from '../../services/app/errorText.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import { toProjectFolderName } from '../../services/projectFolder/fileNames.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import { projectFolder } from '../projectFolder.ts'
import { askWhereToSave, rememberFolderOf } from '../../services/app/saveLocation.ts'
import { noProject } from './saveProject.ts'

/** The whole project as one file, which another computer unpacks again. */
export async function exportPackage(): Promise<void> {
  const { project, saveAsHeskFile, exportAsHeskFile } = projectFolder()
  if (!project) return toastService.warning(noProject)
  const name = `${toProjectFolderName(project.name)}.heskproject`
  if (!hasHost()) {
    const pack = async (work: object) => download((await exportAsHeskFile(work))!, name)
    await runAsTask({ kind: 'upload', label: `Export ${name}`, progress: 0 }, pack)
    return toastService.success(`Downloaded "${name}"`)
  }
  const path = await askWhereToSave({ title: 'Export Package', name, kind: 'Hesk Project', ending: 'heskproject' })
  if (!path) return
  rememberFolderOf(path)
  const chosen = lastSegment(path)
  const saved = await runAsTask({ kind: 'upload', label: `Export ${chosen}`, progress: 0 }, async (work) => {
    await saveAsHeskFile(path, work).catch((error: unknown) => {
      throw new Error(failureText(error), { cause: error })
    })
    return true
  })
  if (!saved) return
  toastService.success(`Saved "${chosen}"`)
  await globalThis.desktopAPI!.showItemInFolder(path).catch(() => {})
}
