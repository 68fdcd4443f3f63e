import { readFileSync } from 'node:fs'
import { mkdir, readFile, rm, stat } from 'node:fs/promises'
import { dirname, join, resolve } from 'node:path'
import type { CrashMarker, OpenDialogOptions, SaveDialogOptions } from '../../bridge/areas/app.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { ACCESS_DENIED, type AllowedPaths } from '../allowedPaths.ts'
import { crashPaths } from '../crashRecords.ts'
import type { Host } from '../host.ts'
import { isOpenableWithDefaultApp } from '../openableFiles.ts'
import { programFolder } from '../launch.ts'
import { readMakerSettings } from '../makerServices.ts'
import type { FileAsk } from '../shell/shell.ts'

type AppHost = Pick<Host, 'router' | 'shell' | 'files' | 'mainWindow' | 'userDataFolder' | 'reloadMainWindow'>

export const NOT_OPENABLE = 'Refused: Hesk Editor only opens media and documents with the system default app'

export function readVersion(): string {
  const { version } = JSON.parse(readFileSync(join(programFolder, 'package.json'), 'utf8')) as { version: string }
  return version
}

function allowFolders(allowedPaths: AllowedPaths, folders: string[]): void {
  const isNew = folders.map((folder) => allowedPaths.registerAllowedPath(folder))
  if (isNew.includes(true)) allowedPaths.persistAllowedPaths()
}

async function folderOf(picked: string): Promise<string> {
  const path = resolve(picked)
  const found = await stat(path).catch(() => null)
  return found?.isDirectory() ? path : dirname(path)
}

function registerDialogs({ router, shell, files, mainWindow }: AppHost): void {
  const asked = ({ title, defaultPath, buttonLabel, filters }: SaveDialogOptions = {}): FileAsk => {
    const parent = mainWindow()
    return { title, defaultPath, buttonLabel, filters, ...(parent && { parent }) }
  }
  router.handle(desktopApi.showSaveDialog, async (_from, options) => {
    const filePath = await shell.dialogs.save(asked(options))
    if (!filePath) return { canceled: true }
    allowFolders(files.allowedPaths, [dirname(resolve(filePath))])
    return { canceled: false, filePath }
  })
  router.handle(desktopApi.showOpenDialog, async (_from, options: OpenDialogOptions = {}) => {
    const { properties = [], allowlistPickedPath = true } = options
    const folders = properties.includes('openDirectory')
    const multiple = properties.includes('multiSelections')
    const filePaths = await shell.dialogs.open({ ...asked(options), folders, multiple })
    if (allowlistPickedPath) allowFolders(files.allowedPaths, await Promise.all(filePaths.map(folderOf)))
    return { canceled: !filePaths.length, filePaths }
  })
}

/** Read once: the next start must not tell of the same crash again. */
async function takeCrashMarker(userDataFolder: string): Promise<CrashMarker | null> {
  const { marker } = crashPaths(userDataFolder)
  try {
    const text = await readFile(marker, 'utf8')
    await rm(marker)
    return JSON.parse(text) as CrashMarker
  } catch {
    return null
  }
}

function registerSystemRequests({ router, shell, files }: AppHost): void {
  router.handle(desktopApi.openExternal, async (_from, address) => {
    if (/^https?:\/\//i.test(address)) await shell.system.openAddress(address)
  })
  router.handle(desktopApi.showItemInFolder, (_from, path) => shell.system.showInFolder(path))
  router.handle(desktopApi.openPath, (_from, path) => {
    if (!files.allowedPaths.isPathAllowed(path)) return ACCESS_DENIED
    return isOpenableWithDefaultApp(path) ? shell.system.openFile(path) : NOT_OPENABLE
  })
}

async function resetAll({ shell, files }: AppHost): Promise<{ success: true }> {
  files.secrets.reset()
  await shell.clearOwnStorage()
  await rm(join(files.workspaceRoot.getWorkspaceRootMain(), 'app-config.json'), { force: true })
  files.workspaceRoot.clearWorkspaceRootMainOverride()
  return { success: true }
}

/** What pages ask about the program and of the system around it. */
export function registerAppHandlers(host: AppHost): void {
  const { router, files, userDataFolder } = host
  registerDialogs(host)
  registerSystemRequests(host)
  const version = readVersion()
  router.handle(desktopApi.getVersion, () => version)
  router.handle(desktopApi.getPlatform, () => process.platform)
  router.handle(desktopApi.getMakerSettings, () => readMakerSettings())
  router.handle(desktopApi.getUserDataPath, () => userDataFolder)
  router.handle(desktopApi.getDocumentsPath, () => files.systemFolders.documents)
  router.handle(desktopApi.getProjectsPath, async () => {
    const folder = join(userDataFolder, 'projects')
    await mkdir(folder, { recursive: true })
    return folder
  })
  router.handle(desktopApi.takeCrashMarker, () => takeCrashMarker(userDataFolder))
  router.handle(desktopApi.resetAll, () => resetAll(host))
  router.listen(desktopApi.reloadApp, () => void host.reloadMainWindow())
}
