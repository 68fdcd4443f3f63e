import type { DeepLinkAction, OpenedFileRequest } from '../../../../bridge/areas/app.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { getWorkspaceRoot } from '../../../services/app/workspaceRoot.ts'
import { foldName, storeFileFilename } from '../../../services/projectFolder/fileNames.ts'
import { getLibraryService } from '../../../services/projectFolder/library/LibraryService.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'
import { projectStarted } from '../../startup/projectStart.ts'
import { fileDialogs } from './fileDialogs.ts'
import { filePorts } from './filePorts.ts'
import { openProjectAt } from './openProject.ts'
import { messageOf } from './saveProgress.ts'

const nameOf = (path: string) => path.split(/[\\/]/).at(-1) ?? path
const plain = (path: string) => foldName(path.replaceAll('\\', '/'))

async function openInProject(projectPath: string, filePath: string): Promise<void> {
  const { projectPath: openPath } = getProjectFileService()
  if ((openPath === null || plain(openPath) !== plain(projectPath)) && !(await openProjectAt(projectPath))) return
  const state = useEditorStore.getState()
  const wanted = plain(filePath)
  const file = state.files.find((one) => plain(`${projectPath}/files/${storeFileFilename(one)}`) === wanted)
  // The project's own document means the project.
  if (file) await state.setActiveFile(file.id)
  state.setEditorMode('design')
}

/** As a new project of the workspace, then opened. */
async function importPackage(path: string): Promise<void> {
  const archive = await globalThis.desktopAPI!.fs.readDroppedFile(path)
  if (!archive) throw new Error('it could not be read')
  const { importHeskProject } = await import('../../../services/projectFolder/packages/projectPackage.ts')
  const { projectPath, projectName } = await importHeskProject({
    archive,
    archiveName: nameOf(path),
    destination: { kind: 'workspace', workspaceRoot: await getWorkspaceRoot() },
    isProjectIdTaken: (id) => getLibraryService().getProject(id) !== null,
  })
  if (await openProjectAt(projectPath)) toastService.success(`"${projectName}" is now one of your projects`)
}

async function openPackage(path: string): Promise<void> {
  if (filePorts().ImportProjectDialog) fileDialogs.open({ kind: 'import-project', path })
  else await importPackage(path)
}

async function openFile({ filePath, projectPath, isZip }: OpenedFileRequest): Promise<void> {
  if (projectPath) await openInProject(projectPath, filePath)
  else if (isZip) await openPackage(filePath)
  else throw new Error('it lies outside of any project. Open the project that it came from')
}

/** After the project of the last session, or that would take its place. */
const opening = (path: string, open: () => Promise<void>) =>
  void projectStarted()
    .then(open)
    .catch((error: unknown) => {
      console.error('[openArrived]', error)
      toastService.error(`"${nameOf(path)}" can't be opened: ${messageOf(error)}.`)
    })

function openLink(link: DeepLinkAction): void {
  if (link.action === 'open') toastService.info("This version can't open items of the catalogue yet.")
}

/** Files and links that the system hands over. Answers the function that ends it. */
export function receiveArrivals(): () => void {
  const api = globalThis.desktopAPI
  const ends = [
    api?.onOpenHeskFile?.((request) => opening(request.filePath, () => openFile(request))),
    api?.onOpenHeskProject?.((path) => opening(path, () => openPackage(path))),
    api?.onDeepLink?.(openLink),
  ]
  return () => ends.forEach((end) => end?.())
}
