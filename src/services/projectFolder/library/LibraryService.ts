/*
 * Builds the library's index from a cache file or a scan, and then lets watchers, shared projects
 * and direct calls change it in place. A scan fills an index of its own while queries go on with
 * the current one, and adopt then swaps them, carries over what the scan could not see and renews
 * the watchers. Each change to the current index raises a revision, tells the subscribers in a
 * microtask and asks for a delayed cache write. The call to initialize has to come first, since
 * the folders and the file access arrive with it. One service is shared by the whole page and
 * created when it is first asked for.
 */
import { jsonValuesEqual } from '../../../model/equality.ts'
import {
  getDownloadsPath,
  getLibrarySubfolderPath,
  getPlaylistsPath,
  getProjectsPath,
  getSettingsPath,
  getThemesPath,
} from '../project/workspaceFolders.ts'
import { joinProjectPorts } from '../project/projectPorts.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { fileEntryForm } from './libraryEntries.ts'
import { indexSignature, LibraryIndex, type LibraryIndexJson } from './LibraryIndex.ts'
import type { MediaFs } from './libraryMedia.ts'
import { LibraryQueries } from './LibraryQueries.ts'
import { startRootWatcher, type WatchRoot } from './rootWatcher.ts'
import {
  byPath,
  createScanBudget,
  createScanStats,
  fileMarkOf,
  scanProjectFolder,
  scanWorkspace,
  setFileMark,
  workspaceStamp,
} from './scan.ts'
import type { ScanBudget, ScanFs } from './scan.ts'
import { SharedLibrary, sharedFields, type SharedRoot } from './SharedLibrary.ts'

/**
 * A null and a failed read both count as having no cache.
 */
export interface CacheFs {
  readFile(path: string): Promise<Uint8Array | null>
  writeFile(path: string, bytes: Uint8Array): Promise<void>
}
export interface LibraryPlaces {
  workspaceRoot: string
  scanFs: ScanFs
  cacheFs: CacheFs
  mediaFs: MediaFs
}
interface CacheFile extends LibraryIndexJson {
  version: 1
  /**
   * Taken from the workspace when the cache was written. A start trusts the lists only if the
   * workspace still gives the same stamp.
   */
  stamp: string
  /**
   * The marks are used only if this equals the current fileEntryForm. Otherwise the files are read
   * again.
   */
  entryForm?: number
  /** One for each of `files`. */
  marks?: (string | null)[]
}

/** Each write looks at every project folder, and every save of a song asks for one. A start does well with an older one. */
const persistDelayMs = 30_000
const cachePath = (workspaceRoot: string) => `${getSettingsPath(workspaceRoot)}/index.cache.json`
/**
 * The names become part of the watcher ids, as in "workspace:projects".
 */
const workspaceRoots: [name: string, path: (workspaceRoot: string) => string][] = [
  ['projects', getProjectsPath],
  ['library', getLibrarySubfolderPath],
  ['themes', getThemesPath],
  ['playlists', getPlaylistsPath],
  ['downloads', getDownloadsPath],
]
/**
 * A scan of the workspace can't see shared projects, so they are left out when it is compared with
 * the index. Otherwise each shared project would look like a difference.
 */
const ownEntries = { excludeOrigins: ['shared'] as const }

/** Shows in the page's performance recordings. */
function report(name: string, detail: object, start = performance.now()): void {
  performance.measure(name, { start, detail })
}

/** Owns the page's index of the library and keeps it true to the disk. */
export class LibraryService extends LibraryQueries {
  private places: LibraryPlaces | null = null
  private initialized = false
  private loadedFromCache = false
  private revision = 0
  private readonly listeners = new Set<() => void>()
  private notifyQueued = false
  /**
   * Undefined whenever no write is waiting. schedulePersist relies on this to keep to a single
   * timer.
   */
  private persistTimer: ReturnType<typeof setTimeout> | undefined
  /**
   * Holds the promise of the stop function, not the function itself, so a watcher that is still
   * starting can be found and stopped too.
   */
  private readonly watchers = new Map<string, { root: WatchRoot; stop: Promise<() => Promise<void>> }>()
  private readonly shared = new SharedLibrary({
    // Functions instead of values, because adopt replaces the index and the places arrive only
    // with initialize.
    getIndex: () => this.index,
    getFs: () => this.places?.scanFs ?? null,
    onRootsChanged: async () => {
      await this.refreshWatchers()
      this.raiseRevision()
    },
  })

