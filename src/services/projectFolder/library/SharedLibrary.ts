import { jsonValuesEqual } from '../../../model/equality.ts'
import { isAtOrBelow, isSameFolder } from './folderPaths.ts'
import type { PlaceFields } from './libraryEntries.ts'
import { LibraryIndex, type LibraryIndexJson } from './LibraryIndex.ts'
import { ParentFolderWatches } from './parentFolderWatch.ts'
import { createScanBudget, createScanStats, scanProjectFolder, type ScanBudget, type ScanFs } from './scan.ts'
import { getSharedRegistry, type SharedRoot } from './sharedRoots.ts'

export type { SharedRoot }
export const sharedFields = ({ label, readOnly }: SharedRoot): PlaceFields => ({
  origin: 'shared',
  sharedLabel: label,
  available: true,
  ...(readOnly && { readOnly: true }),
})

interface SharedLibraryOptions {
  getIndex: () => LibraryIndex
  getFs: () => ScanFs | null
  onRootsChanged: () => Promise<void>
}
const entriesBelow = (index: LibraryIndex, folder: string): LibraryIndexJson => {
  const projects = index.getAllProjects().filter(({ folderPath }) => isAtOrBelow(folderPath, folder))
  return { projects, files: projects.flatMap((project) => index.getFilesByProject(project)) }
}

/** The project folders outside the workspace, as far as the library's index holds them. */
export class SharedLibrary {
  roots: readonly SharedRoot[] = []
  readonly parentFolderWatches: ParentFolderWatches
  private readonly options: SharedLibraryOptions
  private sharedRootsLoaded: Promise<void> | null = null
  private availabilityProbe: Promise<void> | null = null
  private unsubscribe: () => void = () => {}

  constructor(options: SharedLibraryOptions) {
    this.options = options
    this.parentFolderWatches = new ParentFolderWatches({
      getRoots: () => this.roots,
      onRegistered: () => this.refresh(),
    })
  }
  rootOf(path: string): SharedRoot | null {
    return this.roots.find((root) => isAtOrBelow(path, root.path)) ?? null
  }

  async refresh(): Promise<void> {
    const registry = getSharedRegistry()
    if (!registry) return
    await this.load()
    await this.set(await registry.list())
  }
  async set(roots: readonly SharedRoot[]): Promise<void> {
    this.roots = roots
    await this.merge(createScanBudget())
    this.parentFolderWatches.refresh()
    await this.options.onRootsChanged()
  }

  /** Brings the index in line with every root that answers. What can't be reached stays listed, marked so. */
  async merge(budget: ScanBudget): Promise<void> {
    const fs = this.options.getFs()
    if (!fs) return
    await this.load()
    await this.probe()
    this.forgetUnlisted()
    for (const root of this.roots) {
      if (root.available === false) this.options.getIndex().setAvailabilityUnderRoot(root.path, false)
      else if (root.available || !getSharedRegistry()) await this.indexRoot(root, fs, budget)
    }
  }
  close(): void {
    this.unsubscribe()
    this.unsubscribe = () => {}
    this.sharedRootsLoaded = null
    this.roots = []
    this.parentFolderWatches.stopAll()
  }

  load(): Promise<void> {
    return (this.sharedRootsLoaded ??= this.loadRoots())
  }
  private async loadRoots(): Promise<void> {
    const registry = getSharedRegistry()
    if (!registry) return
    try {
      this.roots = await registry.list()
      this.unsubscribe = registry.onChange((roots) => {
        // The host repeats its state each minute. A running probe brings a newer one.
        if (!this.availabilityProbe && !jsonValuesEqual(roots, this.roots)) void this.set(roots)
      })
    } catch (error) {
      console.warn('[LibraryService] shared project registry unavailable:', error)
    }
  }
  private async probe(): Promise<void> {
    const registry = getSharedRegistry()
    if (!registry || this.roots.every(({ available }) => available !== undefined)) return
    this.availabilityProbe ??= registry
      .probe()
      .then((roots) => void (this.roots = roots))
      .catch((error: unknown) => console.warn('[LibraryService] shared project availability probe failed:', error))
      .finally(() => (this.availabilityProbe = null))
    await this.availabilityProbe
  }

  private forgetUnlisted(): void {
    const index = this.options.getIndex()
    for (const project of index.getAllProjects()) {
      if (project.origin === 'shared' && !this.rootOf(project.folderPath)) index.removeProject(project)
    }
  }
  private async indexRoot(root: SharedRoot, fs: ScanFs, budget: ScanBudget): Promise<void> {
    const fresh = new LibraryIndex()
    const scan = { index: fresh, fs, fields: sharedFields(root), stats: createScanStats(), budget }
    const isProject = await scanProjectFolder(root.path, scan)
    const index = this.options.getIndex()
    const isListed = this.roots.some(({ path }) => isSameFolder(path, root.path))
    // A manifest that is still being synchronised doesn't take the project away.
    if (!isProject || !isListed || jsonValuesEqual(fresh.toJSON(), entriesBelow(index, root.path))) return
    index.removeUnderRoot(root.path)
    index.absorb(fresh)
  }
}
