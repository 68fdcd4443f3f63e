import { createContext, useContext, useEffect, useMemo, type ReactNode } from 'react'
import { useStore } from 'zustand'
import type { PackageOptions } from '../../services/projectFolder/packages/projectPackage.ts'
import type { ContentItem, NewContentItem } from '../../services/projectFolder/project/ContentsService.ts'
import type { ProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import type { PreviewResult } from '../../services/projectFolder/previews/PreviewManager.ts'
import type { SlideRecord, VariantRecord } from '../../services/projectFolder/previews/slideRecords.ts'
import type { SlideService } from '../../services/projectFolder/previews/SlideService.ts'
import type { SwatchesFile } from '../../services/projectFolder/project/swatchesFile.ts'
import type { LoadOptions, RestoreResult, SyncOptions, SyncResult } from '../saving/editorProjectSync.ts'
import { describeUnsaved } from '../saving/leaveProject.ts'
import { useEditorStore } from '../useEditorStore.ts'
import * as operations from './folderOperations.ts'
import { folderState, openProject, type FolderState } from './folderState.ts'
import { generateAllThumbnails } from './generateAllThumbnails.ts'
import { listAllProjects } from './listAllProjects.ts'
import { closeProject, disableAutoSync, enableAutoSync } from './openProject.ts'
import { mountRemoteWorkspace, unmountRemoteWorkspace } from './remoteWorkspace.ts'

const notSynced = (): SyncResult => ({ success: false, slidesSync: 0, variantsSync: 0, errors: [] })

async function refreshStructure(): Promise<void> {
  const { projectService } = folderState.getState()
  if (!projectService) return
  projectService.clearCache()
  const [project, structure] = [await projectService.loadProject(), await projectService.getStructure()]
  if (folderState.getState().projectService === projectService) folderState.setState({ project, structure })
}
async function updateSwatches(part: SwatchesFile): Promise<void> {
  const swatches = await folderState.getState().projectService?.updateSwatches(part)
  if (swatches) folderState.setState({ swatches })
}
/** The open project with everything that was typed. A package without some of it would pass for whole. */
async function savedProject(): Promise<ProjectService | null> {
  const { projectService } = folderState.getState()
  if (!projectService) return null
  await useEditorStore.getState().flushAutoSaveNow()
  await openProject.sync?.flushSync()
  const unsaved = describeUnsaved()
  if (unsaved) throw new Error(unsaved)
  return projectService
}
const loadPackages = () => import('../../services/projectFolder/packages/projectPackage.ts')
/** The open project as one file in the page's memory; null when there is none. */
async function exportAsHeskFile(options?: PackageOptions): Promise<Blob | null> {
  const project = await savedProject()
  const { createHeskFile } = await loadPackages()
  return project && createHeskFile(project.getProjectPath(), project.getStorage(), options)
}
/** The same straight to the disk, for projects of any size. False when there is none. */
async function saveAsHeskFile(outputPath: string, options?: PackageOptions & { signal?: AbortSignal }) {
  const project = await savedProject()
  const { saveHeskFile } = await loadPackages()
  if (project) await saveHeskFile(project.getProjectPath(), project.getStorage(), outputPath, options)
  return project !== null
}
/** Null when no project is open. */
const addContentItems = async (items: NewContentItem[]): Promise<ContentItem[] | null> =>
  (await folderState.getState().contentsService?.addContentItems(items)) ?? null

/** The slides that older versions kept one by one, with their pictures. */
const oldSlides = () => folderState.getState().projectService?.slideService
async function generatePreviewForVariant(slideId: string, key: VariantKey): Promise<PreviewResult[] | null> {
  const variant = await oldSlides()?.getVariant(slideId, key)
  return (variant && (await folderState.getState().previewManager?.generateAllSizes(slideId, variant))) || null
}
/** Nothing takes projects online yet. */
const notOnPlatform = async () => ({ success: false })
const nothingExported = { ready: false, missing: [] as string[] }

async function whileSyncing(work: () => Promise<SyncResult>): Promise<SyncResult> {
  folderState.setState({ isSyncing: true })
  try {
    return await work()
  } finally {
    folderState.setState({ isSyncing: false })
  }
}

/** What can be done with the window's one project. The same functions for as long as the window lives. */
export const projectFolderOperations = {
  createNewProject: operations.createNewProject,
  createProjectInFolder: operations.createProjectInFolder,
  createProjectInDropbox: operations.createProjectInDropbox,
  openExistingProject: operations.openExistingProject,
  openProjectFromFolder: operations.openProjectFromFolder,
  openProjectFromDropbox: operations.openProjectFromDropbox,
  restoreFilesystemProject: operations.restoreFilesystemProject,
  openProjectByDesktopPath: operations.openProjectByDesktopPath,
  openFromS3: operations.openFromS3,
  listDropboxProjects: operations.listDropboxProjects,
  copyProjectToDropbox: operations.copyProjectToDropbox,
  saveToPlatform: notOnPlatform,
  deleteProject: operations.deleteProject,
  listAllProjects,
  /** Answers false when the user keeps the project open because something could not be saved. */
  closeProject,
  mountRemoteWorkspace,
  unmountRemoteWorkspace,
  loadContents: async (): Promise<ContentItem[] | null> =>
    (await folderState.getState().contentsService?.loadContents()) ?? null,
  addContentItems,
  addContentItem: async (item: NewContentItem): Promise<ContentItem | null> =>
    (await addContentItems([item]))?.[0] ?? null,
  removeContentItem: async (id: string): Promise<void> => folderState.getState().contentsService?.removeContentItem(id),
  generateAllThumbnails,
  generatePreviewForVariant,
  generateAllPreviews: async (): Promise<PreviewResult[]> =>
    (await folderState.getState().previewManager?.generateStale()) ?? [],
  generateExportsForVariant: async (slideId: string, key: VariantKey): Promise<unknown> =>
    folderState.getState().exportManager?.generateForVariant?.(slideId, key),
  checkExportsReady: async (slideId: string): Promise<typeof nothingExported> =>
    (await folderState.getState().exportManager?.checkExportsReady?.(slideId)) ?? nothingExported,
  loadSlide: async (slideId: string): Promise<SlideRecord | null> => (await oldSlides()?.loadSlide(slideId)) ?? null,
  createSlide: async (slide: Parameters<SlideService['createSlide']>[0]): Promise<SlideRecord | null> =>
    (await oldSlides()?.createSlide(slide)) ?? null,
  saveVariant: async (slideId: string, variant: VariantRecord): Promise<void> =>
    oldSlides()?.saveVariant(slideId, variant),
  refreshStructure,
  updateSwatches,
  exportAsHeskFile,
  saveAsHeskFile,
  enableAutoSync: (debounceMs?: number) => enableAutoSync(debounceMs),
  disableAutoSync,
  syncToFolder: (options?: SyncOptions): Promise<SyncResult> =>
    whileSyncing(async () => (await openProject.sync?.syncToProjectFolder(options)) ?? notSynced()),
  loadFromFolder: (options?: LoadOptions): Promise<SyncResult> =>
    whileSyncing(async () => (await openProject.sync?.loadFromProjectFolder(options)) ?? notSynced()),
  flushSync: async (): Promise<void> => openProject.sync?.flushSync(),
  restoreAssetUrls: async (): Promise<RestoreResult> =>
    (await openProject.sync?.restoreAssetUrls()) ?? { restored: 0, errors: [] },
}
export type ProjectFolderContextValue = FolderState & { hasUnsavedChanges: boolean } & typeof projectFolderOperations

/** The window's project, its state and what can be done with it. */
export function useProjectFolderV2(): ProjectFolderContextValue {
  const state = useStore(folderState)
  const hasUnsavedChanges = useEditorStore((editor) => editor.isDirty)
  return useMemo(() => ({ ...state, hasUnsavedChanges, ...projectFolderOperations }), [state, hasUnsavedChanges])
}

const nothing = async () => null
const inert = {
  ...folderState.getInitialState(),
  isInitialized: false,
  isLoading: true,
  storageSupported: false,
  filesystemSupported: false,
  hasUnsavedChanges: false,
  ...Object.fromEntries(Object.keys(projectFolderOperations).map((name) => [name, nothing])),
  listDropboxProjects: async () => [],
  listAllProjects: async () => [],
  copyProjectToDropbox: async () => false,
  deleteProject: async () => false,
  saveAsHeskFile: async () => false,
  saveToPlatform: notOnPlatform,
  checkExportsReady: async () => nothingExported,
  syncToFolder: async () => notSynced(),
  loadFromFolder: async () => notSynced(),
  restoreAssetUrls: async () => ({ restored: 0, errors: [] }),
  enableAutoSync() {},
  disableAutoSync() {},
} as unknown as ProjectFolderContextValue

const ProjectFolderContext = createContext(inert)
/** Outside the provider everything is there and does nothing. */
export const useProjectFolderContext = (): ProjectFolderContextValue => useContext(ProjectFolderContext)

declare global {
  /** For looking into a running window. */
  var __projectFolder: ProjectFolderContextValue | undefined
}
export function ProjectFolderProvider({ children }: { children: ReactNode }) {
  const value = useProjectFolderV2()
  useEffect(() => {
    globalThis.__projectFolder = value
  }, [value])
  return <ProjectFolderContext value={value}>{children}</ProjectFolderContext>
}