  async initialize(places: LibraryPlaces): Promise<void> {
    this.places = places
    this.mediaFs = places.mediaFs
    // An outdated cache is still of use: the scan takes unchanged files from it without reading
    // them, and adopt takes from it the shared projects that are out of reach.
    const cached = await this.readCache(places)
    this.loadedFromCache = cached !== null && cached.isCurrent
    if (cached?.isCurrent) {
      const { projects, files } = cached.index.toJSON()
      report('library.cacheHit', { projects: projects.length, files: files.length })
      await this.adopt(cached.index)
    } else await this.adopt(await this.scan('library.scan', cached?.index), cached?.index)
    // Set only now, so that the changes made while adopting schedule no write. The next line
    // writes once for all of them.
    this.initialized = true
    if (!this.loadedFromCache) await this.persistCache()
  }
  isInitialized = (): boolean => this.initialized
  /** True while nobody has compared the cached index with the disk. */
  needsRevalidation = (): boolean => this.loadedFromCache

  async rebuildIndex(): Promise<void> {
    if (!this.places) throw new Error('initialize() must be called before rebuildIndex')
    // Cleared before the scan starts, so nobody asks for a comparison that is already on its way.
    this.loadedFromCache = false
    await this.adopt(await this.scan('library.rebuild'))
    await this.persistCache()
  }
  /** True when the disk held something else than the cache. */
  async revalidate(): Promise<boolean> {
    const { places } = this
    if (!places) return false
    this.loadedFromCache = false
    const fresh = await this.scan('library.revalidate')
    // Shut down meanwhile, or at work on another workspace.
    if (!this.initialized || this.places !== places) return false
    // With equal content the current index stays in place and only learns what the cache could not
    // tell it: the displaced copies and the file marks.
    if (indexSignature(fresh, ownEntries) === indexSignature(this.index, ownEntries)) {
      this.index.learnDisplaced(fresh)
      this.learnFileMarks(fresh)
      await this.mergeSharedProjects()
      return false
    }
    await this.adopt(fresh)
    await this.persistCache()
    return true
  }
  /** Else the next scan would read the same files once more. */
  private learnFileMarks(fresh: LibraryIndex): void {
    let hasNew = false
    for (const file of fresh.getAllFiles()) {
      // The spread turns the file into the address of its project: its origin stays, and the
      // project's id takes the place of the file's.
      const [mark, own] = [fileMarkOf(file), this.index.getFileInProject({ ...file, id: file.projectId }, file.id)]
      // A mark says that an entry matches the file on the disk. On an entry that differs from the
      // fresh one it would make later scans skip the file and keep the old content.
      if (!own || fileMarkOf(own) === mark || !jsonValuesEqual(own, file)) continue
      setFileMark(own, mark)
      hasNew = true
    }
    if (hasNew) this.schedulePersist()
  }
  /** For a project folder that the caller has just written. */
  async indexProjectFolder(folder: string): Promise<boolean> {
    if (!this.places) return false
    // Keeps hold of the index that the scan writes to. If adopt has put another one in its place
    // by the end, the folder is indexed once more, into the new one.
    const { index, places } = this
    // One new song must not cost a look into thousands of others.
    const known = byPath(index.getAllFiles())
    const scan = { index, fs: places.scanFs, fields: { origin: 'workspace' }, known } as const
    const isProject = await scanProjectFolder(folder, scan)
    // Another index took its place meanwhile.
    return index === this.index ? isProject : this.indexProjectFolder(folder)
  }

  /**
   * First everything that changes the index is stopped, then the cache is written, so that it
   * holds the final state.
   */
  async shutdown(): Promise<void> {
    this.shared.close()
    // The ids are copied first, because stopWatcher removes them from the map.
    await Promise.all([...this.watchers.keys()].map((rootId) => this.stopWatcher(rootId)))
    if (this.initialized) await this.persistCache()
    // persistCache clears the timer when it begins, but a change that comes during the write can
    // set another.
    clearTimeout(this.persistTimer)
    this.persistTimer = undefined
    this.initialized = false
  }

