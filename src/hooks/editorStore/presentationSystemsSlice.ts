import {
  readBackendType,
  readFreeShowSettings,
  readPPConnectionSettings,
  saveBackendType,
  saveFreeShowSettings,
  savePPConnectionSettings,
} from '../../services/presentationSystems/connectionSettings.ts'
import type { Address, BackendType, Named } from '../../services/presentationSystems/records.ts'
import type { ThemeGroup } from '../../services/proPresenter/network/themes.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'

type Status = 'disconnected' | 'connecting' | 'connected' | 'error'
export interface DetectedLibrary {
  path: string
  name: string
  proCount: number
}

function initialFields() {
  const [proPresenter, freeShow] = [readPPConnectionSettings(), readFreeShowSettings()]
  return {
    ctrlBackendType: readBackendType(),
    ppHost: proPresenter.host,
    ppPort: proPresenter.port,
    ppAutoConnect: proPresenter.autoConnect,
    ppStatus: 'disconnected' as Status | 'reconnecting',
    ppVersion: null as string | null,
    ppScanning: false,
    ppScanPort: null as number | null,
    /** The program began the search, not the user. */
    ppSilentSearch: false,
    ppLibraries: [] as Named[],
    ppLibraryPath: proPresenter.libraryPath,
    ppDetectedLibraries: [] as DetectedLibrary[],
    ppLibraryBrowserOpen: false,
    /** Local addresses of pictures, the oldest first. */
    ppThumbnailCache: new Map<string, string>() as ReadonlyMap<string, string>,
    ppBrowserSearchQuery: '',
    ppBrowserView: 'grid' as 'grid' | 'list',
    ppImporting: false,
    ppSaveDialogOpen: false,
    ppSaveInProgress: false,
    ppThemeBrowserOpen: false,
    /** Null until ProPresenter has answered. */
    ppThemeGroups: null as ThemeGroup[] | null,
    ppActiveThemeId: null as string | null,
    ppActiveThemeSlideId: null as string | null,
    ppThemeEditDirty: false,
    fsHost: freeShow.host,
    fsPort: freeShow.port,
    fsAutoConnect: freeShow.autoConnect,
    fsStatus: 'disconnected' as Status,
    fsVersion: null as string | null,
  }
}

export interface ProPresenterConnection {
  attemptLaunchConnect(): Promise<void>
  discoverAndConnect(options?: { silent?: boolean }): Promise<void>
  connectToProPresenter(): Promise<void>
  disconnectFromProPresenter(): Promise<void>
}
export interface ProPresenterLibraryActions {
  loadPPLibraries(): Promise<void>
  detectPPLibraries(): Promise<DetectedLibrary[]>
  resolvePPLibraryPath(): Promise<string | null>
  loadPPThemes(): Promise<void>
}
export interface FreeShowConnection {
  connectToFreeShow(): Promise<void>
  discoverAndConnectFreeShow(): Promise<void>
  disconnectFromFreeShow(): Promise<void>
}
interface SettingActions {
  setCtrlBackendType(type: BackendType): void
  setPPHost(host: string): void
  setPPPort(port: number): void
  setPPAutoConnect(isOn: boolean): void
  setPPLibraryPath(path: string | null): void
  setFSHost(host: string): void
  setFSPort(port: number): void
  setFSAutoConnect(isOn: boolean): void
}
interface ScreenActions {
  openPPLibraryBrowser(): void
  closePPLibraryBrowser(): void
  setPPBrowserSearchQuery(query: string): void
  setPPBrowserView(view: 'grid' | 'list'): void
  setPPImporting(isImporting: boolean): void
  cachePPThumbnail(key: string, address: string): void
  openSaveToProPresenterDialog(): void
  closeSaveToProPresenterDialog(): void
  setPPSaveInProgress(isSaving: boolean): void
  openPPThemeBrowser(): void
  closePPThemeBrowser(): void
  setPPActiveTheme(themeId: string | null, slideId: string | null): void
  setPPThemeEditDirty(isDirty: boolean): void
}
type NetworkActions = ProPresenterConnection & ProPresenterLibraryActions & FreeShowConnection

/** The connections to ProPresenter and FreeShow, and the screens that look into ProPresenter. */
export interface PresentationSystemsSlice
  extends ReturnType<typeof initialFields>, NetworkActions, SettingActions, ScreenActions {}

export const connectedProPresenter = ({ ppStatus, ppHost, ppPort }: PresentationSystemsSlice): Address | null =>
  ppStatus === 'connected' ? { host: ppHost, port: ppPort } : null

