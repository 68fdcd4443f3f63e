import { pollTree } from '../files/pollTree.ts'
import type { WatcherEvent, WatcherRequest } from '../libraryWatchers.ts'

const watchers = new Map<number, () => void>()

process.title = 'library-watcher'
process.on('message', ({ token, path }: WatcherRequest) => {
  watchers.get(token)?.()
  watchers.delete(token)
  if (path === null) return
  watchers.set(
    token,
    pollTree(path, (kind, changed) => process.send?.({ token, kind, path: changed } satisfies WatcherEvent)),
  )
})
process.on('disconnect', () => process.exit())
