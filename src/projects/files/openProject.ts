import { errorText } from '../../services/app/errorText.ts'
import type { EditorGet } from '../../hooks/editorStore/state.ts'
import { ensureLibraryProject, makeLibraryProject } from '../../hooks/projectFolder/importTarget.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { updateConfig } from '../../services/app/config.ts'
import { toastService } from '../../services/app/toastService.ts'
import { projectFolder } from '../projectFolder.ts'
import { projectStarted } from '../projectStart.ts'
import { fileDialogs } from './fileDialogs.ts'
import { isSameFolder } from '../../services/projectFolder/library/folderPaths.ts'
import { ensureLibraryReady } from '../../services/projectFolder/library/libraryReady.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { openOrRegisterProjectFolder } from '../../services/projectFolder/library/openOrRegisterProjectFolder.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { reachFolder, silentDriveMessage } from '../../services/projectFolder/project/silentDrives.ts'
import { cloudSyncIntervalMs, fitSoon, forgetLastProject, rememberLastProject, syncIntervalMs } from './lastProject.ts'
import { saveProgress } from './saveProgress.ts'
import { createProjectIn } from './workspaceProjects.ts'
import { readOrMendManifest } from '../../services/projectFolder/project/damagedManifest.ts'

export async function handleCloseProject(get: EditorGet): Promise<void> {
  if (!get().currentProjectName) return toastService.info('No project open')
  if (!(await projectFolder().closeProject())) return
  forgetLastProject()
  await updateConfig({ lastOpenedProject: null }).catch(() => {})
  get().setEditorMode('projects')
  get().setViewingProject(null)
  window.dispatchEvent(new Event('project-closed'))
}

/** A folder without a project would leave the user with nothing open. */
const holdsProject = (path: string): Promise<boolean> =>
  readOrMendManifest(path).then(
    (manifest) => manifest !== null,
    // Its opening tells why it can't be opened.
    () => true,
  )

const noProjectThere = () => toastService.error("That folder doesn't hold a project yet.")

interface OpenOptions {
  /** The screen stays as it is. */
  suppressEditorMode?: boolean
}

/** What every opened project needs. Null came back when the user kept the one before, or when it failed. */
async function finishOpening(
  opened: ProjectService | null,
  intervalMs: number,
  options?: OpenOptions,
): Promise<boolean> {
  const project = projectFolder()
  if (!opened) {
    if (project.error) toastService.error(project.error)
    return false
  }
  await project.loadFromFolder(options)
  await project.refreshStructure()
  project.enableAutoSync(intervalMs)
  fitSoon()
  return true
}

/** True when the project is open in place of the one before. */
export async function openProjectAtPath(path: string, options?: OpenOptions): Promise<boolean> {
  if (!(await reachFolder(path))) return (toastService.error(silentDriveMessage(path)), false)
  if (!(await holdsProject(path))) return (noProjectThere(), false)
  // The project of the last session would otherwise open over this one.
  await projectStarted()
  if (!(await finishOpening(await projectFolder().openProjectByDesktopPath(path), syncIntervalMs, options)))
    return false
  rememberLastProject({ path, storageMode: 'filesystem' })
  return true
}

async function openHostFolder(): Promise<void> {
  const api = globalThis.desktopAPI!
  const { canceled, filePaths } = await api.showOpenDialog({ title: 'Open Folder', properties: ['openDirectory'] })
  const folder = filePaths[0]
  if (canceled || !folder) return
  const answer = await openOrRegisterProjectFolder(folder)
  if (!answer.ok) return toastService.error(answer.reason)
  if (!(await openProjectAtPath(answer.path))) return
  if (answer.registered) toastService.success(`Added ${answer.project.label || 'this folder'} to your shared projects`)
  else toastService.info('Opened from your workspace')
}

async function rememberById(opened: ProjectService | null): Promise<void> {
  const manifest = await opened?.loadProject()
  if (manifest) rememberLastProject({ id: manifest.id })
}

async function openPageFolder(): Promise<void> {
  const project = projectFolder()
  if (!project.filesystemSupported)
    return toastService.error('Your browser does not support opening folders. Try Chrome or Edge.')
  const opened = await project.openProjectFromFolder()
  if (await finishOpening(opened, syncIntervalMs)) await rememberById(opened)
}

