import type { ComponentType } from 'react'
import { joined } from '../../joined.ts'
import type { Progress, RegisteredFolder } from '../../projectFolder.ts'

export interface CopyAnswer {
  success: boolean
  filesCopied: number
  errors: string[]
}
export interface ProPresenterLink {
  uuid: string
  path: string
  name?: string
}
interface DialogProps {
  onClose: () => void
}

/** What the file commands want from other areas. Null: it isn't there, and nothing offers the command. */
export interface FilePorts {
  createProject: ((name: string, parentFolder?: string) => Promise<{ name: string; path: string }>) | null
  /** Makes a folder from outside the workspace a shared project, or says that it lies inside. */
  registerProjectFolder: ((path: string) => Promise<RegisteredFolder>) | null
  packageFile: ((fileId: string) => Promise<{ blob: Blob; suggestedFilename: string } | null>) | null
  saveToProPresenter: ((link: ProPresenterLink) => Promise<{ ok: boolean; message: string }>) | null
  /** Folders that a page without the host may write into, one for each project. */
  pageFolders: {
    pick(): Promise<FileSystemDirectoryHandle | null>
    remember(projectId: string, folder: FileSystemDirectoryHandle): Promise<void>
    hasRemembered(projectId: string): Promise<boolean>
    /** Null when the folder can't be used any more. */
    update(projectId: string, onProgress: Progress): Promise<CopyAnswer | null>
    copyInto(projectId: string, folder: FileSystemDirectoryHandle, onProgress: Progress): Promise<CopyAnswer>
  } | null
  /** The project behind a theme, made ready for editing; null when it has none. */
  openThemeProject: ((themeId: string) => Promise<{ path: string; name: string } | null>) | null
  createPage: (() => Promise<unknown>) | null
  NewProjectDialog: ComponentType<
    DialogProps & { open: boolean; isCreating: boolean; onCreateProject: (name: string, folder?: string) => void }
  > | null
  ImportProjectDialog: ComponentType<
    DialogProps & { isOpen: boolean; filePath: string; onImported: (projectPath: string) => void }
  > | null
  DropboxPicker: ComponentType<
    DialogProps & { mode: 'open' | 'save'; onSelect: (entry: { name: string; path: string }) => void }
  > | null
  ManifestImportDialog: ComponentType<DialogProps & { manifest: object }> | null
}

export const filePorts = joined<FilePorts>({
  createProject: null,
  registerProjectFolder: null,
  packageFile: null,
  saveToProPresenter: null,
  pageFolders: null,
  openThemeProject: null,
  createPage: null,
  NewProjectDialog: null,
  ImportProjectDialog: null,
  DropboxPicker: null,
  ManifestImportDialog: null,
})
