import type { MakerSettings } from '../makerServices.ts'
import { local, message, request, subscription, type Unsubscribe } from '../members.ts'

export interface FileFilter {
  name: string
  extensions: string[]
}
export interface SaveDialogOptions {
  title?: string
  defaultPath?: string
  buttonLabel?: string
  filters?: FileFilter[]
}
export interface OpenDialogOptions extends SaveDialogOptions {
  properties?: ('openFile' | 'openDirectory' | 'multiSelections' | 'createDirectory')[]
  /** The picked folder, or a picked file's folder, joins the allowed roots unless this is false. */
  allowlistPickedPath?: boolean
}
export interface CrashMarker {
  kind: string
  at: number
  message: string
}
export type DeepLinkAction =
  | { action: 'open'; slug: string; type?: string }
  | { action: 'auth'; params: Record<string, string> }
export interface OpenedFileRequest {
  filePath: string
  /** The project folder that holds the file; null when it is in none. */
  projectPath: string | null
  isZip: boolean
}
export interface MemorySample {
  atEpochMs: number
  mainRssMb: number
  totalMb: number
  byType: Record<string, number>
}
export interface MemoryWarning {
  growthMb: number
  overMs: number
  totalMb: number
}
export type MenuCommand = 'setup-assistant' | 'report-bug' | 'recording-toggle' | 'recording-marker'
/** What the menu bar of every window follows. */
export interface MenuState {
  isAdmin: boolean
  isRecording: boolean
}
export type UpdateChannel = 'latest' | 'beta'
export interface UpdateState {
  status: 'idle' | 'checking' | 'downloading' | 'ready' | 'error'
  updateVersion?: string
  percent?: number
  notes?: string
  error?: string
}

export const appArea = {
  /** Asynchronous here: a path can only be asked for while the file object stays in the page. */
  getPathForFile: local<(file: File) => Promise<string | null>>(),
  isDesktopHost: local<boolean>(),
  isE2EHarness: local<boolean>(),
  showSaveDialog:
    request<(options: SaveDialogOptions) => { canceled: boolean; filePath?: string }>('dialog:showSaveDialog'),
  showOpenDialog:
    request<(options: OpenDialogOptions) => { canceled: boolean; filePaths: string[] }>('dialog:showOpenDialog'),
  /** None for a word that is spelled right. */
  suggestSpellings: request<(word: string) => string[]>('app:suggestSpellings'),
  getVersion: request<() => string>('app:getVersion'),
  getPlatform: request<() => string>('app:getPlatform'),
  getMakerSettings: request<() => MakerSettings>('app:getMakerSettings'),
  getUserDataPath: request<() => string>('app:getUserDataPath'),
  takeCrashMarker: request<() => CrashMarker | null>('app:takeCrashMarker'),
  getProjectsPath: request<() => string>('app:getProjectsPath'),
  getDocumentsPath: request<() => string>('app:getDocumentsPath'),
  openExternal: request<(url: string) => void>('app:openExternal'),
  reloadApp: message<() => void>('app:reload'),
  setAdminState: message<(isAdmin: boolean) => void>('app:setAdminState'),
  showItemInFolder: request<(filePath: string) => void>('shell:showItemInFolder'),
  openPath: request<(filePath: string) => string>('shell:openPath'),
  workspace: {
    setRoot: request<(root: string) => void>('workspace:setRoot'),
    getRoot: request<() => string>('workspace:getRoot'),
  },
  resetAll: request<() => { success: true }>('app:resetAll'),
  secrets: {
    read: request<() => Record<string, unknown>>('secrets:read'),
    write: request<(data: Record<string, unknown>) => void>('secrets:write'),
  },
  onMenuAction: subscription<(action: string) => void>('menu:action'),
  menu: {
    onCommand: subscription<(command: { command: MenuCommand }) => void>('menu:command'),
    onState: local<(callback: (state: MenuState) => void) => Unsubscribe>(),
  },
  onDeepLink: local<(callback: (action: DeepLinkAction) => void) => Unsubscribe>(),
  onOpenHeskFile: local<(callback: (request: OpenedFileRequest) => void) => Unsubscribe>(),
  onOpenHeskProject: local<(callback: (archivePath: string) => void) => Unsubscribe>(),
  openHeskFilePath: request<(filePath: string) => void>('heskfile:openPath'),
  /** Has no end function: the listener lives as long as the window. */
  onSystemWake: local<(callback: () => void) => void>(),
  onWindowVisibility: local<(callback: (visible: boolean) => void) => Unsubscribe>(),
  setMemoryWatchdog: message<(enabled: boolean) => void>('memory:setWatchdog'),
  onMemorySample:
    local<
      (
        onSample: (sample: MemorySample) => void,
        onWarning: (warning: MemoryWarning, sample: MemorySample) => void,
      ) => Unsubscribe
    >(),
  updater: {
    getState:
      request<() => { version: string; channel: UpdateChannel; updatesAvailable: boolean; update: UpdateState }>(
        'updater:getState',
      ),
    setChannel: request<(channel: UpdateChannel) => void>('updater:setChannel'),
    checkNow: request<() => { available: boolean; version?: string }>('updater:checkNow'),
    restartAndInstall: request<() => void>('updater:restartAndInstall'),
    onState: subscription<(state: UpdateState) => void>('updater:state'),
  },
}

/** Channels that only the bridge itself uses: behind members that do more than forward, and its own reports. */
export const appInternal = {
  deepLink: subscription<(action: DeepLinkAction) => void>('deeplink:action'),
  deepLinkSubscribe: message<() => void>('deeplink:subscribe'),
  openHeskFile: subscription<(request: OpenedFileRequest) => void>('open-hesk-file'),
  openHeskFileSubscribe: message<() => void>('heskfile:subscribe'),
  openHeskProject: subscription<(archivePath: string) => void>('open-hesk-project'),
  openHeskProjectSubscribe: message<() => void>('heskproject:subscribe'),
  menuState: subscription<(state: MenuState) => void>('menu:state'),
  getMenuState: request<() => MenuState>('menu:getState'),
  systemWake: subscription<() => void>('system:wake'),
  windowVisibility: subscription<(visible: boolean) => void>('window:visibility'),
  getWindowVisibility: request<() => boolean>('window:getVisibility'),
  memorySample: subscription<(sample: MemorySample) => void>('memory:sample'),
  memoryGrowth: subscription<(warning: MemoryWarning, sample: MemorySample) => void>('memory:growth'),
  memoryFootprint: message<(report: { privateKb: number; heapKb: number }) => void>('memory:footprint'),
}
