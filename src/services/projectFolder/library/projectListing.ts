import { hasHost } from '../../app/hasHost.ts'
import {
  findMissingWorkspace,
  findWorkspace,
  missingWorkspaceText,
  onWorkspaceRootChanged,
} from '../../app/workspaceRoot.ts'
import { createWorkspaceProject, deleteProjectFolder } from '../project/libraryFolderService.ts'
import { projectPorts } from '../project/projectPorts.ts'
import type { ProjectSummary } from '../project/projectSummary.ts'
import { getDownloadsPath, getProjectsPath } from '../project/workspaceFolders.ts'
import { listDownloadedPacks, listWorkspaceProjects, summarizeLibrary } from '../project/workspaceListings.ts'
import { currentStorageBackend } from '../storage/currentStorageBackend.ts'
import { isAtOrBelow } from './folderPaths.ts'
import { ensureLibraryReady } from './libraryReady.ts'
import { classifyLibraryChanges, invalidateProjectCaches } from './projectCaches.ts'

export interface ProjectListingState {
  projects: readonly ProjectSummary[]
  /** The workspace's own, which is none of its projects. */
  library: ProjectSummary | null
  /** Downloaded packs. */
  libraryProjects: readonly ProjectSummary[]
  isLoading: boolean
  error: string | null
  libraryPath: string
}
const settleMs = 500

/** The window's one list of the workspace's projects. It follows the disk while anybody looks at it. */
export class ProjectListing {
  private state: ProjectListingState = {
    projects: [],
    library: null,
    libraryProjects: [],
    isLoading: true,
    error: null,
    libraryPath: '',
  }
  private readonly listeners = new Set<() => void>()
  private loads = 0
  /** What may differ from the list: project folders, or "" for all, each with the last load that can have missed it. */
  private readonly changed = new Map<string, number>()
  private watchedPath = ''
  private stopWatching: () => void = () => {}

  constructor() {
    // Also while nobody looks: the next screen would open, and delete, projects of the workspace before.
    onWorkspaceRootChanged(() => {
      this.loads++
      this.set({ projects: [], library: null, libraryProjects: [], isLoading: true, libraryPath: '' })
      if (this.listeners.size) void this.refresh()
    })
  }

  getState = (): ProjectListingState => this.state
  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    if (this.listeners.size === 1) this.start()
    return () => {
      this.listeners.delete(listener)
      if (this.listeners.size === 0) this.stop()
    }
  }

  refresh = (): Promise<void> => {
    invalidateProjectCaches('fileContents', 'listings')
    this.changed.set('', this.loads)
    return this.load()
  }
  createProject = async (name: string): Promise<string> => {
    const libraryPath = this.state.libraryPath || (await findWorkspace())
    if (!libraryPath && hasHost()) throw new Error('Library path not set')
    const created = await createWorkspaceProject(libraryPath, name)
    await this.refresh()
    return created
  }
  deleteProject = async ({ path, origin }: Pick<ProjectSummary, 'path' | 'origin'>): Promise<void> => {
    // Its folder belongs to everybody who shares it.
    if (origin === 'shared') throw new Error('A shared project can only be removed from the list of shared projects.')
    // An open project would write its folder anew.
    await projectPorts.whileReleased(path, async () => {
      if (hasHost()) await deleteProjectFolder(path)
      else await currentStorageBackend().deleteDirectory?.(path)
      return null
    })
    await this.refresh()
  }

  private set(change: Partial<ProjectListingState>): void {
    this.state = { ...this.state, ...change }
    for (const listener of this.listeners) listener()
  }
  private async load(): Promise<void> {
    const load = ++this.loads
    try {
      const libraryPath = this.state.libraryPath || (await findWorkspace())
      if (load === this.loads && libraryPath !== this.state.libraryPath) this.set({ libraryPath })
      if (load === this.loads) this.watch(libraryPath)
      if (!libraryPath && hasHost()) return
      // An empty list would look like the loss of every project.
      const missing = await findMissingWorkspace()
      if (missing) throw new Error(missingWorkspaceText(missing))
      const unchanged = this.changed.has('') ? [] : this.state.projects.filter(({ path }) => !this.changed.has(path))
      const lists = await Promise.all([
        listWorkspaceProjects(libraryPath, unchanged),
        listDownloadedPacks(libraryPath),
        summarizeLibrary(libraryPath),
      ])
      // A load that began later has seen more.
      if (load !== this.loads) return
      this.set({ projects: lists[0], libraryProjects: lists[1], library: lists[2], error: null })
      for (const [path, missedBy] of Array.from(this.changed)) if (missedBy < load) this.changed.delete(path)
    } catch (error) {
      const message = error instanceof Error && error.message
      if (load === this.loads) this.set({ error: message || 'Failed to load projects' })
    } finally {
      if (load === this.loads) this.set({ isLoading: false })
    }
  }

  private start(): void {
    void this.refresh()
    // Shared projects are listed from its index.
    void ensureLibraryReady()
  }
  private stop(): void {
    this.watch('')
  }
  private watch(libraryPath: string): void {
    const wanted = this.listeners.size ? libraryPath : ''
    if (wanted === this.watchedPath) return
    this.stopWatching()
    this.watchedPath = wanted
    this.stopWatching = wanted ? this.watchFolders([getProjectsPath(wanted), getDownloadsPath(wanted)]) : () => {}
  }
  private watchFolders(folders: string[]): () => void {
    const fs = globalThis.desktopAPI?.fs
    if (!fs) return () => {}
    let changes: string[] = []
    let timer: ReturnType<typeof setTimeout> | undefined
    const unsubscribe = fs.onChanged(({ path, filename }) => {
      if (!folders.some((folder) => isAtOrBelow(path, folder))) return
      changes.push(filename ?? '')
      this.changed.set(filename ? `${path}/${filename.split(/[\\/]/)[0]}` : '', this.loads)
      clearTimeout(timer)
      timer = setTimeout(() => {
        const batch = changes
        changes = []
        classifyLibraryChanges(batch)
        void this.load()
      }, settleMs)
    })
    for (const folder of folders) void fs.watch(folder).catch(() => {})
    return () => {
      clearTimeout(timer)
      unsubscribe()
      for (const folder of folders) void fs.unwatch(folder).catch(() => {})
    }
  }
}

let listing: ProjectListing | null = null
export const getProjectListing = (): ProjectListing => (listing ??= new ProjectListing())
