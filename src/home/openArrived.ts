import type { DeepLinkAction, OpenedFileRequest } from '../../bridge/areas/app.ts'
import { fileDialogs, filePorts, openProjectFile, projectStarted } from '../app/index.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { toastService } from '../services/app/toastService.ts'
import { handleLooseFileOpen } from './openLooseFiles.ts'

async function openInProject(projectPath: string, filePath: string): Promise<void> {
  // The project's own document means the project.
  if ((await openProjectFile(projectPath, filePath)) !== false) useEditorStore.getState().setEditorMode('design')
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
  if (link.action !== 'open') return
  opening(async () => (await import('../hooks/packs/packHydration.ts')).installPackFromDeepLink(link.slug))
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
