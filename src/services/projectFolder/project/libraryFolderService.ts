import { loadConfig, updateConfig } from '../../app/config.ts'
import { requireWorkspace } from '../../app/workspaceRoot.ts'
import { toProjectFolderName } from '../fileNames.ts'
import { generateUuid } from '../../../model/ids.ts'
import type { ProjectManifest } from '../../../model/records.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { buildProjectManifest, seedProjectFolder } from './projectLayout.ts'
import { withKeyLock } from './projectPathLock.ts'
import { createWebProject } from './webProjects.ts'
import {
  getLibrarySubfolderPath,
  getPlaylistsPath,
  getProjectsPath,
  hostFs,
  isOnDisk,
  readHostRecord,
  workspaceFolders,
} from './workspaceFolders.ts'

export * from './workspaceFolders.ts'

/** Of whatever type; null when there is none that can be read. */
export const readProjectManifest = (folder: string): Promise<ProjectManifest | null> =>
  readHostRecord<ProjectManifest>(`${folder}/project.hesk`)

/** Answers the id of a manifest that it wrote. One that exists, even unreadable, stays: its id is known elsewhere. */
async function ensureSystemProject(folder: string, name: string, role: string): Promise<string | null> {
  const fs = hostFs()!
  let written: string | null = null
  if (!(await fs.exists(`${folder}/project.hesk`))) {
    const [now, id] = [new Date().toISOString(), generateUuid()]
    const manifest = { type: 'project', heskVersion: 1, id, name, role, createdAt: now, updatedAt: now, files: [] }
    await new DesktopStorageBackend(folder).writeJSON('project.hesk', manifest)
    written = id
  }
  if (!(await fs.exists(`${folder}/files`))) await fs.mkdir(`${folder}/files`)
  return written
}

/** Makes the workspace complete. Safe to call again and again, also at the same time. */
export async function initLibraryFolder(workspaceRoot: string): Promise<void> {
  const fs = hostFs()
  if (!fs) return
  await withKeyLock(`workspace ${workspaceRoot}`, async () => {
    await requireWorkspace()
    await fs.addAllowedPath(workspaceRoot)
    for (const folder of [workspaceRoot, ...workspaceFolders.map((path) => path(workspaceRoot))]) {
      if (!(await fs.exists(folder))) await fs.mkdir(folder)
    }
    const libraryFolder = getLibrarySubfolderPath(workspaceRoot)
    const written = await ensureSystemProject(libraryFolder, 'Library', 'library')
    await ensureSystemProject(getPlaylistsPath(workspaceRoot), 'Playlists', 'playlists')
    if ((await loadConfig()).defaultSaveTarget) return
    const defaultSaveTarget = written ?? (await readProjectManifest(libraryFolder))?.id
    if (defaultSaveTarget) await updateConfig({ defaultSaveTarget })
  })
}

/** A new project under Projects; answers its folder. */
export async function createWorkspaceProject(
  workspaceRoot: string,
  name: string,
  { pack = false }: { pack?: boolean } = {},
): Promise<string> {
  if (!hostFs()) return createWebProject(name)
  await requireWorkspace()
  const folderName = toProjectFolderName(name)
  const folder = `${getProjectsPath(workspaceRoot)}/${folderName}`
  return withKeyLock(`create ${folder.toLowerCase()}`, async () => {
    if (await isOnDisk(folder)) throw new Error(`A project named "${folderName}" already exists`)
    const manifest = buildProjectManifest(name, { folderName, pack })
    await seedProjectFolder(new DesktopStorageBackend(folder), { manifest, folderName, legacyAssetManifest: true })
    return folder
  })
}

/** With everything in it. */
export async function deleteProjectFolder(folder: string): Promise<void> {
  await hostFs()!.rmdir(folder)
}
