import { hasHost } from '../../services/app/hasHost.ts'
import { getWorkspaceRoot } from '../../services/app/workspaceRoot.ts'
import { packAddress } from '../../services/packs/packAddresses.ts'
import { foldName, toProjectFolderName, toSlug } from '../../services/projectFolder/fileNames.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { createNewProjectFolder } from '../../services/projectFolder/project/createNewProjectFolder.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { joinAssetPorts } from '../../services/projectFolder/assets/assetPorts.ts'
import { isSameFolder } from '../../services/projectFolder/library/folderPaths.ts'
import { findProjectFolder } from '../../services/projectFolder/library/libraryReady.ts'
import { isOneFolder } from '../../services/projectFolder/library/realFolders.ts'
import {
  createWorkspaceProject,
  getProjectsPath,
  initLibraryFolder,
  listFolder,
} from '../../services/projectFolder/project/libraryFolderService.ts'
import { getManifestStore, manifestPlace } from '../../services/projectFolder/project/manifestStore.ts'
import { joinProjectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { claimFolder, inUseMessage } from '../../services/projectFolder/project/projectClaim.ts'
import { reachFolder, silentDriveMessage } from '../../services/projectFolder/project/silentDrives.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { createWebProject, WEB_PROJECTS_ROOT } from '../../services/projectFolder/project/webProjects.ts'
import { currentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import {
  canPickFolders,
  getStoredDirectoryHandle,
  pickProjectFolder,
  storeDirectoryHandle,
} from '../../services/projectFolder/storage/directoryHandleStore.ts'
import { isDropboxConnected } from '../../services/projectFolder/storage/dropbox/dropboxAuth.ts'
import {
  DropboxStorageBackend,
  listDropboxProjectManifests,
} from '../../services/projectFolder/storage/dropbox/DropboxStorageBackend.ts'
import { FilesystemBackend } from '../../services/projectFolder/storage/filesystemBackend.ts'
import { readRecord } from '../../services/projectFolder/storage/readRecord.ts'
import { S3StorageBackend } from '../../services/projectFolder/storage/s3StorageBackend.ts'
import { normalizeStoragePath } from '../../services/projectFolder/storage/storageBackend.ts'
import { saveBeforeLeaving } from '../saving/leaveProject.ts'
import { applyLocalStorage } from './applyLocalStorage.ts'
import { copyStorageTree } from './copyStorageTree.ts'
import { folderState, openProject } from './folderState.ts'
import { listAllProjects } from './listAllProjects.ts'
import { enableAutoSync, inProjectTurn, leaveOpenProject, openPlace, Refusal } from './openProject.ts'
import { readOrMendManifest } from '../../services/projectFolder/project/damagedManifest.ts'

type Opened = Promise<ProjectService | null>
type Progress = (message: string, percent: number) => void

/** Runs an opening. It never throws: the user is told by `error`, in the operation's own words unless it was refused. */
function attempt(what: string, fallback: string, open: () => Opened): Opened {
  return inProjectTurn(async () => {
    folderState.setState({ isLoading: true, error: null })
    try {
      return await open()
    } catch (error) {
      console.error(`[useProjectFolderV2] ${what}:`, error)
      folderState.setState({ error: error instanceof Refusal ? error.message : fallback })
      return null
    } finally {
      folderState.setState({ isLoading: false })
    }
  })
}
const refuse = (message: string): never => {
  throw new Refusal(message)
}

async function openHostFolder(path: string): Opened {
  // Everything that opens or closes a project would wait behind this one.
  if (!(await reachFolder(path))) return refuse(silentDriveMessage(path))
  const backend = new DesktopStorageBackend(path)
  const manifest = await readOrMendManifest(path).catch((error: Error) => refuse(error.message))
  if (!manifest) {
    console.warn(`[useProjectFolderV2] No project.hesk found at: ${path}`)
    return refuse('Not a valid project folder')
  }
  return openPlace({ backend, path: '', hostPath: path, storageMode: 'filesystem', folderName: lastSegment(path) })
}
async function openWebFolder(path: string): Opened {
  const clean = normalizeStoragePath(path)
  if (!clean.startsWith(`${WEB_PROJECTS_ROOT}/`)) return refuse('Not a valid project folder')
  const backend = currentStorageBackend()
  const manifest = await backend.readJSON<ProjectManifest>(`${clean}/project.hesk`)
  if (!manifest) return refuse('Project not found')
  const folderName = manifest.name || lastSegment(clean)
  return openPlace({ backend, path: clean, storageMode: 'opfs', folderName })
}
const openFolder = (path: string) => (hasHost() ? openHostFolder(path) : openWebFolder(path))
export const openProjectByDesktopPath = (path: string): Opened =>
  attempt('Failed to open project', 'Failed to open project', () => openFolder(path))

async function openHandle(handle: FileSystemDirectoryHandle): Opened {
  const backend = new FilesystemBackend(handle)
  const found = await backend.readJSON<ProjectManifest>('project.hesk')
  if (!found && !(await backend.directoryExists('files')))
    return refuse('Selected folder does not contain a Hesk Editor project')
  const manifest = found ?? { id: handle.name, name: handle.name }
  await storeDirectoryHandle(manifest.id, handle).catch(() => {})
  const place = { backend, path: '', storageMode: 'filesystem' as const, folderName: handle.name, manifest }
  const project = await openPlace(place)
  project?.cleanupStaleFolders().catch((error: unknown) => {
    console.warn('[useProjectFolderV2] Failed to cleanup stale folders:', error)
  })
  return project
}
export async function openProjectFromFolder(): Opened {
  if (!canPickFolders()) {
    folderState.setState({ error: 'File System Access API not supported in this browser' })
    return null
  }
  const handle = await pickProjectFolder().catch(() => null)
  const failed = 'Failed to open project from folder'
  return handle && attempt(failed, failed, () => openHandle(handle))
}
export const restoreFilesystemProject = (id: string): Opened =>
  attempt('Failed to restore project', 'Failed to open project', async () => {
    const handle = await getStoredDirectoryHandle(id)
    return handle && openHandle(handle)
  })

/** In the workspace, where the user finds it again; under the first name that is free there. */
async function createInWorkspace(name: string): Promise<string> {
  const root = await getWorkspaceRoot()
  await initLibraryFolder(root)
  const taken = new Set((await listFolder(getProjectsPath(root))).map((entry) => foldName(entry.name)))
  let wanted = name
  for (let count = 2; taken.has(foldName(toProjectFolderName(wanted))); count++) wanted = `${name} ${count}`
  return createWorkspaceProject(root, wanted)
}
export const createNewProject = (name: string): Opened =>
  attempt('Failed to create project', 'Failed to create project', async () =>
    openFolder(await (hasHost() ? createInWorkspace(name) : createWebProject(name))),
  )
export async function createProjectInFolder(name: string): Opened {
  const handle = await pickProjectFolder().catch(() => null)
  if (!handle) return null
  return attempt('Failed to create project in folder', 'Failed to create project', async () => {
    const created = await createNewProjectFolder(new FilesystemBackend(handle), '', { name })
    return openHandle(await handle.getDirectoryHandle(created.getProjectPath()))
  })
}
export const openExistingProject = (id: string): Opened =>
  attempt('Failed to open project', 'Failed to open project', async () => {
    const entry = (await listAllProjects()).find((project) => project.id === id && project.path)
    if (entry) return openWebFolder(entry.path!)
    // One that was saved to Dropbox is opened from there at the next start.
    const away = (await listDropboxProjects()).find((project) => project.id === id)
    return away ? openDropboxFolder(undefined, slugOf(away), away.name) : refuse('Project not found')
  })
export const openFromS3 = (packName: string): Opened =>
  attempt('Failed to open pack', 'Failed to open pack', async () => {
    const backend = new S3StorageBackend(packAddress(packName))
    return openPlace({ backend, path: '', storageMode: 's3', folderName: packName, s3PackName: packName })
  })

const openDropboxFolder = (folder: string | undefined, slug: string, name: string): Opened =>
  openPlace({ backend: new DropboxStorageBackend(folder), path: slug, storageMode: 'dropbox', folderName: name })
const slugOf = ({ slug, name }: Pick<ProjectManifest, 'slug' | 'name'>) => slug || toSlug(name) || 'project'
export const listDropboxProjects = async (): Promise<ProjectManifest[]> =>
  isDropboxConnected() ? listDropboxProjectManifests().catch(() => []) : []
export const openProjectFromDropbox = (entry: unknown): Opened =>
  attempt('Failed to open project from Dropbox', 'Failed to open project from Dropbox', async () => {
    const manifest = entry as ProjectManifest
    const project = await openDropboxFolder(undefined, slugOf(manifest), manifest.name)
    if (project) enableAutoSync()
    return project
  })
export const createProjectInDropbox = (name: string): Opened =>
  attempt('Failed to create project in Dropbox', 'Failed to create project', async () => {
    if (!isDropboxConnected()) return refuse('Not connected to Dropbox')
    const created = await createNewProjectFolder(new DropboxStorageBackend(), '', { name })
    return openDropboxFolder(undefined, created.getProjectPath(), name)
  })

/** Names in most scripts have the same slug: a folder that holds another project must not get this one's files. */
async function findDropboxFolder(target: DropboxStorageBackend, project: ProjectManifest): Promise<string> {
  const slug = slugOf(project)
  for (let folder = slug, count = 2; ; folder = `${slug}-${count++}`) {
    const found = await readRecord<ProjectManifest>(target, `${folder}/project.hesk`)
    if (found.state === 'unreadable') return refuse(`"${folder}" in your Dropbox can't be read right now`)
    // One of the same name is replaced: the user was asked.
    if (found.state === 'missing' || found.value.id === project.id || found.value.name === project.name) return folder
  }
}

async function copyOpenProject(folder: string, onProgress: Progress): Opened {
  const { project, projectService } = folderState.getState()
  const source = openProject.backend!
  onProgress('Preparing...', 5)
  // What is not on disk yet would be missing in the copy.
  if (!(await saveBeforeLeaving())) return null
  await openProject.sync?.syncToProjectFolder().catch(() => {})
  onProgress('Uploading files...', 10)
  const target = new DropboxStorageBackend(folder)
  const slug = await findDropboxFolder(target, project!)
  const copied = await copyStorageTree(source, target, projectService!.getProjectPath(), slug, 8)
  // By it the copy is found again.
  if (slug !== project!.slug)
    await getManifestStore(manifestPlace(target, slug)).change((manifest) => ({ ...manifest, slug }))
  console.log(`[useProjectFolderV2] Copied ${copied} files to Dropbox at ${folder}/${slug}`)
  onProgress('Opening Dropbox project...', 80)
  const opened = await openDropboxFolder(folder, slug, project!.name)
  if (!opened) return refuse('Failed to open copied project from Dropbox')
  onProgress('Setting up...', 90)
  enableAutoSync(30_000, false)
  const manifest = await opened.loadProject()
  if (manifest) {
    applyLocalStorage({ 'hesk-editor-last-v2-project': manifest.id, 'hesk-editor-last-v2-storage-mode': 'dropbox' })
  }
  onProgress('Done', 100)
  return opened
}
export async function copyProjectToDropbox(folder: string, onProgress: Progress = () => {}): Promise<boolean> {
  const error = !isDropboxConnected()
    ? 'Not connected to Dropbox'
    : folderState.getState().projectService
      ? null
      : 'No project open to save'
  if (error) {
    folderState.setState({ error })
    return false
  }
  const copy = () => copyOpenProject(folder, onProgress)
  return (await attempt('Failed to copy project to Dropbox', 'Failed to save to Dropbox', copy)) !== null
}

export async function deleteProject(id: string): Promise<boolean> {
  const entry = (await listAllProjects()).find((project) => project.id === id && project.path)
  if (!entry) return false
  return inProjectTurn(async () => {
    const isOpen = folderState.getState().project?.id === id
    if (isOpen && !(await leaveOpenProject())) return false
    await currentStorageBackend().deleteDirectory?.(entry.path!)
    return true
  })
}

async function openMoved(path: string, isSyncing: boolean): Promise<void> {
  try {
    if (!(await openFolder(path))) return
    // The next start looks for it here.
    if (hasHost()) applyLocalStorage({ 'hesk-editor-last-desktop-path': path })
    await openProject.sync?.loadFromProjectFolder({ suppressEditorMode: true })
    if (isSyncing) enableAutoSync()
  } catch (error) {
    console.error('[useProjectFolderV2] Failed to open the project at its new place:', error)
    folderState.setState({ error: 'Failed to open project' })
  }
}

/** A folder that moves or goes under its open project, in one turn with whatever opens and closes projects. */
const whileReleased = (path: string, change: () => Promise<string | null>): Promise<void> =>
  inProjectTurn(async () => {
    const move = async () => {
      const place = await change()
      if (place !== null && !isSameFolder(place, path))
        (await import('../deck/movedProject.ts')).followMovedProject(path, place)
      return place
    }
    const { projectPath } = getProjectFileService()
    if (projectPath === null || !isOneFolder(projectPath, path)) {
      const claim = await claimFolder(path)
      if (!claim) throw new Error(inUseMessage(lastSegment(path)))
      await move().finally(() => claim.release())
      return
    }
    const isSyncing = openProject.stopAutoSave !== null
    if (!(await leaveOpenProject())) throw new Error('The project has unsaved changes')
    let place: string | null = path
    try {
      place = await move()
    } finally {
      if (place !== null) await openMoved(place, isSyncing)
    }
  })
joinProjectPorts({
  whileReleased,
  addSlideToOpenFile: async (path, slide) => (await import('../deck/deckWriteBack.ts')).addSlideToOpenFile(path, slide),
})
joinAssetPorts({ projectFolder: findProjectFolder })
