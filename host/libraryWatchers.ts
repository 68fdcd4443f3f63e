import { relative, sep } from 'node:path'
import { watch, type FSWatcher } from 'chokidar'
import type { LibraryWatchEvent } from '../bridge/areas/files.ts'

export interface LibraryRoot {
  rootId: string
  path: string
}
/** Answers false when nobody listens any more; the watcher then ends. */
type OnLibraryEvent = (event: LibraryWatchEvent) => boolean

const kinds = ['add', 'change', 'unlink', 'addDir', 'unlinkDir'] as const

/** Only the part below the root counts: the workspace itself may lie in a hidden folder. */
export const isHiddenBelow = (root: string, path: string): boolean =>
  relative(root, path)
    .split(sep)
    .some((segment) => segment.startsWith('.') && segment !== '..')

/** Polls, because synchronised folders often report nothing for changes that come from other machines. */
const watchRoot = (path: string): FSWatcher =>
  watch(path, {
    ignored: (entry) => isHiddenBelow(path, entry),
    persistent: true,
    ignoreInitial: true,
    awaitWriteFinish: { stabilityThreshold: 200, pollInterval: 100 },
    usePolling: true,
    interval: 1000,
    binaryInterval: 3000,
  })

export interface LibraryWatchers {
  start(root: LibraryRoot, onEvent: OnLibraryEvent): Promise<void>
  stop(rootId: string): Promise<void>
  watchedRoots(): string[]
  closeAll(): Promise<void>
}

export function createLibraryWatchers(): LibraryWatchers {
  const watchers = new Map<string, FSWatcher>()
  const stop = async (rootId: string) => {
    const watcher = watchers.get(rootId)
    watchers.delete(rootId)
    await watcher?.close().catch(() => {})
  }
  return {
    async start({ rootId, path }, onEvent) {
      const closing = stop(rootId)
      // Kept before the old one has closed: a second start meanwhile must find this one.
      const watcher = watchRoot(path)
      watchers.set(rootId, watcher)
      for (const kind of kinds)
        watcher.on(kind, (changed: string) => {
          if (!onEvent({ rootId, kind, path: changed }) && watchers.get(rootId) === watcher) void stop(rootId)
        })
      watcher.on('error', () => {})
      await closing
    },
    stop,
    watchedRoots: () => [...watchers.keys()],
    async closeAll() {
      await Promise.all([...watchers.keys()].map(stop))
    },
  }
}
