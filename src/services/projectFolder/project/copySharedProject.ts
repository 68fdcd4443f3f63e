import { freeName, toProjectFolderName } from '../fileNames.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { getManifestStore, manifestPlace } from './manifestStore.ts'
import { getProjectsPath, hostFs } from './workspaceFolders.ts'

/** Into the workspace, beside whatever has that name already. Answers the copy's folder. */
export async function copySharedProject(path: string, name: string, workspaceRoot: string): Promise<string> {
  const fs = hostFs()
  if (!fs) throw new Error('Copying a project needs the desktop app.')
  const projects = getProjectsPath(workspaceRoot)
  const taken = (await fs.exists(projects)) ? await fs.readdir(projects) : []
  const folderName = freeName(
    toProjectFolderName(name),
    taken.map((entry) => entry.name),
  )
  const copy = `${projects}/${folderName}`
  await fs.copyDirectory(path, copy)
  // With the same id, playlists that name the shared project would play the copy.
  await getManifestStore(manifestPlace(new DesktopStorageBackend(copy))).change((manifest) => ({
    ...manifest,
    id: crypto.randomUUID(),
    name: folderName,
  }))
  return copy
}