export const handleOpenFolder = (): Promise<void> =>
  globalThis.desktopAPI?.showOpenDialog ? openHostFolder() : openPageFolder()

/** The host takes it from here, as if the file had been opened from the system. */
async function openChosenFile(title: string): Promise<void> {
  const api = globalThis.desktopAPI
  if (!api?.showOpenDialog || !api.openHeskFilePath) return toastService.error('Opening a file needs the desktop app.')
  const { canceled, filePaths } = await api.showOpenDialog({
    title,
    properties: ['openFile'],
    filters: [{ name: 'Hesk File', extensions: ['hesk', 'heskproject'] }],
  })
  if (!canceled && filePaths[0]) await api.openHeskFilePath(filePaths[0])
}
export const handleOpenFile = (): Promise<void> => openChosenFile('Open File')

/** Whatever somebody sent as one file: a project, or one file of it with its media. */
export async function importPackage(get: EditorGet): Promise<void> {
  if (globalThis.desktopAPI?.showOpenDialog) return openChosenFile('Import Package')
  if (await get().loadProjectFromFile()) await rememberById(projectFolder().projectService)
}

export async function handleImportProject(): Promise<void> {
  const api = globalThis.desktopAPI
  if (!api?.showOpenDialog) return toastService.error('Importing a project needs the desktop app.')
  const { canceled, filePaths } = await api.showOpenDialog({
    title: 'Import Project',
    properties: ['openFile'],
    filters: [{ name: 'Hesk Project', extensions: ['heskproject'] }],
  })
  if (!canceled && filePaths[0]) fileDialogs.open({ kind: 'import-project', path: filePaths[0] })
}

export async function handleCreateProject(get: EditorGet, name: string, parentDir?: string): Promise<boolean> {
  try {
    await projectStarted()
    const { path } = await createProjectIn(name, parentDir)
    if (parentDir) {
      const answer = await openOrRegisterProjectFolder(path)
      if (!answer.ok) toastService.error(answer.reason)
    }
    get().setEditorMode('projects')
    get().setViewingProject({ name, path })
    return true
  } catch (error) {
    console.error('[TopMenuBar] Failed to create project:', error)
    toastService.error(`Could not create the project: ${errorText(error)}`)
    return false
  }
}

export async function selectInDropbox(mode: 'open' | 'save', entry: { name: string }): Promise<void> {
  fileDialogs.close()
  const project = projectFolder()
  if (mode === 'open') {
    const opened = await project.openProjectFromDropbox(entry)
    if (await finishOpening(opened, cloudSyncIntervalMs)) await rememberById(opened)
    return
  }
  saveProgress.report('Saving to Dropbox...', 5)
  const { activeFileId } = useEditorStore.getState()
  if (!(await project.copyProjectToDropbox(entry.name, saveProgress.report).catch(() => false)))
    return saveProgress.fail('Failed to save to Dropbox')
  // From here on the copy is the open project: the user goes on in the same file.
  await project.loadFromFolder({ suppressEditorMode: true })
  const state = useEditorStore.getState()
  if (state.files.some(({ id }) => id === activeFileId)) await state.setActiveFile(activeFileId!)
  saveProgress.done('Saved to Dropbox', 1500)
  project.enableAutoSync(cloudSyncIntervalMs)
}

export async function editTheme(get: EditorGet, themeId: string): Promise<void> {
  try {
    const theme = get().prepareThemeForDesignerEdit(themeId) && get().getThemeById(themeId)
    if (!theme) return toastService.error('This theme has no editable project yet.')
    if (!(await openProjectAtPath(theme.projectPath))) return
    useEditorStore.setState({ currentProjectName: theme.name || 'Theme', currentProjectId: theme.projectPath })
    get().bumpCanvasReinit()
  } catch (error) {
    console.error('[TopMenuBar] handleEditThemeInDesigner failed', error)
    toastService.error('Could not open theme for editing.')
  }
}

/** Makes the library the open project. Fails with a sentence for the user. */
export async function openLibraryProject(): Promise<void> {
  await ensureLibraryReady()
  const folder = (await ensureLibraryProject()) ?? (await makeLibraryProject())
  if (!folder) throw new Error('Library not initialised — complete setup first.')
  const { projectPath } = getProjectFileService()
  const isOpen = projectPath !== null && isSameFolder(projectPath, folder)
  if (!isOpen && !(await openProjectAtPath(folder))) throw new Error('Could not open Library project.')
}
