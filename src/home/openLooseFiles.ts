import { openProjectAtPath } from '../projects/files/openProject.ts'
import { ensureLibraryProject } from '../hooks/projectFolder/importTarget.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { audienceBase } from '../services/app/makerServices.ts'
import { toastService } from '../services/app/toastService.ts'
import { storeFileFilename } from '../services/projectFolder/fileNames.ts'
import { lastSegment } from '../services/projectFolder/library/folderPaths.ts'
import { ensureLibraryReady } from '../services/projectFolder/library/libraryReady.ts'
import { getProjectFileService } from '../services/projectFolder/project/ProjectFileService.ts'
import { importProjectArchiveToWorkspace } from './importPackage.ts'

interface LooseOpenRequest {
  /** "finder": the system's file manager handed them over. */
  via?: string
  targetProjectPath?: string
}
interface Opened {
  projectPath: string
  filename?: string
}

async function selectFile({ projectPath, filename }: Opened): Promise<void> {
  if (!(await openProjectAtPath(projectPath))) {
    toastService.error(`Failed to open "${lastSegment(projectPath)}"`)
    return
  }
  const state = useEditorStore.getState()
  const file = filename ? state.files.find((one) => storeFileFilename(one) === filename) : state.files[0]
  if (!file) return
  await state.setActiveFile(file.id, filename ? { diskFilename: filename } : {})
  state.setEditorMode(file.fileType === 'document' ? 'document' : 'design')
}

/** A project that was saved as one file with all of its pictures. */
async function openSingleFile(bytes: Uint8Array): Promise<Opened | null> {
  const { readProjectPackage } = await import('../services/projectFolder/packages/singleFilePackage.ts')
  const { openPackageData } = await import('../hooks/projectFolder/openPackageData.ts')
  const data = await readProjectPackage(new Blob([new Uint8Array(bytes)]))
  const isOpened = await openPackageData(data)
  return isOpened ? { projectPath: getProjectFileService().requireProject() } : null
}

/** Brings project files that travelled alone into a project, and opens the last of them there. */
export async function handleLooseFileOpen(paths: string[], request: LooseOpenRequest = {}): Promise<void> {
  const { pickLooseHeskDestination } = await import('../projects/looseFiles/looseHeskImport.ts')
  const { importLooseHeskBytes, isZip, readLooseHesk } = await import('../projects/looseFiles/openLooseHesks.ts')
  const { tellMissing } = await import('../projects/looseFiles/missingMedia.ts')
  await ensureLibraryReady()
  const libraryProjectPath = await ensureLibraryProject()
  const isChoosing = useEditorStore.getState().editorMode === 'projects'
  const openProjectPath = isChoosing ? null : getProjectFileService().projectPath
  const { via, targetProjectPath: explicitTargetPath } = request
  const missing: string[] = []
  let opened: Opened | null = null

  const openOne = async (path: string): Promise<Opened | null> => {
    const name = lastSegment(path)
    const read = async () => {
      const bytes = await readLooseHesk(path)
      if (!bytes) throw new Error(`Couldn't read "${name}"`)
      return bytes
    }
    // A whole project stays on the disk: with a few videos it is larger than a page can hold.
    const bytes = /\.heskproject$/i.test(name) ? null : await read()
    if (bytes && isZip(bytes)) {
      const { sniffPackage } = await import('../services/projectFolder/packages/sniffPackage.ts')
      if ((await sniffPackage(bytes)) === 'single-file') return openSingleFile(bytes)
    }
    const kind = !bytes ? 'heskproject' : isZip(bytes) ? 'zip' : 'json'
    const places = { explicitTargetPath, openProjectPath, libraryProjectPath }
    const destination = pickLooseHeskDestination({ kind, ...(via && { via }), ...places })
    if (!destination) {
      toastService.error(`Couldn't open "${name}" — set up your Library first`)
      return null
    }
    if (destination.kind === 'newProject') {
      const projectPath = await importProjectArchiveToWorkspace(name, path)
      return projectPath ? { projectPath } : null
    }
    const { ovToken: token, ovBaseUrl: baseUrl } = useEditorStore.getState()
    const organisation = token ? { token, baseUrl: baseUrl ?? audienceBase() } : undefined
    const results = await importLooseHeskBytes(path, bytes ?? (await read()), destination.projectPath, organisation)
    missing.push(...results.flatMap((result) => result.missing))
    return { projectPath: destination.projectPath, filename: results.at(-1)!.filename }
  }
  for (const path of paths) {
    try {
      opened = (await openOne(path)) ?? opened
    } catch (error) {
      const problem = (error instanceof Error && error.message) || 'Unknown error'
      toastService.error(`Failed to open "${lastSegment(path)}": ${problem}`)
    }
  }
  if (!opened) return
  await selectFile(opened)
  tellMissing(`Opened in ${lastSegment(opened.projectPath)}.`, missing)
}
