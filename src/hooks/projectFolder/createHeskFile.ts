import type { Size } from '../../layers/mask.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { FileKind } from '../../model/records.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { renameProjectFolder } from '../../services/projectFolder/project/renameProjectFolder.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { applyLocalStorage } from './applyLocalStorage.ts'
import { folderPorts } from './folderPorts.ts'
import { getDefaultSaveTargetProject } from './importTarget.ts'

export { applyLocalStorage }
export type FileTarget = { kind: 'project'; projectId: string } | { kind: 'newProject'; name: string }
export interface CreationResult {
  name: string
  path: string
  localStorage: Record<string, string>
  editorMode: string
}
export interface FileCreationResult extends CreationResult {
  fileType: FileKind
  size: Size
  fileId?: string
}
export interface ProjectCreationDeps {
  closeProject(): Promise<unknown>
  createProjectFolder(name: string): Promise<string>
  openProjectByDesktopPath(path: string): Promise<unknown>
  enableAutoSync(debounceMs: number): void
  setCurrentProjectName?(name: string): void
}
export interface NewFile {
  name: string
  fileType: FileKind
  size: Size
  prefill?: unknown
}
export interface FileCreationDeps extends ProjectCreationDeps {
  setEditorMode(mode: string): void
  addFileToProject?(projectId: string, file: NewFile): Promise<{ fileId: string }> | { fileId: string }
}
const autoSyncMs = 5000
const pathKey = 'hesk-editor-last-desktop-path'

export const isLibraryFirstFileType = (fileType: FileKind, isLibraryAsked = false): boolean =>
  fileType === 'presentation' || isLibraryAsked
export function deriveDefaultLocationKind(fileType: FileKind, isLibraryAsked: boolean, isProjectOpen: boolean) {
  if (isLibraryFirstFileType(fileType, isLibraryAsked)) return 'library'
  return isProjectOpen ? 'project' : 'newProject'
}

export function createProjectResult(name: string, libraryPath: string): CreationResult {
  const path = `${libraryPath}/Projects/${name}`
  const localStorage = {
    'hesk-editor-last-v2-project': name,
    [pathKey]: path,
    'hesk-editor-last-v2-storage-mode': 'filesystem',
  }
  return { name, path, localStorage, editorMode: 'projects' }
}
export function createFileResult(
  name: string,
  libraryPath: string,
  { fileType = 'design', size = { width: 1920, height: 1080 } }: { fileType?: FileKind; size?: Size } = {},
): FileCreationResult {
  const editorMode = fileType === 'document' ? 'document' : 'design'
  return { ...createProjectResult(name, libraryPath), fileType, size, editorMode }
}
const placedAt = <T extends CreationResult>(result: T, path: string): T => ({
  ...result,
  path,
  localStorage: { ...result.localStorage, [pathKey]: path },
})

class KeptOpenError extends Error {
  constructor() {
    super('The open project was kept open')
  }
}
async function close(deps: Pick<ProjectCreationDeps, 'closeProject'>): Promise<void> {
  if ((await deps.closeProject()) === false) throw new KeptOpenError()
}

/** Makes the folder by the file service, which knows any parent folder; else as the workspace makes its own. */
async function createFolder(name: string, parent: string | undefined, libraryPath: string, deps: ProjectCreationDeps) {
  const own = libraryPath ? `${libraryPath}/Projects` : 'projects'
  try {
    const path = await getProjectFileService().createProject(parent ?? own, name)
    // The window opens it in its own way, with everything around it.
    getProjectFileService().closeProject()
    return path
  } catch (error) {
    if (parent) throw error
    return deps.createProjectFolder(name)
  }
}

export async function executeProjectCreation(
  name: string,
  libraryPath: string,
  deps: ProjectCreationDeps,
  options: { parentDir?: string } = {},
): Promise<CreationResult> {
  await close(deps)
  const path = await createFolder(name, options.parentDir, libraryPath, deps)
  const result = placedAt(createProjectResult(name, libraryPath), path)
  if (!(await deps.openProjectByDesktopPath(path))) throw new Error(`The new project "${name}" could not be opened`)
  deps.enableAutoSync(autoSyncMs)
  applyLocalStorage(result.localStorage)
  deps.setCurrentProjectName?.(name)
  return result
}

