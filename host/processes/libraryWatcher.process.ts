import { watch, type FSWatcher } from 'chokidar'
import type { WatcherEvent, WatcherRequest } from '../libraryWatchers.ts'
import { isHiddenBelow } from '../pathContainment.ts'

const kinds = ['add', 'change', 'unlink', 'addDir', 'unlinkDir'] as const
const watchers = new Map<number, FSWatcher>()

/** Polls, because synchronised folders often report nothing for changes that come from other machines. */
function start(token: number, path: string): void {
  const watcher = watch(path, {
    ignored: (entry) => isHiddenBelow(path, entry),
    persistent: true,
    ignoreInitial: true,
    awaitWriteFinish: { stabilityThreshold: 200, pollInterval: 100 },
    usePolling: true,
    interval: 1000,
    binaryInterval: 3000,
  })
  for (const kind of kinds)
    watcher.on(kind, (changed: string) => process.send?.({ token, kind, path: changed } satisfies WatcherEvent))
  watcher.on('error', () => {})
  watchers.set(token, watcher)
}

process.title = 'library-watcher'
process.on('message', ({ token, path }: WatcherRequest) => {
  if (path !== null) return start(token, path)
  void watchers.get(token)?.close()
  watchers.delete(token)
})
process.on('disconnect', () => process.exit())
