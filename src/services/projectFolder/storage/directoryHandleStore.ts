/*
 * Keeps folder handles in IndexedDB, one record for each project id, so that a folder picked once
 * can be found again after a reload. Storing logs a failure and throws it on, while listing and
 * fetching turn it into an empty list or null. A fetched handle is returned only with permission
 * to read and write, which can put a question to the user. Picking a folder stores nothing by
 * itself.
 */
import { openDB, type DBSchema, type IDBPDatabase } from 'idb'

interface HandleRecord {
  projectId: string
  handle: FileSystemDirectoryHandle
  folderName: string
  /** Milliseconds since the epoch. */
  storedAt: number
}
interface HandleSchema extends DBSchema {
  handles: { key: string; value: HandleRecord }
}
type Permission = { mode: 'readwrite' }
/** Not every browser has these. */
type PermittedHandle = FileSystemDirectoryHandle & {
  queryPermission?(options: Permission): Promise<PermissionState>
  requestPermission?(options: Permission): Promise<PermissionState>
}
type Picker = (options: Permission) => Promise<FileSystemDirectoryHandle>

let opened: Promise<IDBPDatabase<HandleSchema>> | null = null
/**
 * The promise is kept rather than the database, so calls that arrive during the opening share it.
 */
export const openHandleDatabase = (): Promise<IDBPDatabase<HandleSchema>> =>
  (opened ??= openDB<HandleSchema>('hesk-editor-folders', 1, {
    upgrade(database) {
      // The key is taken from the record's projectId, so a second put for the same project
      // replaces the first.
      if (!database.objectStoreNames.contains('handles'))
        database.createObjectStore('handles', { keyPath: 'projectId' })
    },
  }).catch((error: unknown) => {
    console.error('[FilesystemBackend] Failed to open IndexedDB:', error)
    throw error
  }))

export async function storeDirectoryHandle(projectId: string, handle: FileSystemDirectoryHandle): Promise<void> {
  try {
    const record = { projectId, handle, folderName: handle.name, storedAt: Date.now() }
    await (await openHandleDatabase()).put('handles', record)
  } catch (error) {
    console.error('[FilesystemBackend] Failed to store handle:', error)
    throw error
  }
}
export async function listStoredDirectoryHandles(): Promise<Omit<HandleRecord, 'handle'>[]> {
  try {
    const records = await (await openHandleDatabase()).getAll('handles')
    // The handle is left out, so listing asks for no permission.
    return records.map(({ projectId, folderName, storedAt }) => ({ projectId, folderName, storedAt }))
  } catch (error) {
    console.error('[FilesystemBackend] Failed to get all handles:', error)
    return []
  }
}

/** Asks the user for leave to read and write the folder, unless it still holds. */
export async function isFolderPermitted(folder: FileSystemDirectoryHandle): Promise<boolean> {
  const handle = folder as PermittedHandle
  const options = { mode: 'readwrite' } as const
  // A missing query function gives undefined and, like "prompt" or "denied", leads on to the
  // request.
  if ((await handle.queryPermission?.(options)) === 'granted') return true
  // Browsers show this question only soon after a click or key press. Where the function is
  // missing, the folder counts as permitted.
  return handle.requestPermission ? (await handle.requestPermission(options)) === 'granted' : true
}

/** Null when none is stored or the user no longer lets us in. */
export async function getStoredDirectoryHandle(projectId: string): Promise<FileSystemDirectoryHandle | null> {
  try {
    const record = await (await openHandleDatabase()).get('handles', projectId)
    return record && (await isFolderPermitted(record.handle)) ? record.handle : null
  } catch {
    return null
  }
}

export const canPickFolders = (): boolean => 'showDirectoryPicker' in globalThis
/** Null when the user cancels, or where the browser can't do it. */
export async function pickProjectFolder(): Promise<FileSystemDirectoryHandle | null> {
  const pick = (globalThis as { showDirectoryPicker?: Picker }).showDirectoryPicker
  try {
    return pick ? await pick({ mode: 'readwrite' }) : null
  } catch (error) {
    // The picker rejects with AbortError when it is closed without a choice; other errors go on to
    // the caller.
    if (error instanceof DOMException && error.name === 'AbortError') return null
    throw error
  }
}
