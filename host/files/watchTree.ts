import { watch, type FSWatcher } from 'node:fs'
import { readdir } from 'node:fs/promises'
import { basename, join, sep } from 'node:path'
import { isFolder } from './moveAndCopy.ts'

/** `filename` is relative to the watched folder; empty when the system doesn't say. */
type OnChange = (eventType: string, filename: string) => void

/** One watcher per folder, where the system reports no changes of a whole tree. */
function watchEachFolder(root: string, onChange: OnChange, onEnd: () => void): () => void {
  const watchers = new Map<string, FSWatcher>()
  let closed = false
  const drop = (folder: string) => {
    watchers.get(folder)?.close()
    watchers.delete(folder)
  }
  const dropWithContents = (folder: string) => {
    for (const path of watchers.keys()) if (path === folder || path.startsWith(folder + sep)) drop(path)
  }
  const add = async (folder: string, isNew: boolean): Promise<void> => {
    const path = join(root, folder)
    if (closed || (watchers.has(folder) && !isNew)) return
    drop(folder)
    const watcher = watch(path, (eventType, name) => {
      const changed = join(folder, name ?? '')
      onChange(eventType, changed === '.' ? '' : changed)
      if (eventType !== 'rename' || !name) return
      void follow(changed)
      // A folder tells of its own end under its own name. Another may stand in its place already.
      if (changed === basename(root)) void begin(true)
    })
    watchers.set(
      folder,
      watcher.on('error', () => drop(folder)),
    )
    const entries = await readdir(path, { withFileTypes: true })
    // What a new folder got before it was watched would never be heard of.
    if (isNew && !closed) for (const { name } of entries) onChange('rename', join(folder, name))
    const folders = entries.filter((entry) => entry.isDirectory())
    await Promise.all(folders.map(({ name }) => tryAdd(join(folder, name), isNew)))
  }
  const tryAdd = (folder: string, isNew: boolean) => add(folder, isNew).catch(() => drop(folder))
  /** A folder came, or one went: the watchers in it would keep reporting under the old name. */
  const follow = async (folder: string) => {
    dropWithContents(folder)
    if (await isFolder(join(root, folder))) await tryAdd(folder, true)
  }
  const close = () => {
    closed = true
    for (const folder of watchers.keys()) drop(folder)
  }
  const begin = async (isNew: boolean) => {
    await tryAdd('', isNew)
    if (closed || watchers.has('')) return
    close()
    onEnd()
  }
  void begin(false)
  return close
}

/**
 * Reports every change below a folder until the answered function is called. `onEnd` tells that the folder is not
 * there, or not any more: it can then be watched anew. Throws when it can't be watched.
 */
export function watchTree(root: string, onChange: OnChange, onEnd: () => void): () => void {
  if (process.platform !== 'darwin' && process.platform !== 'win32') return watchEachFolder(root, onChange, onEnd)
  const watcher = watch(root, { recursive: true }, (eventType, name) => onChange(eventType, name ?? ''))
  watcher.on('error', () => {
    watcher.close()
    onEnd()
  })
  return () => watcher.close()
}
