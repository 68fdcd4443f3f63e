import type { FolderEntry } from '../../../bridge/areas/files.ts'
import { readSettingsFile, settingsPathOf, writeSettingsFile } from '../app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../app/workspaceRoot.ts'
import { mediaKindOfName } from '../projectFolder/assets/mediaTypes.ts'
import { isJunkName } from '../projectFolder/junkNames.ts'
import { isRecord } from '../../model/equality.ts'
import { randomBase36 } from '../../model/ids.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { parseJson } from '../projectFolder/storage/readRecord.ts'

/** A folder anywhere on the disk whose pictures and clips the media library lists. */
export interface UserMediaFolder {
  id: string
  path: string
  name: string
  recursive: boolean
  addedAt: string
}
export interface FolderMediaItem {
  path: string
  name: string
  kind: 'image' | 'video'
  mtime: number
  size: number
}
type Folders = readonly UserMediaFolder[]

const fileName = 'mediaFolders.json'
const listeners = new Set<(folders: Folders) => void>()
let cached: Folders | null = null

/** Null for a file that holds something else. */
async function readFolders(): Promise<Folders | null> {
  const bytes = await readSettingsFile(fileName)
  if (!bytes) return []
  const stored = parseJson(bytes)
  if (!isRecord(stored) || !Array.isArray(stored.folders)) return null
  return stored.folders.filter(
    (folder): folder is UserMediaFolder => isRecord(folder) && typeof folder.path === 'string',
  )
}
export async function loadUserMediaFolders(): Promise<Folders> {
  cached ??= await readFolders()
  if (cached) return cached
  console.warn('[userMediaFoldersService] mediaFolders.json is malformed — using an empty list without overwriting.')
  return []
}
export function onUserMediaFoldersChanged(listener: (folders: Folders) => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
const tell = (folders: Folders) => Array.from(listeners).forEach((listener) => listener(folders))
onWorkspaceRootChanged(() => {
  cached = null
  void loadUserMediaFolders().then(tell, () => tell([]))
})

const change = (edit: (folders: Folders) => Folders): Promise<Folders> =>
  withKeyLock(fileName, async () => {
    const before = await readFolders()
    if (!before)
      throw new Error(`The list of media folders is damaged. Mend or delete ${await settingsPathOf(fileName)}.`)
    const folders = edit(before)
    if (folders !== before) await writeSettingsFile(fileName, { version: 1, folders })
    tell((cached = folders))
    return folders
  })

const withoutEnd = (path: string) => path.replace(/[\\/]+$/, '')
export async function addUserMediaFolder(path: string, { recursive = false } = {}): Promise<UserMediaFolder> {
  const isIt = (folder: UserMediaFolder) => withoutEnd(folder.path) === withoutEnd(path)
  const id = `mf_${Date.now().toString(36)}${randomBase36(6)}`
  const name = withoutEnd(path).split(/[\\/]/).pop() || path
  const added = { id, path, name, recursive, addedAt: new Date().toISOString() }
  return (await change((folders) => (folders.some(isIt) ? folders : [...folders, added]))).find(isIt)!
}
export const removeUserMediaFolder = (id: string): Promise<Folders> =>
  change((folders) => folders.filter((folder) => folder.id !== id))
export const setUserMediaFolderRecursive = (id: string, recursive: boolean): Promise<Folders> =>
  change((folders) => folders.map((folder) => (folder.id === id ? { ...folder, recursive } : folder)))

/** Links can lead in a circle, and somebody may pick a whole disk. */
const mostFolders = 2000

/** Those of the folder itself first. One that can't be read counts as empty. */
export async function listFolderMedia(
  readdir: (path: string) => Promise<FolderEntry[]>,
  folder: string,
  recursive: boolean,
): Promise<FolderMediaItem[]> {
  const [folders, items] = [[folder], [] as FolderMediaItem[]]
  for (const current of folders) {
    for (const { name, isDirectory, mtime, size } of await readdir(current).catch(() => [])) {
      if (name.startsWith('.') || isJunkName(name)) continue
      const [path, kind] = [`${withoutEnd(current)}/${name}`, mediaKindOfName(name)]
      if (isDirectory && recursive && folders.length < mostFolders) folders.push(path)
      else if (!isDirectory && kind) items.push({ path, name, kind, mtime, size })
    }
  }
  return items
}
