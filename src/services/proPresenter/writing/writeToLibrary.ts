import { download } from '../../app/download.ts'
import { bytesOf } from './mediaStores.ts'

export interface LibrarySaveResult {
  success: boolean
  message: string
}

export const pathInFolder = (folder: string, filename: string): string => `${folder.replace(/[\\/]$/, '')}/${filename}`

/** A free name beside one that is taken. */
export async function stampedName(folder: string, filename: string): Promise<string> {
  const time = new Date().toISOString().replace(/[:.]/g, '-').slice(0, 19)
  for (let count = 1; ; count++) {
    const name = filename.replace(/(\.[^.]*)?$/, `_${time}${count > 1 ? `-${count}` : ''}$1`)
    if (!(await globalThis.desktopAPI!.proPresenter.pathExists(pathInFolder(folder, name)))) return name
  }
}

/** Whole or not at all, and over a file that is there only when that is asked for. */
export async function writeToProPresenterLibrary(
  content: Blob,
  filename: string,
  folder: string,
  { overwrite = false } = {},
): Promise<LibrarySaveResult> {
  const files = globalThis.desktopAPI?.proPresenter
  if (!files) {
    download(content, filename)
    return { success: true, message: 'Downloaded file — drag it into ProPresenter manually.' }
  }
  const bytes = await bytesOf(content)
  const isTaken = !overwrite && (await files.pathExists(pathInFolder(folder, filename)))
  const name = isTaken ? await stampedName(folder, filename) : filename
  await files.writeFile(pathInFolder(folder, name), bytes)
  const message = isTaken
    ? `Saved as "${name}" (original name already existed).`
    : `Saved to ProPresenter library as "${name}".`
  return { success: true, message }
}