function networkActions(set: EditorSet, get: EditorGet): NetworkActions {
  let loading: Promise<NetworkActions> | undefined
  const loaded = () =>
    (loading ??= import('../presentationSystems/networkActions.ts').then((module) =>
      module.createNetworkActions(set, get),
    ))
  return {
    attemptLaunchConnect: async () => (await loaded()).attemptLaunchConnect(),
    discoverAndConnect: async (options) => (await loaded()).discoverAndConnect(options),
    connectToProPresenter: async () => (await loaded()).connectToProPresenter(),
    disconnectFromProPresenter: async () => (await loaded()).disconnectFromProPresenter(),
    loadPPLibraries: async () => (await loaded()).loadPPLibraries(),
    detectPPLibraries: async () => (await loaded()).detectPPLibraries(),
    resolvePPLibraryPath: async () => (await loaded()).resolvePPLibraryPath(),
    loadPPThemes: async () => (await loaded()).loadPPThemes(),
    connectToFreeShow: async () => (await loaded()).connectToFreeShow(),
    discoverAndConnectFreeShow: async () => (await loaded()).discoverAndConnectFreeShow(),
    disconnectFromFreeShow: async () => (await loaded()).disconnectFromFreeShow(),
  }
}

const settingActions = (set: EditorSet, get: EditorGet): SettingActions => ({
  setCtrlBackendType(ctrlBackendType) {
    set({ ctrlBackendType })
    saveBackendType(ctrlBackendType)
  },
  setPPHost(host) {
    set({ ppHost: host })
    savePPConnectionSettings({ host })
  },
  setPPPort(port) {
    set({ ppPort: port })
    savePPConnectionSettings({ port })
  },
  setPPAutoConnect(autoConnect) {
    set({ ppAutoConnect: autoConnect })
    savePPConnectionSettings({ autoConnect, autoConnectExplicit: true })
    if (!autoConnect && get().ppStatus === 'reconnecting') void get().disconnectFromProPresenter()
  },
  setPPLibraryPath(libraryPath) {
    set({ ppLibraryPath: libraryPath })
    savePPConnectionSettings({ libraryPath })
  },
  setFSHost(host) {
    set({ fsHost: host })
    saveFreeShowSettings({ host })
  },
  setFSPort(port) {
    set({ fsPort: port })
    saveFreeShowSettings({ port })
  },
  setFSAutoConnect(autoConnect) {
    set({ fsAutoConnect: autoConnect })
    saveFreeShowSettings({ autoConnect })
  },
})

const thumbnailsKept = 300

function withThumbnail(cache: ReadonlyMap<string, string>, key: string, address: string): Map<string, string> {
  const entries = [...cache].filter(([other]) => other !== key).slice(1 - thumbnailsKept)
  const next = new Map(entries).set(key, address)
  for (const [other, old] of cache) if (next.get(other) !== old) URL.revokeObjectURL(old)
  return next
}

const screenActions = (set: EditorSet, get: EditorGet): ScreenActions => ({
  openPPLibraryBrowser() {
    set({ ppLibraryBrowserOpen: true })
    if (get().ppStatus === 'connected') void get().loadPPLibraries()
  },
  closePPLibraryBrowser() {
    for (const address of get().ppThumbnailCache.values()) URL.revokeObjectURL(address)
    set({ ppLibraryBrowserOpen: false, ppThumbnailCache: new Map(), ppBrowserSearchQuery: '' })
  },
  setPPBrowserSearchQuery: (ppBrowserSearchQuery) => set({ ppBrowserSearchQuery }),
  setPPBrowserView: (ppBrowserView) => set({ ppBrowserView }),
  setPPImporting: (ppImporting) => set({ ppImporting }),
  cachePPThumbnail: (key, address) => set({ ppThumbnailCache: withThumbnail(get().ppThumbnailCache, key, address) }),
  openSaveToProPresenterDialog: () => set({ ppSaveDialogOpen: true }),
  closeSaveToProPresenterDialog: () => set({ ppSaveDialogOpen: false }),
  setPPSaveInProgress: (ppSaveInProgress) => set({ ppSaveInProgress }),
  openPPThemeBrowser() {
    set({ ppThemeBrowserOpen: true })
    void get().loadPPThemes()
  },
  closePPThemeBrowser: () => set({ ppThemeBrowserOpen: false }),
  setPPActiveTheme: (ppActiveThemeId, ppActiveThemeSlideId) => set({ ppActiveThemeId, ppActiveThemeSlideId }),
  setPPThemeEditDirty: (ppThemeEditDirty) => set({ ppThemeEditDirty }),
})

export const createPresentationSystemsSlice: SliceCreator<PresentationSystemsSlice> = (set, get) => ({
  ...initialFields(),
  ...networkActions(set, get),
  ...settingActions(set, get),
  ...screenActions(set, get),
})
