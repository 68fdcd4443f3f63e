import { WEB_PROJECTS_ROOT } from '../project/webProjects.ts'
import type { AssetManifest } from '../assets/assetRecords.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { isFolderPermitted } from './directoryHandleStore.ts'
import { orMissing, walkFolders } from './directoryHandles.ts'
import { FilesystemBackend } from './filesystemBackend.ts'
import { parseRecord, readRecord } from './readRecord.ts'

class PrivateStorageError extends Error {
  readonly code: 'NOT_FOUND' | 'NOT_FILE'
  constructor(code: 'NOT_FOUND' | 'NOT_FILE', message: string) {
    super(message)
    this.code = code
  }
}
export interface PrivateEntry {
  name: string
  path: string
  type: 'file' | 'directory'
  /** Bytes. */
  size?: number
  /** Milliseconds since the epoch. */
  lastModified?: number
}
export interface ProjectSyncResult {
  success: boolean
  filesCopied: number
  /** Bytes. */
  totalSize: number
  /** Milliseconds. */
  duration: number
  errors: string[]
}
type Progress = (message: string, percent: number) => void

const storageRoot = () => navigator.storage.getDirectory()

export async function listPrivateDirectory(path: string): Promise<PrivateEntry[]> {
  const folder = await walkFolders(await storageRoot(), path)
  if (!folder) throw new PrivateStorageError('NOT_FOUND', `Directory not found: ${path}`)
  const parent = path.split('/').filter(Boolean).join('/')
  const entries: PrivateEntry[] = []
  for await (const handle of folder.values()) {
    const entry = { name: handle.name, path: parent ? `${parent}/${handle.name}` : handle.name }
    if (handle.kind === 'directory') entries.push({ ...entry, type: 'directory' })
    else {
      const { size, lastModified } = await (handle as FileSystemFileHandle).getFile()
      entries.push({ ...entry, type: 'file', size, lastModified })
    }
  }
  return entries
}

export async function getPrivateFileHandle(path: string, create = false): Promise<FileSystemFileHandle | null> {
  const segments = path.split('/').filter(Boolean)
  const name = segments.pop()
  if (!name) throw new PrivateStorageError('NOT_FILE', 'Invalid file path')
  const folder = await walkFolders(await storageRoot(), segments.join('/'), { create })
  if (folder) return create ? folder.getFileHandle(name, { create }) : orMissing(folder.getFileHandle(name))
  if (create) throw new PrivateStorageError('NOT_FOUND', `Parent directory not found: ${segments.join('/')}`)
  return null
}

const readPrivateFile = async (path: string) => {
  const handle = await getPrivateFileHandle(path)
  return handle && new Uint8Array(await (await handle.getFile()).arrayBuffer())
}

/** The folder of a project, by its folder's name or its manifest's id. */
async function findProjectFolder(projectId: string): Promise<string> {
  const projects = await listPrivateDirectory(WEB_PROJECTS_ROOT).catch(() => [])
  for (const { name, path } of projects.filter((entry) => entry.type === 'directory')) {
    if (name === projectId) return path
    const manifest = parseRecord<ProjectManifest>(await readPrivateFile(`${path}/project.hesk`))
    if (manifest?.id === projectId) return path
  }
  throw new Error(`Project not found: ${projectId}`)
}

/** A folder comes before what it holds. */
async function listBelow(folder: string): Promise<PrivateEntry[]> {
  const found: PrivateEntry[] = []
  for (const entry of await listPrivateDirectory(folder)) {
    found.push(entry)
    if (entry.type === 'directory') found.push(...(await listBelow(entry.path)))
  }
  return found
}

/** Copies a project out of the browser's own storage to where the user can see it. */
export async function copyPrivateProjectToDirectory(
  projectId: string,
  target: FileSystemDirectoryHandle,
  progress: Progress = () => {},
): Promise<void> {
  const folder = await findProjectFolder(projectId)
  progress('Starting sync...', 0)
  const entries = await listBelow(folder)
  const total = entries.filter((entry) => entry.type === 'file').length
  const place = new FilesystemBackend(target)
  const held = await readRecord<ProjectManifest>(place, 'project.hesk')
  const own = parseRecord<ProjectManifest>(await readPrivateFile(`${folder}/project.hesk`))
  if (held.state === 'unreadable' || (held.state === 'ok' && held.value.id !== own?.id))
    throw new Error(`"${target.name}" holds another project. Choose an empty folder.`)
  let copied = 0
  for (const { path, type } of entries) {
    const relative = path.slice(folder.length + 1)
    if (type === 'directory') {
      await place.createDirectory(relative)
      continue
    }
    const bytes = await readPrivateFile(path)
    if (!bytes) continue
    await place.writeFile(relative, bytes)
    copied++
    progress(`Copying files (${copied}/${total})...`, (copied / total) * 100)
  }
  progress('Sync complete!', 100)
}

async function totalAssetSize(projectId: string): Promise<number> {
  const bytes = await readPrivateFile(`${await findProjectFolder(projectId)}/settings/assets.json`)
  const assets = Object.values(parseRecord<AssetManifest>(bytes)?.assets ?? {})
  return assets.reduce((total, asset) => total + (asset.fileSize || 0), 0)
}

/** The same, with an answer in place of an error. */
export async function syncProjectToDirectory(
  projectId: string,
  target: FileSystemDirectoryHandle,
  progress: Progress = () => {},
): Promise<ProjectSyncResult> {
  const startedAt = Date.now()
  const result: ProjectSyncResult = { success: false, filesCopied: 0, totalSize: 0, duration: 0, errors: [] }
  try {
    if (!(await isFolderPermitted(target))) {
      return { ...result, errors: ['Permission denied for selected directory'] }
    }
    await copyPrivateProjectToDirectory(projectId, target, (message, percent) => {
      result.filesCopied = Number(/\((\d+)\//.exec(message)?.[1] ?? result.filesCopied)
      progress(message, percent)
    })
    result.totalSize = await totalAssetSize(projectId)
    result.success = true
  } catch (error) {
    result.errors.push(error instanceof Error ? error.message : String(error))
  }
  return { ...result, duration: Date.now() - startedAt }
}
