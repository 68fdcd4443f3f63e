import type { ProjectManifest } from '../services/projectFolder/model/records.ts'
import { joined } from './joined.ts'

export interface LastState {
  editorMode?: string
  activeControlPageId?: string
}
export interface OpenedProject {
  loadProject(): Promise<(Pick<ProjectManifest, 'id' | 'name'> & { settings?: object }) | null>
}
export interface SyncAnswer {
  success: boolean
  slidesSync: number
  variantsSync: number
  errors: string[]
}
export type Progress = (message: string, percent: number) => void
export interface ExportManager {
  generateAll(onProgress: (finished: number, total: number) => void): Promise<{ success: boolean }[]>
}
export type RegisteredFolder =
  | { ok: true; path: string; registered: boolean; project?: { label?: string } }
  | { ok: false; reason: string }

/** The editor window's one project: what it is, and what can be done with it. */
export interface ProjectFolder {
  isInitialized: boolean
  isLoading: boolean
  project: Pick<ProjectManifest, 'id' | 'name'> | null
  projectService: OpenedProject | null
  storageMode: string
  folderName: string | null
  /** This page can open and write folders. */
  filesystemSupported: boolean
  exportManager: ExportManager | null
  createNewProject(name: string): Promise<OpenedProject | null>
  openProjectByDesktopPath(path: string): Promise<OpenedProject | null>
  openProjectFromFolder(): Promise<OpenedProject | null>
  openProjectFromDropbox(entry: unknown): Promise<OpenedProject | null>
  openExistingProject(id: string): Promise<OpenedProject | null>
  restoreFilesystemProject(id: string): Promise<OpenedProject | null>
  openFromS3(id: string): Promise<OpenedProject | null>
  closeProject(): Promise<void>
  loadFromFolder(): Promise<SyncAnswer>
  syncToFolder(): Promise<SyncAnswer>
  refreshStructure(): Promise<unknown>
  enableAutoSync(debounceMs?: number): void
  generateAllThumbnails(): Promise<unknown>
  restoreAssetUrls(): Promise<unknown>
  copyProjectToDropbox(name: string, onProgress: Progress): Promise<boolean>
}

const nothing = async () => null
const notSynced = async (): Promise<SyncAnswer> => ({ success: false, slidesSync: 0, variantsSync: 0, errors: [] })

export const projectFolder = joined<ProjectFolder>({
  isInitialized: false,
  isLoading: true,
  project: null,
  projectService: null,
  storageMode: 'opfs',
  folderName: null,
  filesystemSupported: false,
  exportManager: null,
  createNewProject: nothing,
  openProjectByDesktopPath: nothing,
  openProjectFromFolder: nothing,
  openProjectFromDropbox: nothing,
  openExistingProject: nothing,
  restoreFilesystemProject: nothing,
  openFromS3: nothing,
  closeProject: async () => {},
  loadFromFolder: notSynced,
  syncToFolder: notSynced,
  refreshStructure: nothing,
  enableAutoSync() {},
  generateAllThumbnails: nothing,
  restoreAssetUrls: nothing,
  copyProjectToDropbox: async () => false,
})