type FileOptions = { targetProjectId?: string; target?: FileTarget; onCreated?: (made: object) => void }

/** Adds the file to the project that is open now. */
function addToOpenProject(result: FileCreationResult, deps: FileCreationDeps): FileCreationResult {
  const { name, fileType, size, editorMode } = result
  const fileId = useEditorStore.getState().addFile(name, fileType, size, { designRole: 'title' })
  applyLocalStorage(result.localStorage)
  deps.setEditorMode(editorMode)
  return { ...result, fileId }
}

export async function executeFileCreation(
  name: string,
  libraryPath: string,
  file: { fileType?: FileKind; size?: Size; prefill?: unknown },
  deps: FileCreationDeps,
  options: FileOptions = {},
): Promise<FileCreationResult> {
  const result = createFileResult(name, libraryPath, file)
  const { target, onCreated } = options
  const projectId = options.targetProjectId ?? (target?.kind === 'project' ? target.projectId : undefined)
  if (projectId) {
    if (!deps.addFileToProject)
      throw new Error('executeFileCreation: deps.addFileToProject is required when targeting an existing project')
    const { fileType, size } = result
    const { fileId } = await deps.addFileToProject(projectId, { name, fileType, size, prefill: file.prefill })
    onCreated?.({ projectId, fileId })
    return { ...result, fileId }
  }
  if (target?.kind === 'newProject') {
    if (!deps.setCurrentProjectName)
      throw new Error('executeFileCreation: deps.setCurrentProjectName is required when target.kind is "newProject"')
    const project = await executeProjectCreation(target.name, libraryPath, deps)
    return addToOpenProject({ ...result, path: project.path, localStorage: project.localStorage }, deps)
  }
  await close(deps)
  const library = await getDefaultSaveTargetProject()
  if (library && (await deps.openProjectByDesktopPath(library.folderPath))) {
    deps.enableAutoSync(autoSyncMs)
    return addToOpenProject(placedAt(result, library.folderPath), deps)
  }
  const path = await deps.createProjectFolder(name)
  if (!(await deps.openProjectByDesktopPath(path))) throw new Error(`The new project "${name}" could not be opened`)
  deps.enableAutoSync(autoSyncMs)
  return addToOpenProject(placedAt(result, path), deps)
}

/** The open project is saved, moved and opened again as one step. Answers its folder. */
export async function executeProjectRename(
  libraryPath: string,
  project: { path: string },
  newName: string,
): Promise<string> {
  const path = await renameProjectFolder(libraryPath, project.path, newName)
  // Another project may be open by now.
  if (useEditorStore.getState().currentProjectPath === path) useEditorStore.setState({ currentProjectName: newName })
  return path
}

interface ThemeActions {
  applyActiveThemeToAllSlides?(options?: { stampThemeRef: boolean }): unknown
  setActiveTheme?(themeId: string): void
}
async function tryTheme(message: string, apply: () => unknown): Promise<void> {
  try {
    await apply()
  } catch (error) {
    console.warn(message, error)
  }
}

/** Says why a theme changed nothing in a new file. */
export const newFileThemeApplyNoOp = (fileId: string): Promise<void> =>
  tryTheme('[newFileThemeApplyNoOp] no-op check failed:', async () => {
    const reason = await folderPorts.explainThemeNoOp(fileId)
    if (reason) toastService.info(reason)
  })

export async function applyNewFileTheme(themeId: string | null | undefined, tag: string): Promise<void> {
  const state = useEditorStore.getState()
  const theme = state as ThemeActions
  if (!themeId) {
    const seed = () => theme.applyActiveThemeToAllSlides?.({ stampThemeRef: false })
    return tryTheme(`[${tag}] new-file global theme seed failed:`, seed)
  }
  const { activeFileId } = state
  if (activeFileId) state.setFileThemeId(activeFileId, themeId)
  theme.setActiveTheme?.(themeId)
  await tryTheme(`[${tag}] new-file theme apply failed:`, () => theme.applyActiveThemeToAllSlides?.())
  if (activeFileId) await newFileThemeApplyNoOp(activeFileId)
}

/** A page without the host keeps projects in its own storage, whatever workspace the settings name. */
export const libraryPathOrEmpty = (libraryPath: string): string => (hasHost() ? libraryPath : '')
