import { confirmService } from './confirmService.ts'

const sharedFilesKey = 'shareStandaloneHesk.lastDirectory'
function rememberedFolder(folderKey: string): string | null {
  try {
    return localStorage.getItem(folderKey)
  } catch {
    return null
  }
}
export function rememberFolderOf(path: string, folderKey = sharedFilesKey): void {
  const at = Math.max(path.lastIndexOf('/'), path.lastIndexOf('\\'))
  if (at <= 0) return
  try {
    localStorage.setItem(folderKey, path.slice(0, at))
  } catch {
    // The next dialog starts elsewhere.
  }
}

interface SaveQuestion {
  title: string
  name: string
  /** What the file is, for the list of file types. */
  kind: string
  ending: string
  /** Under which the last folder of such files is remembered. */
  folderKey?: string
}
/** Asks the host's person for a place outside the project, first where the last file went. Null when cancelled. */
export async function askWhereToSave({ title, name, kind, ending, folderKey }: SaveQuestion): Promise<string | null> {
  const api = globalThis.desktopAPI!
  const folder = rememberedFolder(folderKey ?? sharedFilesKey)
  const { canceled, filePath } = await api.showSaveDialog({
    title,
    defaultPath: folder ? `${folder}/${name}` : name,
    filters: [{ name: kind, extensions: [ending] }],
  })
  if (canceled || !filePath) return null
  if (filePath.toLowerCase().endsWith(`.${ending}`)) return filePath
  // Not every system's dialog adds it, and without it nothing opens the file.
  const whole = `${filePath}.${ending}`
  if (!(await api.fs.exists(whole))) return whole
  const body = `${whole} is there already.`
  return (await confirmService.confirm({ title: 'Replace this file?', body, confirmLabel: 'Replace' })) ? whole : null
}
