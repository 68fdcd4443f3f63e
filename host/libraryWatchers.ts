import type { ChildProcess } from 'node:child_process'
import { stat } from 'node:fs/promises'
import type { LibraryWatchEvent } from '../bridge/areas/files.ts'
import { startOwnProcess } from './ownProcess.ts'

export interface LibraryRoot {
  rootId: string
  path: string
}
/** Answers false when nobody listens any more; the watcher then ends. */
type OnLibraryEvent = (event: LibraryWatchEvent) => boolean

/** Null ends the watcher of that token. */
export interface WatcherRequest {
  token: number
  path: string | null
}
export interface WatcherEvent {
  token: number
  kind: LibraryWatchEvent['kind']
  path: string
}

interface Watcher {
  token: number
  root: LibraryRoot
  onEvent: OnLibraryEvent
  child: ChildProcess | null
}
const RESTART_AFTER_MS = 5000

/**
 * Follows folders by polling. Thousands of files are looked at each second, so this runs outside the host, in one
 * process per volume: a share that hangs silences nobody else.
 */
export class LibraryWatchers {
  private readonly watchers = new Map<string, Watcher>()
  private readonly children = new Map<number, ChildProcess>()
  private lastToken = 0

  async start(root: LibraryRoot, onEvent: OnLibraryEvent): Promise<void> {
    this.stop(root.rootId)
    const watcher: Watcher = { token: ++this.lastToken, root, onEvent, child: null }
    this.watchers.set(root.rootId, watcher)
    const volume = await stat(root.path).then(
      (entry) => entry.dev,
      () => -1,
    )
    // Stopped or started anew while the disk was asked.
    if (this.watchers.get(root.rootId) !== watcher) return
    watcher.child = this.childFor(volume)
    watcher.child.send({ token: watcher.token, path: root.path } satisfies WatcherRequest)
  }

  stop(rootId: string): void {
    const watcher = this.watchers.get(rootId)
    this.watchers.delete(rootId)
    const child = watcher?.child
    if (!watcher || !child) return
    if ([...this.watchers.values()].some((other) => other.child === child)) {
      if (child.connected) child.send({ token: watcher.token, path: null } satisfies WatcherRequest)
    } else this.end(child)
  }
  watchedRoots(): string[] {
    return [...this.watchers.keys()]
  }
  closeAll(): void {
    for (const rootId of this.watchedRoots()) this.stop(rootId)
  }

  private childFor(volume: number): ChildProcess {
    const running = this.children.get(volume)
    if (running) return running
    const child = startOwnProcess('libraryWatcher')
    this.children.set(volume, child)
    child.on('message', (event: WatcherEvent) => this.pass(event))
    child.on('error', () => this.end(child))
    child.on('exit', () => {
      this.end(child)
      setTimeout(() => this.startAgain(child), RESTART_AFTER_MS).unref()
    })
    return child
  }
  private pass({ token, kind, path }: WatcherEvent): void {
    const watcher = [...this.watchers.values()].find((each) => each.token === token)
    const rootId = watcher?.root.rootId
    if (rootId !== undefined && !watcher!.onEvent({ rootId, kind, path })) this.stop(rootId)
  }
  private end(child: ChildProcess): void {
    for (const [volume, running] of this.children) if (running === child) this.children.delete(volume)
    child.kill('SIGKILL')
  }
  private startAgain(child: ChildProcess): void {
    const lost = [...this.watchers.values()].filter((watcher) => watcher.child === child)
    for (const { root, onEvent } of lost) void this.start(root, onEvent)
  }
}
