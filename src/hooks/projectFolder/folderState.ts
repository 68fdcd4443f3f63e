import { createStore } from 'zustand/vanilla'
import type { ProjectManifest } from '../../model/records.ts'
import type { PreviewManager } from '../../services/projectFolder/previews/PreviewManager.ts'
import type { ContentsService } from '../../services/projectFolder/project/ContentsService.ts'
import type { ProjectClaim } from '../../services/projectFolder/project/projectClaim.ts'
import type { ProjectService, ProjectStructure } from '../../services/projectFolder/project/ProjectService.ts'
import type { SwatchesFile } from '../../services/projectFolder/project/swatchesFile.ts'
import { canPickFolders } from '../../services/projectFolder/storage/directoryHandleStore.ts'
import type { StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'
import type { EditorProjectSync } from '../saving/editorProjectSync.ts'
import { idleStatus, type GenerationStatus, type ProjectManager } from './folderPorts.ts'

export type StorageMode = 'opfs' | 'filesystem' | 'dropbox' | 's3'
export interface FolderState {
  isInitialized: boolean
  isLoading: boolean
  /** The last failure, as the user is told it. */
  error: string | null
  storageSupported: boolean
  filesystemSupported: boolean
  storageMode: StorageMode
  folderName: string | null
  s3PackName: string | null
  project: ProjectManifest | null
  projectService: ProjectService | null
  structure: ProjectStructure | null
  previewManager: PreviewManager | null
  exportManager: ProjectManager | null
  previewStatus: GenerationStatus
  exportStatus: GenerationStatus
  swatches: SwatchesFile | null
  isSyncing: boolean
  isRemoteWorkspaceMounted: boolean
  contentsService: ContentsService | null
}

/** What the window shows while no project is open. */
export const nothingOpen = (): Partial<FolderState> => ({
  storageMode: 'opfs',
  folderName: null,
  s3PackName: null,
  project: null,
  projectService: null,
  structure: null,
  previewManager: null,
  exportManager: null,
  previewStatus: idleStatus,
  exportStatus: idleStatus,
  swatches: null,
  isRemoteWorkspaceMounted: false,
  contentsService: null,
})

export const folderState = createStore<FolderState>()(() => ({
  ...(nothingOpen() as FolderState),
  isInitialized: true,
  isLoading: false,
  error: null,
  storageSupported: typeof globalThis.navigator?.storage?.getDirectory === 'function',
  filesystemSupported: canPickFolders(),
  isSyncing: false,
}))

/** Held for the open project, and no part of what screens follow. */
export const openProject = {
  backend: null as StorageBackend | null,
  sync: null as EditorProjectSync | null,
  stopAutoSave: null as (() => void) | null,
  stopManagers: [] as (() => void)[],
  /** Keeps other windows from the project's files. */
  claim: null as ProjectClaim | null,
  claimKey: null as string | null,
  /** Set while the store holds another machine's project. Called once the store is empty again. */
  resumeSaving: null as (() => void) | null,
}
