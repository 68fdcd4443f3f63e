import type { DesktopApi } from '../../../bridge/contract.ts'
import {
  _resetCache,
  createDefaultConfig,
  isConfigPathFor,
  loadConfig,
  saveConfig,
  setConfigPath,
  updateConfig,
  type AppConfig,
} from '../../services/app/config.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'
import {
  getWorkspaceRoot,
  notifyWorkspaceRootChanged,
  pushWorkspaceRootToMain,
} from '../../services/app/workspaceRoot.ts'
import { isAtOrBelow } from '../../services/projectFolder/library/folderPaths.ts'
import { initLibraryFolder } from '../../services/projectFolder/project/libraryFolderService.ts'
import { forgetLastProject } from '../files/lastProject.ts'
import { mirrorConfigToLocalStorage } from './mirrorConfig.ts'

export interface WorkspaceSetup {
  root: string
  /** The folder was no workspace before. */
  fresh: boolean
}
type HostFiles = DesktopApi['fs']

const configName = 'app-config.json'
const configCopyKey = 'vty_app_config'
/** Older versions put their workspace one level below the folder that was chosen. */
const innerFolder = 'Vantry'

const wanted = [
  ['app settings (app-config.json)', configName],
  ['Projects', 'Projects'],
  ['Library', 'Library'],
  ['Library/project.hesk', 'Library/project.hesk'],
  ['Themes', 'Themes'],
  ['Playlists', 'Playlists'],
  ['Downloads', 'Downloads'],
  ['Settings', 'Settings'],
] as const

const messageOf = (error: unknown) => (error instanceof Error ? error.message : String(error))

async function findRoot(fs: HostFiles, chosen: string): Promise<string> {
  const inner = `${chosen}/${innerFolder}`
  const isOuter = await fs.exists(`${chosen}/${configName}`)
  return !isOuter && (await fs.exists(`${inner}/${configName}`)) ? inner : chosen
}

async function createRoot(fs: HostFiles, root: string): Promise<void> {
  const failed = `Couldn't create the workspace folder at "${root}"`
  try {
    if (!(await fs.exists(root))) await fs.mkdir(root)
  } catch (error) {
    throw new Error(`${failed} — ${messageOf(error)}`, { cause: error })
  }
  if (await fs.exists(root)) return
  throw new Error(`${failed}. Check that the location exists and Hesk Editor has permission to write there.`)
}

interface Former {
  config: AppConfig | null
  root: string
}
async function writeConfig(
  root: string,
  fresh: boolean,
  { config: previous, root: formerRoot }: Former,
): Promise<void> {
  const motions = `${root}/Motions`
  // Whoever worked in this folder without having chosen it keeps the settings.
  const kept = formerRoot === root ? previous : null
  if (fresh) return saveConfig({ ...createDefaultConfig(), ...kept, libraryPath: root, motionsFolder: motions })
  const { motionsFolder } = await loadConfig()
  const isOfPrevious = previous?.libraryPath && isAtOrBelow(motionsFolder, previous.libraryPath)
  await updateConfig({ libraryPath: root, motionsFolder: !motionsFolder || isOfPrevious ? motions : motionsFolder })
}

async function createFolders(fs: HostFiles, root: string): Promise<void> {
  try {
    await initLibraryFolder(root)
  } catch (error) {
    throw new Error(`Couldn't set up the workspace inside "${root}" — ${messageOf(error)}`, { cause: error })
  }
  for (const [label, path] of wanted) {
    if (await fs.exists(`${root}/${path}`)) continue
    throw new Error(
      `Set up the workspace at "${root}" but ${label} is still missing on disk. Hesk Editor may not have permission to write there — pick another folder.`,
    )
  }
}

/** Whoever never chose a folder has all settings in the page's copy: it comes back as it was. */
async function returnTo(previous: AppConfig | null, copy: unknown): Promise<void> {
  if (previous?.libraryPath) {
    setConfigPath(previous.libraryPath)
    return saveConfig(previous).catch(() => {})
  }
  _resetCache()
  if (copy === null) removeLocal(configCopyKey)
  else writeLocal(configCopyKey, copy)
}

/** Makes a folder the workspace, complete on the disk. When that fails, the one before stays; the message is for the user. */
export async function setWorkspaceRoot(path: string): Promise<WorkspaceSetup> {
  const chosen = path.trim().replace(/(?<=.)\/$/, '')
  if (!chosen) throw new Error('Choose a folder for your workspace.')
  const fs = hasHost() ? globalThis.desktopAPI?.fs : undefined
  if (!fs) throw new Error('Choosing a workspace folder needs the desktop app.')
  await fs.addAllowedPath(chosen)
  const root = await findRoot(fs, chosen)
  await createRoot(fs, root)
  const fresh = !(await fs.exists(`${root}/${configName}`))
  const previous = await loadConfig().catch(() => null)
  const formerRoot = await getWorkspaceRoot()
  const wasCurrent = isConfigPathFor(root)
  const copy = readLocal(configCopyKey)
  setConfigPath(root)
  try {
    await writeConfig(root, fresh, { config: previous, root: formerRoot })
    await createFolders(fs, root)
    if (!wasCurrent) mirrorConfigToLocalStorage(await loadConfig())
  } catch (error) {
    await returnTo(previous, copy)
    throw error
  }
  if (formerRoot !== root) {
    forgetLastProject()
    // Whoever follows lets go of everything, live outputs included.
    notifyWorkspaceRootChanged()
  }
  await pushWorkspaceRootToMain()
  return { root, fresh }
}
