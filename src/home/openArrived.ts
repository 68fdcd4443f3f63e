import type { DeepLinkAction, OpenedFileRequest } from '../../bridge/areas/app.ts'
import { fileDialogs } from '../projects/files/fileDialogs.ts'
import { filePorts } from '../projects/files/filePorts.ts'
import { openProjectFile } from '../projects/files/openProjectFile.ts'
import { projectStarted } from '../projects/projectStart.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { toastService } from '../services/app/toastService.ts'
import { foldName } from '../services/projectFolder/fileNames.ts'
import { lastSegment } from '../services/projectFolder/library/folderPaths.ts'
import { handleLooseFileOpen } from './openLooseFiles.ts'

export async function openInProject(projectPath: string, filePath: string): Promise<void> {
  const file = await openProjectFile(projectPath, filePath)
  // The project's own document means the project.
  if (file !== false) useEditorStore.getState().setEditorMode(file?.fileType === 'document' ? 'document' : 'design')
  const name = lastSegment(filePath)
  if (file === null && foldName(name) !== 'project.hesk')
    toastService.error(`Couldn't open "${name}" — it isn't in the loaded project.`)
}

const openFile = ({ filePath, projectPath }: OpenedFileRequest): Promise<void> =>
  projectPath ? openInProject(projectPath, filePath) : handleLooseFileOpen([filePath], { via: 'finder' })

async function openPackage(path: string): Promise<void> {
  if (filePorts().ImportProjectDialog) fileDialogs.open({ kind: 'import-project', path })
  else await handleLooseFileOpen([path], { via: 'finder' })
}

let arrivals: Promise<unknown> = Promise.resolve()
/**
 * After the project of the last session, which would take its place, and one after the other: while one arrival opens
 * its project, the next would find none.
 */
function opening(open: () => Promise<void>): void {
  arrivals = arrivals
    .then(projectStarted)
    .then(open)
    .catch((error: unknown) => {
      console.error('[openArrived]', error)
      toastService.error(`The file can't be opened: ${error instanceof Error ? error.message : String(error)}`)
    })
}

function openLink(link: DeepLinkAction): void {
  if (link.action !== 'open') return
  // Its download holds up no file.
  opening(async () => void (await import('../hooks/packs/packHydration.ts')).installPackFromDeepLink(link.slug))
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
