import { watch, type FSWatcher } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { join } from 'node:path'
import { isFolder } from './moveAndCopy.ts'

/** `filename` is relative to the watched folder; empty when the system doesn't say. */
type OnChange = (eventType: string, filename: string) => void

/** One watcher per folder, where the system reports no changes of a whole tree. */
function watchEachFolder(root: string, onChange: OnChange): () => void {
  const watchers = new Map<string, FSWatcher>()
  let closed = false
  const drop = (folder: string) => {
    watchers.get(folder)?.close()
    watchers.delete(folder)
  }
  const add = async (folder: string): Promise<void> => {
    const path = join(root, folder)
    if (closed || watchers.has(folder)) return
    const watcher = watch(path, (eventType, name) => {
      const changed = join(folder, name ?? '')
      onChange(eventType, changed === '.' ? '' : changed)
      if (eventType === 'rename' && name) void follow(changed)
    })
    watchers.set(
      folder,
      watcher.on('error', () => drop(folder)),
    )
    const entries = await readdir(path, { withFileTypes: true })
    await Promise.all(entries.filter((entry) => entry.isDirectory()).map((entry) => tryAdd(join(folder, entry.name))))
  }
  const tryAdd = (folder: string) => add(folder).catch(() => drop(folder))
  /** A folder came, or one went: its watcher would keep reporting under the old name. */
  const follow = async (folder: string) => {
    drop(folder)
    if (await isFolder(join(root, folder))) await tryAdd(folder)
  }
  void tryAdd('')
  return () => {
    closed = true
    for (const folder of watchers.keys()) drop(folder)
  }
}

/** Reports every change below a folder until the answered function is called. Throws when it can't be watched. */
export function watchTree(root: string, onChange: OnChange): () => void {
  if (process.platform !== 'darwin' && process.platform !== 'win32') return watchEachFolder(root, onChange)
  const watcher = watch(root, { recursive: true }, (eventType, name) => onChange(eventType, name ?? ''))
  watcher.on('error', () => watcher.close())
  return () => watcher.close()
}
