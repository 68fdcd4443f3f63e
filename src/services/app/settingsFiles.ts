import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { getSettingsFilePath, getWorkspaceRoot, readWorkspaceSettingsFile, requireWorkspace } from './workspaceRoot.ts'

/**
 * A file of the workspace's settings; null when there is none, or no host. Fails when there is one that is out of reach,
 * as while it is being synchronised: a new one would end what it holds.
 */
export async function readSettingsFile(name: string, workspaceRoot?: string): Promise<Uint8Array | null> {
  const fs = globalThis.desktopAPI?.fs
  if (!fs) return null
  const root = workspaceRoot ?? (await getWorkspaceRoot())
  const bytes = await readWorkspaceSettingsFile((path) => fs.readFile(path), root, name)
  if (bytes) return bytes
  const path = getSettingsFilePath(root, name)
  if (await fs.exists(path)) throw new UnreadableFileError(path)
  return null
}

/** For whoever has to look into it. */
export const settingsPathOf = async (name: string): Promise<string> =>
  getSettingsFilePath(await getWorkspaceRoot(), name)

export async function writeSettingsFile(name: string, value: object, workspaceRoot?: string): Promise<void> {
  const fs = globalThis.desktopAPI?.fs
  if (!fs) return
  await requireWorkspace()
  const path = getSettingsFilePath(workspaceRoot ?? (await getWorkspaceRoot()), name)
  await fs.writeFile(path, new TextEncoder().encode(JSON.stringify(value, null, 2)))
}
