import { isFolderFound, loadConfig, usualWorkspaceName } from './config.ts'
import { hasHost } from './hasHost.ts'

const subscribers = new Set<() => void>()
const warned = new Set<string>()

/** Linux desktops that change their language get another folder for documents, and everything stays in the first. */
async function findFormerRoot(usual: string): Promise<string | null> {
  try {
    const { workspace } = globalThis.desktopAPI!
    if (await isFolderFound(usual)) return null
    const former = await workspace.getRoot()
    return former.endsWith(`/${usualWorkspaceName}`) && (await isFolderFound(former)) ? former : null
  } catch {
    return null
  }
}
export async function getDefaultWorkspaceRoot(): Promise<string> {
  if (!hasHost()) return `~/Documents/${usualWorkspaceName}`
  const usual = `${await globalThis.desktopAPI!.getDocumentsPath()}/${usualWorkspaceName}`
  return (await findFormerRoot(usual)) ?? usual
}
export async function getWorkspaceRoot(): Promise<string> {
  const config = await loadConfig().catch(() => null)
  return config?.libraryPath || getDefaultWorkspaceRoot()
}
/** Where projects are listed from: the folder that the person chose, else the usual one once there is something in it. */
export async function findWorkspace(): Promise<string> {
  const chosen = (await loadConfig()).libraryPath
  if (chosen || !hasHost()) return chosen
  const usual = await getDefaultWorkspaceRoot()
  return (await isFolderFound(usual)) ? usual : ''
}
/** The folder that the person chose, while it isn't there: its drive is unplugged, or somebody renamed it in the cloud. */
export async function findMissingWorkspace(): Promise<string | null> {
  const chosen = hasHost() ? (await loadConfig()).libraryPath : ''
  if (!chosen) return null
  const { fs } = globalThis.desktopAPI!
  await fs.addAllowedPath(chosen)
  return (await fs.exists(chosen)) ? null : chosen
}
export const missingWorkspaceText = (folder: string): string =>
  `Your workspace folder is not at ${folder}. Connect its drive and start Hesk Editor again, or choose the folder under File ▸ Settings ▸ Storage.`
/** Made anew, an empty one would take the place of the real one, for everybody who shares it. */
export async function requireWorkspace(): Promise<void> {
  const chosen = hasHost() ? (await loadConfig()).libraryPath : ''
  if (!chosen || (await isFolderFound(chosen)) || !(await findMissingWorkspace())) return
  throw new Error(missingWorkspaceText(chosen))
}
export const getSettingsFilePath = (root: string, name: string): string => `${root}/Settings/${name}`

/** Older versions kept the folder in small letters. */
export async function readWorkspaceSettingsFile<T>(
  read: (path: string) => Promise<T | null | undefined>,
  root: string,
  name: string,
): Promise<T | null | undefined> {
  const path = getSettingsFilePath(root, name)
  const found = await read(path)
  if (found != null) return found
  const legacyPath = `${root}/settings/${name}`
  const legacy = await read(legacyPath)
  if (legacy != null && !warned.has(legacyPath)) {
    warned.add(legacyPath)
    console.warn(
      `[workspaceRoot] ${name} found only at legacy path ${legacyPath} — reading it. Future writes go to ${path}.`,
    )
  }
  return legacy
}

export function onWorkspaceRootChanged(listener: () => void): () => void {
  subscribers.add(listener)
  return () => void subscribers.delete(listener)
}
export function notifyWorkspaceRootChanged(): void {
  for (const listener of Array.from(subscribers)) {
    try {
      listener()
    } catch (error) {
      console.error('[workspaceRoot] root-change subscriber threw:', error)
    }
  }
}
/** The host keeps a copy that media and shared projects follow. Sent at every start and after each change. */
export async function pushWorkspaceRootToMain(): Promise<void> {
  await globalThis.desktopAPI?.workspace?.setRoot(await getWorkspaceRoot())
}
