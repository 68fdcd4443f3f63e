import type { EditorState } from '../../hooks/editorStore/state.ts'
import { errorText } from '../../services/app/errorText.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import { findMissingWorkspace, findWorkspace, missingWorkspaceText } from '../../services/app/workspaceRoot.ts'
import { lastSegment } from '../../services/projectFolder/library/folderPaths.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { endsInTime, reachFolder, silentDriveMessage } from '../../services/projectFolder/project/silentDrives.ts'
import { isOnDisk } from '../../services/projectFolder/project/workspaceFolders.ts'
import { folderState } from '../../hooks/projectFolder/folderState.ts'
import type { ProjectFolderContextValue } from '../../hooks/projectFolder/useProjectFolderV2.tsx'

type OpenedProject = Pick<ProjectService, 'loadProject'>
interface LastState {
  editorMode?: string
  activeControlPageId?: string | null
}
const tag = '[V2ProjectInitializer]'
export const startTiming = {
  controlPageMs: 200,
  syncMs: 5000,
  /** Away for longer: addresses of the project's media may have gone. */
  restoreAssetsAfterMs: 5 * 60_000,
}

export interface StartOptions {
  project: ProjectFolderContextValue
  getState: () => EditorState
  last: { path?: string | undefined; storageMode?: string | undefined; id?: string | undefined }
  lastMode: string | null
  /** The person pressed a mode while the project was opening: they stay there. */
  isModeChosen: () => boolean
  lastControlPage: string | null
  /** A content pack that this window was opened for. */
  packProjectId?: string | null
  forgetLastProject: () => void
  fitSoon: () => void
}
interface LaterActions {
  enableSlidesSystem?(): void
}
const later = ({ getState }: StartOptions) => getState() as EditorState & LaterActions

const isRestorable = (mode: string | null | undefined, state: EditorState): mode is string =>
  ['design', 'canvas', 'document', 'control', 'projects'].includes(mode ?? '') ||
  (mode === 'timeline' && state.timelineEditModeEnabled)

function applyLastState(options: StartOptions, { editorMode, activeControlPageId: pageId }: LastState): void {
  if (!options.isModeChosen() && isRestorable(editorMode, options.getState()))
    options.getState().setEditorMode(editorMode)
  if (pageId) setTimeout(() => options.getState().ctrlSetActivePage(pageId), startTiming.controlPageMs)
}

async function restoreLastState(options: StartOptions, opened: OpenedProject): Promise<void> {
  try {
    const settings = (await opened.loadProject())?.settings as { lastState?: LastState } | undefined
    if (settings?.lastState) {
      console.log(`${tag} Restoring lastState from project:`, settings.lastState)
      return applyLastState(options, settings.lastState)
    }
    console.log(`${tag} No lastState in project, falling back to localStorage`)
    applyLastState(options, {
      ...(options.lastMode && { editorMode: options.lastMode }),
      ...(options.lastControlPage && { activeControlPageId: options.lastControlPage }),
    })
  } catch (error) {
    console.warn(`${tag} Failed to restore last state:`, error)
  }
}

const ignoreFailure = (work: Promise<unknown>) => void work.catch(() => {})

async function finish(options: StartOptions, opened: OpenedProject): Promise<void> {
  const { project, getState, fitSoon } = options
  const loaded = await project.loadFromFolder({ suppressEditorMode: true })
  if (loaded.slidesSync === 0 && !getState().slidesEnabled) later(options).enableSlidesSystem?.()
  project.enableAutoSync(startTiming.syncMs)
  fitSoon()
  await restoreLastState(options, opened)
  ignoreFailure(project.generateAllThumbnails())
}

const quietly = (work: Promise<OpenedProject | null>, problem: string) =>
  work.catch((error: unknown) => {
    console.warn(`${tag} ${problem}`, error)
    return null
  })

/** Without a word, whoever looks for it would take what opens in its place for an emptied project. */
async function tellUnopened(path: string): Promise<void> {
  const { error } = folderState.getState()
  const name = lastSegment(path)
  const reason = (await isOnDisk(path))
    ? `"${name}" could not be opened${error ? `: ${error}` : ''}`
    : `"${name}" is no longer at ${path}. If it was moved or renamed, open its folder from Projects.`
  toastService.warning(reason, 12_000)
}

