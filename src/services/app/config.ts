import { hasHost } from './hasHost.ts'
import { readLocal, writeLocal } from './localValues.ts'

export interface AppConfig {
  /** The workspace root folder. */
  libraryPath: string
  motionsFolder: string
  connectedServices: Record<string, unknown>
  uiPreferences: { defaultCanvasWidth: number; defaultCanvasHeight: number }
  lastOpenedProject: string | null
  aiSeparateLayersConsentGiven: boolean
  aiSeparateLayersRunsThisMonth: { month: string; count: number }
  lastEditorMode?: string
  defaultSaveTarget?: unknown
  defaultProjectPath?: string
  scriptureTranslation?: string
  activeBrandId?: string | null
}

export const usualWorkspaceName = 'Hesk Editor'
const fileName = 'app-config.json'
const storageKey = 'vty_app_config'
let cached: AppConfig | null = null
let configPath: string | null = null
let updates: Promise<unknown> = Promise.resolve()
/** The file lacks what was changed last, as on a full disk. */
let isBehind = false

export const createDefaultConfig = (): AppConfig => ({
  libraryPath: '',
  motionsFolder: '',
  connectedServices: {},
  uiPreferences: { defaultCanvasWidth: 1920, defaultCanvasHeight: 1080 },
  lastOpenedProject: null,
  aiSeparateLayersConsentGiven: false,
  aiSeparateLayersRunsThisMonth: { month: '', count: 0 },
})

const fileIn = (folder: string) => `${folder}${folder.endsWith('/') ? '' : '/'}${fileName}`
const folderOf = (path: string) => path.slice(0, -fileName.length - 1)
export function setConfigPath(folder: string): void {
  configPath = fileIn(folder)
  cached = null
  isBehind = false
}
export const isConfigPathFor = (folder: string): boolean => configPath === fileIn(folder)
const found = new Set<string>()
export function _resetCache(): void {
  cached = null
  configPath = null
  isBehind = false
  found.clear()
}
/** Asked until the folder is there, and no more: the answer waits for every save that is under way in it. */
export async function isFolderFound(folder: string): Promise<boolean> {
  if (!found.has(folder) && (await globalThis.desktopAPI!.fs.exists(folder))) found.add(folder)
  return found.has(folder)
}

function complete(stored: Partial<AppConfig>): AppConfig {
  const config = { ...createDefaultConfig(), ...stored }
  if (!config.motionsFolder) config.motionsFolder = `${config.libraryPath}/Motions`
  return config
}
const isRecord = (value: unknown): value is Partial<AppConfig> =>
  value !== null && typeof value === 'object' && !Array.isArray(value)

/** The file travels with its folder: another computer, or the same stick in another place, wrote its own path into it. */
function placeIn(folder: string, stored: Partial<AppConfig>): Partial<AppConfig> {
  const { libraryPath: former, motionsFolder } = stored
  const isInside = former && motionsFolder?.startsWith(`${former}/`)
  return {
    ...stored,
    libraryPath: folder,
    ...(isInside && { motionsFolder: folder + motionsFolder!.slice(former.length) }),
  }
}

async function readFile(path: string): Promise<Partial<AppConfig> | null> {
  try {
    const bytes = await globalThis.desktopAPI!.fs.readFile(path)
    const value: unknown = bytes && JSON.parse(new TextDecoder().decode(bytes))
    return isRecord(value) ? placeIn(folderOf(path), value) : null
  } catch {
    return null
  }
}

/** The browser empties local storage when it starts on a full disk. The host still knows the chosen folder. */
async function recoverCopy(): Promise<Partial<AppConfig> | null> {
  const root = hasHost() && !configPath ? await globalThis.desktopAPI!.workspace?.getRoot().catch(() => '') : ''
  if (!root) return null
  const stored = await readFile(fileIn(root))
  // Its drive may not be there yet: the usual folder in its place would be told to the host, and end its memory too.
  const isChosen = stored !== null || !root.replaceAll('\\', '/').endsWith(`/${usualWorkspaceName}`)
  if (!isChosen) return null
  const copy = { ...stored, libraryPath: root }
  if (!cached) writeLocal(storageKey, copy)
  return copy
}

export async function loadConfig(): Promise<AppConfig> {
  const copy = cached ? null : (readLocal<Partial<AppConfig>>(storageKey) ?? (await recoverCopy()))
  if (cached) return cached
  if (hasHost() && !configPath && isRecord(copy) && copy.libraryPath) setConfigPath(copy.libraryPath)
  const stored = hasHost() && configPath ? await readFile(configPath) : null
  const found = stored ?? (isRecord(copy) ? copy : null)
  cached ??= found ? complete(found) : createDefaultConfig()
  return cached
}

export async function saveConfig(config: AppConfig): Promise<void> {
  cached = config
  // A folder that isn't there now must not be made anew: see `requireWorkspace`.
  if (hasHost() && configPath && (await isFolderFound(folderOf(configPath)))) {
    const bytes = new TextEncoder().encode(JSON.stringify(config, null, 2))
    isBehind = await globalThis.desktopAPI!.fs.writeFile(configPath, bytes).then(
      () => false,
      () => true,
    )
  }
  // Holds the folder's name, by which the next start finds the file: a failure here is the caller's to know.
  localStorage.setItem(storageKey, JSON.stringify(config))
}

/** One after the other, so that no update saves over another's fields. */
export function updateConfig(change: Partial<AppConfig>): Promise<void> {
  const turn = updates.then(async () => {
    const known = (cached = { ...(await loadConfig()), ...change })
    const path = configPath
    // Another computer with the same workspace may have changed other fields since.
    const stored = hasHost() && path && !isBehind ? await readFile(path) : null
    if (path === configPath) await saveConfig({ ...known, ...stored, ...change })
  })
  updates = turn.catch(() => {})
  return turn
}
export const getLibraryPath = async (): Promise<string> => (await loadConfig()).libraryPath
export const getLastOpenedProject = async (): Promise<string | null> => (await loadConfig()).lastOpenedProject
