import { download } from '../services/app/download.ts'
import { hasHost } from '../services/app/hasHost.ts'
import { toastService } from '../services/app/toastService.ts'
import { toSafeFileName } from '../services/projectFolder/fileNames.ts'
import { lastSegment } from '../services/projectFolder/library/folderPaths.ts'

/** Where an export goes. */
export interface SaveTarget {
  /** Empty where the page can only offer a download. */
  directory: string
  filename: string
  displayPath: string
}

/** The project's own folder for documents where there is a project, else the person's downloads. */
export async function resolvePdfSaveTarget(projectPath: string | null, name: string): Promise<SaveTarget> {
  const filename = toSafeFileName(name, 'export')
  if (!hasHost()) return { directory: '', filename, displayPath: 'Browser download' }
  const api = globalThis.desktopAPI!
  // A project on a drive that can only be read takes nothing.
  const own = projectPath ? await api.resolveProjectExportsPdfDir(projectPath).catch(() => null) : null
  if (own) return { directory: own, filename, displayPath: 'exports/pdf/' }
  return { directory: await api.getDownloadsDir(), filename, displayPath: 'Downloads/' }
}

/** Asks for another place; the one given when the person cancels. */
export async function changeSaveTarget(target: SaveTarget): Promise<SaveTarget> {
  const picked = await globalThis.desktopAPI!.pickSaveLocation({
    defaultDirectory: target.directory,
    defaultFilename: target.filename,
  })
  if (!picked) return target
  const ending = /\.[a-z]+$/i.exec(target.filename)?.[0] ?? ''
  // Not every system's dialog adds it, and without it nothing opens the file.
  const isWhole = picked.filename.toLowerCase().endsWith(ending)
  const filename = isWhole ? picked.filename : picked.filename + ending
  return { directory: picked.directory, filename, displayPath: `${lastSegment(picked.directory)}/` }
}

export interface WrittenFile {
  finalPath: string
  finalFilename: string
}
/** Never over a file that is there: it gets a number. */
export async function writeExportedPdf(target: SaveTarget, data: Blob | Uint8Array): Promise<WrittenFile> {
  if (!hasHost()) throw new Error('writeExportedPdf: needs the desktop bridge')
  const bytes = data instanceof Blob ? new Uint8Array(await data.arrayBuffer()) : data
  return globalThis.desktopAPI!.writeFileToDir({ directory: target.directory, filename: target.filename, bytes })
}

export function tellSaved({ finalPath, finalFilename }: WrittenFile): void {
  const onClick = () => void globalThis.desktopAPI!.showItemInFolder(finalPath).catch(() => {})
  toastService.successWithAction(`Saved "${finalFilename}"`, { label: 'Show', onClick })
}

/** Writes or downloads it, as the place allows, and tells the person. */
export async function saveExport(target: SaveTarget, data: Blob): Promise<void> {
  if (target.directory) return tellSaved(await writeExportedPdf(target, data))
  download(data, target.filename)
  toastService.success(`Downloaded "${target.filename}"`)
}
