import { isSameFolder, pathBelow } from './folderPaths.ts'
import { getSharedRegistry, type SharedRoot } from './sharedRoots.ts'

/** A project that is being copied in reports each of its files. */
const settleMs = 1500

export interface ParentFolderOptions {
  getRoots(): readonly SharedRoot[]
  /** After a new folder was registered. */
  onRegistered(): Promise<void>
}

/** Registers new project folders that appear beside grouped shared projects; the answer ends it. */
async function watchParentFolder(folder: string, options: ParentFolderOptions): Promise<() => void> {
  const watcher = globalThis.desktopAPI?.libraryWatcher
  const registry = getSharedRegistry()
  if (!watcher || !registry) return () => {}
  const rootId = `shared-parent:${folder}`
  const timers = new Map<string, ReturnType<typeof setTimeout>>()
  const isRegistered = (child: string) => options.getRoots().some(({ path }) => isSameFolder(path, child))

  const register = async (child: string) => {
    timers.delete(child)
    if (isRegistered(child) || !(await registry.isProjectFolder(child))) return
    if (!(await registry.register(child, folder))) return
    await options.onRegistered().catch((error: unknown) => {
      console.warn('[parentFolderWatch] index merge failed', error)
    })
  }
  const unsubscribe = watcher.onEvent((event) => {
    if (event.rootId !== rootId || !['add', 'addDir'].includes(event.kind)) return
    const name = pathBelow(folder, event.path)?.split('/')[0]
    const child = `${folder}/${name}`
    if (!name || name.startsWith('.') || isRegistered(child)) return
    clearTimeout(timers.get(child))
    timers.set(
      child,
      setTimeout(() => void register(child).catch(() => {}), settleMs),
    )
  })
  const stop = () => {
    unsubscribe()
    for (const timer of timers.values()) clearTimeout(timer)
    timers.clear()
    void watcher.stop({ rootId }).catch(() => {})
  }
  try {
    await watcher.start({ rootId, path: folder })
  } catch (error) {
    stop()
    throw error
  }
  return stop
}

/** The watches on the parents of grouped shared projects, one for each folder. */
export class ParentFolderWatches {
  private readonly running = new Map<string, () => void>()
  private readonly starting = new Set<string>()
  private readonly options: ParentFolderOptions

  constructor(options: ParentFolderOptions) {
    this.options = options
  }
  refresh(): void {
    const wanted = this.wanted()
    for (const [folder, stop] of this.running) {
      if (wanted.has(folder)) continue
      this.running.delete(folder)
      stop()
    }
    for (const folder of wanted) if (!this.running.has(folder) && !this.starting.has(folder)) void this.start(folder)
  }
  stopAll(): void {
    for (const stop of this.running.values()) stop()
    this.running.clear()
  }

  private wanted(): Set<string> {
    const reachable = this.options.getRoots().filter(({ available }) => available !== false)
    return new Set(reachable.flatMap(({ parentFolder }) => parentFolder || []))
  }
  private async start(folder: string): Promise<void> {
    this.starting.add(folder)
    try {
      const stop = await watchParentFolder(folder, this.options)
      if (this.wanted().has(folder)) this.running.set(folder, stop)
      else stop()
    } catch (error) {
      console.warn('[LibraryService] parent folder watch failed to start', error)
    } finally {
      this.starting.delete(folder)
    }
  }
}