async function openByFolder({ project, last }: StartOptions): Promise<OpenedProject | null> {
  const { path } = last
  if (!path || last.storageMode !== 'filesystem') return null
  console.log(`${tag} Restoring project folder:`, path)
  const opened = await quietly(project.openProjectByDesktopPath(path), 'Could not open the last folder:')
  if (opened) return opened
  console.warn(`${tag} Restoring by folder failed, trying the other ways`)
  await tellUnopened(path)
  return null
}

async function openById({ project, last, forgetLastProject }: StartOptions): Promise<OpenedProject | null> {
  if (!last.id) return null
  const isFolder = last.storageMode === 'filesystem'
  const opening = isFolder ? project.restoreFilesystemProject(last.id) : project.openExistingProject(last.id)
  const opened = await quietly(opening, 'Could not open the last project:')
  if (!opened && isFolder) forgetLastProject()
  return opened
}

async function openPack({ project, packProjectId }: StartOptions): Promise<OpenedProject | null> {
  if (!packProjectId) return null
  const opened = await quietly(project.openFromS3(packProjectId), 'Could not open the pack:')
  if (!opened) console.error(`${tag} Failed to load S3 project:`, packProjectId)
  return opened
}

const noPlaceText = (error: unknown) =>
  `There is no place for your projects yet: choose a folder under File ▸ Settings ▸ Storage. (${errorText(error)})`

async function createUntitled(options: StartOptions): Promise<void> {
  console.log(`${tag} No existing project found, creating Untitled project`)
  try {
    const made = await options.project.createNewProject('Untitled')
    if (!made) return
    console.log(`${tag} Created Untitled project`)
    if (!options.getState().slidesEnabled) later(options).enableSlidesSystem?.()
    options.project.enableAutoSync(startTiming.syncMs)
    options.fitSoon()
    await restoreLastState(options, made)
  } catch (error) {
    console.error(`${tag} Failed to create temp project:`, error)
    if (hasHost() && !(await findWorkspace().catch(() => ''))) toastService.error(noPlaceText(error), 12_000)
  }
}

/** The project is still there: a new one in its place would be opened from then on. */
function landAtHome({ getState }: StartOptions, reason: string): void {
  toastService.error(reason)
  if (getState().editorMode !== 'home') getState().setEditorMode('home')
}
async function landWithoutDrive(options: StartOptions): Promise<boolean> {
  const { path, storageMode } = options.last
  if (!path || storageMode !== 'filesystem' || (await reachFolder(path))) return false
  landAtHome(options, silentDriveMessage(path))
  return true
}

/** Its projects are all still there, once the drive is. */
async function landWithoutWorkspace(options: StartOptions): Promise<boolean> {
  if (options.last.storageMode === 'dropbox') return false
  const look = findMissingWorkspace().catch(() => null)
  const missing = (await endsInTime(look)) ? await look : null
  if (missing) landAtHome(options, missingWorkspaceText(missing))
  return missing !== null
}

/** Opens what the person left, or lands where they were. Every step that fails leads to the next. */
export async function startProject(options: StartOptions): Promise<void> {
  const { getState, lastMode } = options
  const pack = await openPack(options)
  if (!pack && (await landWithoutDrive(options))) return
  const found = pack ?? (await openByFolder(options))
  if (!found && (await landWithoutWorkspace(options))) return
  const opened = found ?? (await openById(options))
  if (opened) return finish(options, opened)
  if (options.last.id && options.last.storageMode === 'dropbox')
    return landAtHome(options, 'Your last project lies in Dropbox, which can’t be reached right now.')
  if (getState().editorMode === 'projects') {
    console.log(`${tag} In projects mode, skipping auto-create`)
    return
  }
  if (lastMode === 'projects' || lastMode === 'home') {
    console.log(`${tag} No project to restore, landing on persisted "${lastMode}" mode instead of auto-creating`)
    if (!options.isModeChosen() && getState().editorMode !== lastMode) getState().setEditorMode(lastMode)
    return
  }
  await createUntitled(options)
}
