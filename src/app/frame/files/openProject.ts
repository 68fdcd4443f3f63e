import type { EditorGet } from '../../../hooks/editorStore/state.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { updateConfig } from '../../../services/app/config.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { projectFolder } from '../../projectFolder.ts'
import { fileDialogs } from './fileDialogs.ts'
import { filePorts } from './filePorts.ts'
import { cloudSyncIntervalMs, fitSoon, forgetLastProject, rememberLastProject, syncIntervalMs } from './lastProject.ts'
import { leaveProject } from './leaveProject.ts'
import { messageOf, saveProgress } from './saveProgress.ts'

export async function closeProject(get: EditorGet): Promise<void> {
  if (!get().currentProjectName) return toastService.info('No project open')
  if (!(await leaveProject(get))) return
  forgetLastProject()
  await updateConfig({ lastOpenedProject: null }).catch(() => {})
  get().setEditorMode('projects')
  window.dispatchEvent(new Event('project-closed'))
}

/** A folder without a project would leave the user with nothing open. */
async function holdsProject(path: string): Promise<boolean> {
  const manifest = await globalThis.desktopAPI!.project.readManifest(path).catch(() => null)
  return manifest !== null
}

const noProjectThere = () => toastService.error("That folder doesn't hold a project yet.")

/** True when the project is open in place of the one before. */
export async function openProjectAt(get: EditorGet, path: string): Promise<boolean> {
  if (!(await holdsProject(path))) return (noProjectThere(), false)
  if (!(await leaveProject(get))) return false
  const project = projectFolder()
  if (!(await project.openProjectByDesktopPath(path))) return (noProjectThere(), false)
  await project.refreshStructure()
  project.enableAutoSync(syncIntervalMs)
  rememberLastProject({ path, storageMode: 'filesystem' })
  fitSoon()
  return true
}

async function openHostFolder(get: EditorGet): Promise<void> {
  const api = globalThis.desktopAPI!
  const { canceled, filePaths } = await api.showOpenDialog({ title: 'Open Folder', properties: ['openDirectory'] })
  const folder = filePaths[0]
  if (canceled || !folder) return
  const register = filePorts().registerProjectFolder
  const answer = (await register?.(folder)) ?? { ok: true as const, path: folder, registered: false }
  if (!answer.ok) return toastService.error(answer.reason)
  if (!(await openProjectAt(get, answer.path))) return
  const label = ('project' in answer && answer.project?.label) || 'this folder'
  if (answer.registered) toastService.success(`Added ${label} to your shared projects`)
  else toastService.info('Opened from your workspace')
}

async function openPageFolder(get: EditorGet): Promise<void> {
  const project = projectFolder()
  if (!project.filesystemSupported)
    return toastService.error('Your browser does not support opening folders. Try Chrome or Edge.')
  if (!(await leaveProject(get))) return
  await finishOpening(await project.openProjectFromFolder(), syncIntervalMs)
}

async function finishOpening(
  opened: Awaited<ReturnType<ReturnType<typeof projectFolder>['openProjectFromFolder']>>,
  intervalMs: number,
): Promise<void> {
  if (!opened) return
  const manifest = await opened.loadProject()
  if (manifest) rememberLastProject({ id: manifest.id })
  await projectFolder().refreshStructure()
  projectFolder().enableAutoSync(intervalMs)
  fitSoon()
}

export const openFolder = (get: EditorGet): Promise<void> =>
  globalThis.desktopAPI?.showOpenDialog ? openHostFolder(get) : openPageFolder(get)

/** The host takes it from here, as if the file had been opened from the system. */
export async function openFile(): Promise<void> {
  const api = globalThis.desktopAPI
  if (!api?.showOpenDialog || !api.openHeskFilePath) return toastService.error('Opening a file needs the desktop app.')
  const { canceled, filePaths } = await api.showOpenDialog({
    title: 'Open File',
    properties: ['openFile'],
    filters: [{ name: 'Hesk File', extensions: ['hesk', 'heskproject'] }],
  })
  if (!canceled && filePaths[0]) await api.openHeskFilePath(filePaths[0])
}

export async function importProject(): Promise<void> {
  const api = globalThis.desktopAPI
  if (!api?.showOpenDialog) return toastService.error('Importing a project needs the desktop app.')
  const { canceled, filePaths } = await api.showOpenDialog({
    title: 'Import Project',
    properties: ['openFile'],
    filters: [{ name: 'Hesk Project', extensions: ['heskproject'] }],
  })
  if (!canceled && filePaths[0]) fileDialogs.open({ kind: 'import-project', path: filePaths[0] })
}

export async function createProject(get: EditorGet, name: string, parentFolder?: string): Promise<boolean> {
  try {
    if (!(await leaveProject(get))) return false
    const created = await filePorts().createProject!(name, parentFolder)
    if (parentFolder) {
      const answer = await filePorts().registerProjectFolder?.(created.path)
      if (answer && !answer.ok) toastService.error(answer.reason)
    }
    get().setEditorMode('projects')
    useEditorStore.setState({ viewingProject: created })
    return true
  } catch (error) {
    console.error('[TopMenuBar] Failed to create project:', error)
    toastService.error(`Could not create the project: ${messageOf(error)}`)
    return false
  }
}

export async function selectInDropbox(get: EditorGet, mode: 'open' | 'save', entry: { name: string }): Promise<void> {
  fileDialogs.close()
  const project = projectFolder()
  if (mode === 'open') {
    if (await leaveProject(get)) await finishOpening(await project.openProjectFromDropbox(entry), cloudSyncIntervalMs)
    return
  }
  saveProgress.report('Saving to Dropbox...', 5)
  if (!(await project.copyProjectToDropbox(entry.name, saveProgress.report).catch(() => false)))
    return saveProgress.fail('Failed to save to Dropbox')
  saveProgress.done('Saved to Dropbox', 1500)
  project.enableAutoSync(cloudSyncIntervalMs)
}

export async function editTheme(get: EditorGet, themeId: string): Promise<void> {
  try {
    const theme = await filePorts().openThemeProject!(themeId)
    if (!theme) return toastService.error('This theme has no editable project yet.')
    if (!(await leaveProject(get))) return
    const project = projectFolder()
    if (!(await project.openProjectByDesktopPath(theme.path))) throw new Error(`No project at ${theme.path}`)
    await project.refreshStructure()
    project.enableAutoSync()
    useEditorStore.setState({ currentProjectName: theme.name || 'Theme', currentProjectId: theme.path })
    rememberLastProject({ path: theme.path })
    get().bumpCanvasReinit()
  } catch (error) {
    console.error('[TopMenuBar] handleEditThemeInDesigner failed', error)
    toastService.error('Could not open theme for editing.')
  }
}
