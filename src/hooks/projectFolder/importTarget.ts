import { loadConfig, updateConfig } from '../../services/app/config.ts'
import { findWorkspace, getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { isPackCopy, type LibraryProjectEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import {
  getLibrarySubfolderPath,
  initLibraryFolder,
  readProjectManifest,
} from '../../services/projectFolder/project/libraryFolderService.ts'

export type SaveTargetProject = Pick<LibraryProjectEntry, 'id' | 'name' | 'role' | 'folderPath' | 'modifiedAt' | 'hash'>
const libraryManifest = async (root: string): Promise<ProjectManifest | null> => {
  const manifest = await readProjectManifest(getLibrarySubfolderPath(root)).catch(() => null)
  return manifest?.role === 'library' ? manifest : null
}

/** The project that new content is saved into; null when there is none. */
export async function getDefaultSaveTargetProject(): Promise<SaveTargetProject | null> {
  try {
    const { defaultSaveTarget } = await loadConfig()
    const libraryPath = await findWorkspace()
    const manifest = libraryPath ? await libraryManifest(libraryPath) : null
    const id = typeof defaultSaveTarget === 'string' ? defaultSaveTarget : manifest?.id
    if (!defaultSaveTarget && id) await updateConfig({ defaultSaveTarget: id })
    const known = id ? getLibraryService().getProject(id) : null
    if (known || !manifest) return known
    const folderPath = getLibrarySubfolderPath(libraryPath)
    return { id: manifest.id, name: manifest.name || 'Library', role: 'library', folderPath, modifiedAt: 0, hash: '' }
  } catch {
    return null
  }
}

interface OpenSource {
  id?: string
  role?: string
  folderPath: string | null
}
export type ImportSourceKind = 'no-project' | 'downloaded-pack' | 'theme-source' | 'playlists'

/** A project that somebody sent lies in the user's own folder for downloads, not in the workspace's one for packs. */
const ownDownloads = /^([a-z]:)?\/(users|home)\/[^/]+\/downloads\/[^/]+\/?$/i
/** Why nothing may be imported into the open project; null for an ordinary one. */
export function classifyImportSource(source: OpenSource | null | undefined): ImportSourceKind | null {
  if (!source?.folderPath) return 'no-project'
  const path = source.folderPath.replaceAll('\\', '/')
  const isPack = isPackCopy({ id: source.id ?? '', role: source.role, folderPath: path })
  if (isPack && (source.role === 'download' || !ownDownloads.test(path))) return 'downloaded-pack'
  if (source.role === 'theme' || /(^|\/)Themes\//.test(path)) return 'theme-source'
  return source.role === 'playlists' ? 'playlists' : null
}
export async function decideImportRedirect(source: OpenSource | null) {
  const reason = classifyImportSource(source)
  if (!reason) return { redirected: false, reason, targetFolderPath: source?.folderPath ?? null }
  return { redirected: true, reason, targetFolderPath: (await getDefaultSaveTargetProject())?.folderPath ?? null }
}

async function bootstrapLibrary(): Promise<string | null> {
  try {
    const libraryPath = await findWorkspace()
    if (!libraryPath) return null
    if (!(await libraryManifest(libraryPath))) await initLibraryFolder(libraryPath)
    if (!(await libraryManifest(libraryPath))) return null
    await getLibraryService()
      .rebuildIndex()
      .catch(() => {})
    return getLibrarySubfolderPath(libraryPath)
  } catch (error) {
    console.error('[ensureSafeImportProject] Library bootstrap failed:', error)
    return null
  }
}

/** The folder of the project that new content goes into, made when it is missing; null without a workspace. */
export const ensureLibraryProject = async (): Promise<string | null> =>
  (await getDefaultSaveTargetProject())?.folderPath ?? bootstrapLibrary()

/** For who has none yet. Fails with the reason, as in a folder without the right to write. */
export async function makeLibraryProject(): Promise<string | null> {
  await initLibraryFolder(await getWorkspaceRoot())
  return bootstrapLibrary()
}

export interface ImportProjectDeps {
  /** False when the user keeps the open project. */
  closeProject(): Promise<unknown>
  openProjectByDesktopPath(path: string): Promise<unknown>
  /** Saves the opened project's own settings from then on. */
  enableAutoSync(): void
}
/** Makes sure that a project is open which imports may go into: never a pack, a theme or the playlists. */
export async function ensureSafeImportProject(deps: ImportProjectDeps): Promise<boolean> {
  const { manifest, projectPath } = getProjectFileService()
  const decision = await decideImportRedirect(
    projectPath === null ? null : { id: manifest?.id, role: manifest?.role, folderPath: projectPath },
  )
  if (!decision.redirected) return true
  const target = decision.targetFolderPath ?? (await bootstrapLibrary())
  if (!target) return false
  if (decision.reason !== 'no-project' && (await deps.closeProject()) === false) return false
  if (!(await deps.openProjectByDesktopPath(target))) return false
  deps.enableAutoSync()
  return true
}
