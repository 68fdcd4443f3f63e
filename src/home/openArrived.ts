import type { DeepLinkAction, OpenedFileRequest } from '../../bridge/areas/app.ts'
import { fileDialogs, filePorts, openProjectAt, projectStarted } from '../app/index.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { toastService } from '../services/app/toastService.ts'
import { foldName, storeFileFilename } from '../services/projectFolder/fileNames.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { handleLooseFileOpen } from './openLooseFiles.ts'

const plain = (path: string) => foldName(path.replaceAll('\\', '/'))

async function openInProject(projectPath: string, filePath: string): Promise<void> {
  const { projectPath: openPath } = getProjectFileService()
  const isOpen = openPath !== null && plain(openPath) === plain(projectPath)
  if (!isOpen && !(await openProjectAt(projectPath))) return
  const state = useEditorStore.getState()
  const wanted = plain(filePath)
  const file = state.files.find((one) => plain(`${projectPath}/files/${storeFileFilename(one)}`) === wanted)
  // The project's own document means the project.
  if (file) await state.setActiveFile(file.id)
  state.setEditorMode('design')
}

const openFile = ({ filePath, projectPath }: OpenedFileRequest): Promise<void> =>
  projectPath ? openInProject(projectPath, filePath) : handleLooseFileOpen([filePath], { via: 'finder' })

async function openPackage(path: string): Promise<void> {
  if (filePorts().ImportProjectDialog) fileDialogs.open({ kind: 'import-project', path })
  else await handleLooseFileOpen([path], { via: 'finder' })
}

/** After the project of the last session, which would take its place. */
const opening = (open: () => Promise<void>) =>
  void projectStarted()
    .then(open)
    .catch((error: unknown) => {
      console.error('[openArrived]', error)
      toastService.error(`The file can't be opened: ${error instanceof Error ? error.message : String(error)}`)
    })

function openLink(link: DeepLinkAction): void {
  if (link.action === 'open') toastService.info("This version can't open items of the catalogue yet.")
}

/** Files and links that the system hands over. Answers the function that ends it. */
export function receiveArrivals(): () => void {
  const api = globalThis.desktopAPI
  const ends = [
    api?.onOpenHeskFile?.((request) => opening(() => openFile(request))),
    api?.onOpenHeskProject?.((path) => opening(() => openPackage(path))),
    api?.onDeepLink?.(openLink),
  ]
  return () => ends.forEach((end) => end?.())
}
