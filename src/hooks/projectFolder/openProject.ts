import { slideStills } from '../../previews/slideStills.ts'
import { loadBrandSubscriptions } from '../../services/brands/brandSubscriptions.ts'
import type { ProjectManifest, ProjectSettings } from '../../model/records.ts'
import {
  buildSignatureMap,
  clearConsolidationSnapshot,
  setConsolidationSnapshot,
} from '../../services/projectFolder/consolidationSnapshot.ts'
import { registerProjectFonts } from '../../services/projectFolder/packages/embeddedFontFiles.ts'
import { scheduleExportCacheSweep } from '../../services/projectFolder/previews/exportCacheReaper.ts'
import { PreviewManager } from '../../services/projectFolder/previews/PreviewManager.ts'
import { ContentsService } from '../../services/projectFolder/project/ContentsService.ts'
import { noteRealFolder } from '../../services/projectFolder/library/realFolders.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { claimProject, inUseMessage, type ProjectClaim } from '../../services/projectFolder/project/projectClaim.ts'
import { projectPorts } from '../../services/projectFolder/project/projectPorts.ts'
import { endsInTime } from '../../services/projectFolder/project/silentDrives.ts'
import { ProjectService, setCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { folderKey } from '../../services/projectFolder/storage/scopeBackend.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import { EditorProjectSync, projectStateOf, toLanguageOptions } from '../saving/editorProjectSync.ts'
import { forgetProject, saveBeforeLeaving } from '../saving/leaveProject.ts'
import { listStoreFiles } from '../saving/projectFiles.ts'
import { loadProjectSwatches } from '../saving/projectSwatches.ts'
import { saveState } from '../saving/saveState.ts'
import { startAutoSave } from '../saving/startAutoSave.ts'
import { useEditorStore } from '../useEditorStore.ts'
import '../filePreviews.ts'
import '../media/connectMedia.ts'
import { renderPreview } from '../slidePictures.ts'
import { folderPorts, type ProjectManager } from './folderPorts.ts'
import { folderState, nothingOpen, openProject, type FolderState, type StorageMode } from './folderState.ts'

export interface ProjectPlace {
  backend: StorageBackend
  /** In the back end; empty for its root. */
  path: string
  storageMode: StorageMode
  folderName?: string
  s3PackName?: string
  /** The folder on the host's disk: its files then go through the host, which keeps their versions. */
  hostPath?: string
  /** For a folder whose own manifest is missing. */
  manifest?: Partial<ProjectManifest>
}

/** One at a time: a project that opens while another closes would be emptied, or written into. */
let turns: Promise<unknown> = Promise.resolve()
export function inProjectTurn<T>(work: () => Promise<T>): Promise<T> {
  const turn = turns.then(work)
  turns = turn.catch(() => {})
  return turn
}

async function hydrateStyles(project: ProjectService): Promise<void> {
  const store = useEditorStore.getState()
  const isOpen = () => folderState.getState().projectService === project
  try {
    await loadProjectSwatches(project)
    if (!isOpen()) return
    store.setIsThemeProject(folderState.getState().project?.role === 'theme')
    setConsolidationSnapshot(buildSignatureMap(useEditorStore.getState().slides))
    await store.hydrateActiveBrandFromConfig()
    await store.ensureThemeSwatchTables()
    const subscriptions = await loadBrandSubscriptions(project.getScopedBackend())
    if (!subscriptions.length || !isOpen()) return
    const { hydrateBrands } = await import('./hydrateBrands.ts')
    await hydrateBrands(project, subscriptions)
  } catch (error) {
    console.error('[useProjectFolderV2] Failed to hydrate assetsSlice/brands:', error)
  }
}

function startManager(manager: ProjectManager | null, statusName: 'previewStatus' | 'exportStatus'): void {
  const unsubscribe = manager?.subscribe?.((status) => folderState.setState({ [statusName]: status }))
  if (manager)
    openProject.stopManagers.push(() => {
      unsubscribe?.()
      manager.destroy?.()
    })
}

function release(): void {
  for (const stop of openProject.stopManagers.splice(0)) stop()
  openProject.stopAutoSave?.()
  openProject.sync?.end()
  slideStills.clear()
  clearConsolidationSnapshot()
  useEditorStore.getState().clear()
  Object.assign(openProject, { sync: null, stopAutoSave: null })
  forgetProject()
  const { resumeSaving } = openProject
  openProject.resumeSaving = null
  resumeSaving?.()
  openProject.claim?.release()
  Object.assign(openProject, { claim: null, claimKey: null })
  folderState.setState(nothingOpen())
}

async function endSync(): Promise<void> {
  const { sync } = openProject
  if (sync && useEditorStore.getState().projectNameDirty) await sync.flushSync()
  // It reads the store until its end, and would write an emptied one.
  while (sync?.isSyncing()) await sync.whenIdle()
}

/** Saves, then closes both services and empties the store. False when the user rather keeps the project open. */
export async function leaveOpenProject({ mayLoseChanges = false } = {}): Promise<boolean> {
  if (mayLoseChanges) await endsInTime(useEditorStore.getState().flushAutoSaveNow())
  else if (!(await saveBeforeLeaving())) return false
  await endsInTime(endSync())
  release()
  return true
}

export const closeProject = (options?: { mayLoseChanges?: boolean }): Promise<boolean> =>
  inProjectTurn(() => leaveOpenProject(options))

/** A failure with a sentence for the user. */
export class Refusal extends Error {}

/** Null for what no window writes, and for a folder that a browser gave: nothing tells whether two are the same. */
async function claimKey({ hostPath, path, storageMode }: ProjectPlace): Promise<string | null> {
  if (!hostPath) return storageMode === 'opfs' || storageMode === 'dropbox' ? `${storageMode} ${path}` : null
  await projectPorts.loadSharedProjects()
  return projectPorts.sharedProjectForPath(hostPath)?.readOnly ? null : folderKey(hostPath)
}
const claimOrRefuse = async (key: string, { folderName }: ProjectPlace): Promise<ProjectClaim> => {
  const claim = await claimProject(key)
  if (!claim) throw new Refusal(inUseMessage(folderName ?? 'This project'))
  return claim
}

/** Opens a project in place of the one that is open. Null when the user kept that one. */
export async function openPlace(place: ProjectPlace): Promise<ProjectService | null> {
  const key = await claimKey(place)
  // Before the open one closes: the user would be left with none.
  const early = key !== null && key !== openProject.claimKey ? await claimOrRefuse(key, place) : null
  if (!(await leaveOpenProject())) {
    early?.release()
    return null
  }
  const claim = early ?? (key === null ? null : await claimOrRefuse(key, place))
  try {
    const project = await openClaimed(place)
    Object.assign(openProject, { claim, claimKey: key })
    return project
  } catch (error) {
    claim?.release()
    throw error
  }
}

async function openClaimed(place: ProjectPlace): Promise<ProjectService> {
  const { backend, path, hostPath } = place
  const files = getProjectFileService()
  // First: it moves what older versions kept elsewhere, before anybody looks for it.
  const found = await (hostPath ? files.openProject(hostPath) : files.openProject(path || '.', backend))
  const project = new ProjectService(path, backend)
  const manifest = found ?? (await project.loadProject()) ?? (place.manifest as ProjectManifest | undefined)
  if (!manifest) {
    files.closeProject()
    throw new Error('Project not found')
  }
  setCurrentProjectService(project)
  Object.assign(openProject, { backend, sync: new EditorProjectSync(project) })
  if (hostPath) void noteRealFolder(hostPath)
  const projectPath = hostPath ?? path
  const listed = found ? await listStoreFiles(files, found) : []
  const languages = toLanguageOptions((manifest.settings as Partial<ProjectSettings> | undefined) ?? {})
  saveState.withoutMarks(() =>
    useEditorStore.setState({
      ...projectStateOf(manifest),
      currentProjectPath: projectPath,
      currentProjectId: projectPath,
      currentProjectName: manifest.name,
      files: listed,
      // A new format gives each slide a copy for every language that is offered.
      ...(languages.length && { availableLanguages: languages }),
    }),
  )
  await publish(place, project, manifest)
  void hydrateStyles(project)
  scheduleExportCacheSweep()
  void registerProjectFonts(project.getScopedBackend()).catch((error: unknown) => {
    console.warn('[useProjectFolderV2] the fonts of the project could not be read:', error)
  })
  return project
}

async function publish(place: ProjectPlace, project: ProjectService, manifest: ProjectManifest): Promise<void> {
  const [swatches, structure] = await Promise.all([
    project.loadSwatches().catch(() => null),
    project.getStructure().catch(() => null),
  ])
  const previewManager = new PreviewManager(place.path, project.getStorage(), project.slideService)
  previewManager.setRenderFunction(renderPreview)
  const exportManager = folderPorts.createExportManager(place.path, project)
  startManager(previewManager, 'previewStatus')
  startManager(exportManager, 'exportStatus')
  const state: Partial<FolderState> = {
    project: manifest,
    projectService: project,
    storageMode: place.storageMode,
    folderName: place.folderName ?? null,
    s3PackName: place.s3PackName ?? null,
    swatches,
    structure,
    previewManager,
    exportManager,
    contentsService: new ContentsService(project.getScopedBackend()),
  }
  folderState.setState(state)
}

export function enableAutoSync(debounceMs = 30_000, activeOnly = true): void {
  disableAutoSync()
  const { sync } = openProject
  if (sync) openProject.stopAutoSave = startAutoSave(sync, { debounceMs, activeOnly })
}
export function disableAutoSync(): void {
  openProject.stopAutoSave?.()
  openProject.stopAutoSave = null
}