  getRevision = (): number => this.revision
  subscribe(listener: () => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** Only the list: no folder is tried or read. */
  loadSharedProjects = (): Promise<void> => this.shared.load()
  listSharedProjects = (): readonly SharedRoot[] => this.shared.roots
  sharedProjectForPath = (path: string): SharedRoot | null => this.shared.rootOf(path)
  sharedLabelForPath = (path: string): string | null => this.shared.rootOf(path)?.label ?? null
  refreshSharedProjects = (): Promise<void> => this.shared.refresh()
  setSharedProjects = (roots: readonly SharedRoot[]): Promise<void> => this.shared.set(roots)
  mergeSharedProjects = (budget: ScanBudget = createScanBudget()): Promise<void> => this.shared.merge(budget)
  refreshParentFolderWatches = (): void => this.shared.parentFolderWatches.refresh()
  stopAllParentFolderWatches = (): void => this.shared.parentFolderWatches.stopAll()

  desiredWatchRoots(): WatchRoot[] {
    if (!this.places) return []
    const { workspaceRoot } = this.places
    const own = workspaceRoots.map(([name, path]): WatchRoot => {
      return { rootId: `workspace:${name}`, path: path(workspaceRoot), fields: { origin: 'workspace' } }
    })
    // Only an explicit false keeps a root from being watched. One whose state isn't known yet is
    // watched.
    const reachable = this.shared.roots.filter(({ available }) => available !== false)
    return [...own, ...reachable.map((root) => ({ rootId: root.id, path: root.path, fields: sharedFields(root) }))]
  }
  /**
   * Brings the running watchers in line with the wanted roots and leaves the unchanged ones alone.
   */
  async refreshWatchers(): Promise<void> {
    if (!this.places) return
    const { scanFs: fs } = this.places
    const wanted = new Map(this.desiredWatchRoots().map((root) => [root.rootId, root]))
    for (const [rootId, { root }] of this.watchers) {
      // Compares the whole root, so a new path or new fields under the same id restart the
      // watcher. A root that is no longer wanted is undefined here and is stopped as well.
      if (!jsonValuesEqual(wanted.get(rootId), root)) await this.stopWatcher(rootId)
    }
    for (const [rootId, root] of wanted) {
      if (this.watchers.has(rootId)) continue
      // Known before it runs: a second call meanwhile starts none beside it.
      const stop = startRootWatcher({ root, fs, getIndex: () => this.index })
      this.watchers.set(rootId, { root, stop })
      await stop
    }
  }
  private async stopWatcher(rootId: string): Promise<void> {
    const watcher = this.watchers.get(rootId)
    // Removed before the wait, so that a new watcher can take the id while the old one is still
    // stopping.
    this.watchers.delete(rootId)
    // Waits until the watcher has started, then calls the function that stops it. An unknown id
    // does nothing.
    await (
      await watcher?.stop
    )?.()
  }

  async persistCache(): Promise<void> {
    if (!this.places) return
    // This write covers the one that was waiting.
    clearTimeout(this.persistTimer)
    this.persistTimer = undefined
    const { workspaceRoot, cacheFs, scanFs } = this.places
    const { index } = this
    try {
      // When the workspace folder can't be found, nothing is written in its place.
      if (!(await scanFs.exists(workspaceRoot))) return
      // The stamp comes before the lists. If the disk changes in between, the cache has an old
      // stamp and the next start scans. The other way round, the stamp could cover a change that
      // the lists lack.
      const stamp = await workspaceStamp(workspaceRoot, scanFs)
      const json = index.toJSON()
      // Made from the same array that is written, because readCache pairs marks and files by
      // position.
      const marks = json.files.map(fileMarkOf)
      const content: CacheFile = { version: 1, stamp, ...json, entryForm: fileEntryForm, marks }
      await cacheFs.writeFile(cachePath(workspaceRoot), new TextEncoder().encode(JSON.stringify(content)))
    } catch (error) {
      // The index in memory is still good, and the worst outcome is a slower next start.
      console.warn('[LibraryService] index cache write failed (non-fatal):', error)
    }
  }
  schedulePersist(): void {
    // Further requests don't move the timer. Changes at 0 and 20 seconds lead to one write at 30
    // seconds, so steady work can't put it off forever.
    if (!this.initialized || this.persistTimer !== undefined) return
    this.persistTimer = setTimeout(() => void this.persistCache(), persistDelayMs)
  }

  private async readCache({ workspaceRoot, cacheFs, scanFs }: LibraryPlaces) {
    const stamp = await workspaceStamp(workspaceRoot, scanFs)
    const content = parseRecord<CacheFile>(await cacheFs.readFile(cachePath(workspaceRoot)).catch(() => null))
    if (!content || !Array.isArray(content.projects) || !Array.isArray(content.files)) return null
    // Without usable marks the list is empty, each file gets undefined, and a later scan has to
    // read it.
    const marks = (content.entryForm === fileEntryForm && content.marks) || []
    for (const [position, file] of content.files.entries()) setFileMark(file, marks[position])
    // An outdated cache is returned too, with isCurrent false, so that the caller can use it as a
    // source for its scan.
    return { index: LibraryIndex.fromJSON(content, { workspaceRoot }), isCurrent: content.stamp === stamp }
  }
  /**
   * The default also applies when a caller passes undefined, as initialize does if there is no
   * cache.
   */
  private async scan(event: string, known = this.index): Promise<LibraryIndex> {
    const { workspaceRoot, scanFs: fs } = this.places!
    const [start, stats, former] = [performance.now(), createScanStats(), this.index]
    // The state before the scan. catchUp compares it with the same index afterwards to find what
    // came and went in the meantime.
    const then = former.toJSON()
    const budget = createScanBudget()
    const index = await scanWorkspace({ workspaceRoot, fs, stats, budget, known: known.getAllFiles() })
    // A song that was made meanwhile may lie in a folder that had been read before.
    index.catchUp(former, then)
    report(event, stats, start)
    return index
  }
  /** Shared projects that can't be reached now are known only from the index before. */
  private async adopt(index: LibraryIndex, former = this.index): Promise<void> {
    // Entries from the workspace are left behind, because the new index already has its own and
    // the old ones would bring deleted files back.
    const known = former === index ? { projects: [], files: [] } : former.toJSON({ excludeOrigins: ['workspace'] })
    for (const project of known.projects) index.upsertProject(project)
    for (const file of known.files) index.upsertFile(file)
    // A scan or watcher step that still holds the old index can go on writing to it without
    // raising the revision or scheduling a write.
    this.index.setOnChange(() => {})
    this.index = index
    // Connected after the entries above were carried over, so these don't each count as a change.
    index.setOnChange(() => {
      this.raiseRevision()
      this.schedulePersist()
    })
    // Shared projects are merged before the watchers are renewed, because the wanted roots depend
    // on which of them are available.
    await this.mergeSharedProjects()
    await this.refreshWatchers()
    this.refreshParentFolderWatches()
    this.raiseRevision()
  }

  private raiseRevision(): void {
    // Counted at once, even if a notification is already waiting. Three changes in a row raise the
    // revision by 3 and call each listener once.
    this.revision++
    if (this.notifyQueued) return
    this.notifyQueued = true
    queueMicrotask(() => {
      // Reset before the listeners run, so a change made by one of them queues another round.
      this.notifyQueued = false
      for (const listener of this.listeners) {
        // A listener that throws must not keep the others from being called.
        try {
          listener()
        } catch (error) {
          console.error('[LibraryService] a listener failed:', error)
        }
      }
    })
  }
}

let service: LibraryService | null = null
export const getLibraryService = (): LibraryService => (service ??= new LibraryService())

// The service is looked up inside each function, so loading this module doesn't create it yet.
joinProjectPorts({
  loadSharedProjects: () => getLibraryService().loadSharedProjects(),
  sharedProjectForPath: (path) => getLibraryService().sharedProjectForPath(path),
})
