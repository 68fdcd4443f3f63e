import type { CatalogPack, CatalogResult } from '../../services/packs/catalogClient.ts'
import type { InstalledPackEntry, InstalledPacks } from '../../services/packs/packRegistry.ts'
import type { SliceCreator } from './state.ts'

export type BrowseView =
  | { screen: 'home' | 'favourites' }
  | { screen: 'category'; categoryId: number; categorySlug: string }
  | { screen: 'pack'; slug: string }
  | { screen: 'search'; query: string }
export interface CatalogFilters {
  kind: 'all' | 'graphics' | 'motions'
  sort: 'newest' | 'alpha'
}
export interface PackDownloadProgress {
  taskId: string
  totalBytes: number
  downloadedBytes: number
  currentFile?: string | undefined
  /** 0 to 1. */
  overallProgress: number
}

/** The maker's catalogue of packs, which of them are here, and where the person stands in it. */
export interface CatalogSlice {
  catalogPacks: CatalogPack[]
  catalogFilters: CatalogFilters
  catalogLoading: boolean
  catalogError: string | null
  catalogFetchedAt: number | null
  catalogSource: CatalogResult['source']
  activeDownloads: Record<string, PackDownloadProgress>
  installedPacks: InstalledPacks
  browseView: BrowseView
  browseHistory: BrowseView[]
  /** A fresh read. */
  setCatalogPacks(packs: CatalogPack[]): void
  setCatalogFilters(filters: CatalogFilters): void
  setCatalogLoading(isLoading: boolean): void
  setCatalogError(error: string | null): void
  setInstalledPacks(packs: InstalledPacks): void
  updateInstalledPack(slug: string, entry: InstalledPackEntry): void
  removeInstalledPack(slug: string): void
  updateDownloadProgress(taskId: string, progress: PackDownloadProgress): void
  removeDownloadProgress(taskId: string): void
  navigateTo(view: BrowseView): void
  navigateBack(): void
}

const without = <Value>(record: Record<string, Value>, key: string) =>
  Object.fromEntries(Object.entries(record).filter(([name]) => name !== key))

export const createCatalogSlice: SliceCreator<CatalogSlice> = (set, get) => ({
  catalogPacks: [],
  catalogFilters: { kind: 'all', sort: 'newest' },
  catalogLoading: false,
  catalogError: null,
  catalogFetchedAt: null,
  catalogSource: null,
  activeDownloads: {},
  installedPacks: {},
  browseView: { screen: 'home' },
  browseHistory: [],
  setCatalogPacks: (catalogPacks) => set({ catalogPacks, catalogFetchedAt: Date.now(), catalogError: null }),
  setCatalogFilters: (catalogFilters) => set({ catalogFilters }),
  setCatalogLoading: (catalogLoading) => set({ catalogLoading }),
  setCatalogError: (catalogError) => set({ catalogError }),
  setInstalledPacks: (installedPacks) => set({ installedPacks }),
  updateInstalledPack: (slug, entry) => set({ installedPacks: { ...get().installedPacks, [slug]: entry } }),
  removeInstalledPack: (slug) => set({ installedPacks: without(get().installedPacks, slug) }),
  updateDownloadProgress: (taskId, progress) =>
    set({ activeDownloads: { ...get().activeDownloads, [taskId]: progress } }),
  removeDownloadProgress: (taskId) => set({ activeDownloads: without(get().activeDownloads, taskId) }),
  navigateTo: (view) => set({ browseView: view, browseHistory: [...get().browseHistory, get().browseView] }),
  navigateBack: () => {
    const { browseHistory } = get()
    set({ browseView: browseHistory.at(-1) ?? { screen: 'home' }, browseHistory: browseHistory.slice(0, -1) })
  },
})
