import { message, request, subscription } from '../members.ts'

export interface FolderEntry {
  name: string
  isDirectory: boolean
  /** Milliseconds since the epoch. */
  mtime: number
  size: number
}
export interface FileStat {
  size: number
  mtime: number
  isDirectory: boolean
}
export interface LibraryWatchEvent {
  rootId: string
  kind: 'add' | 'change' | 'unlink' | 'addDir' | 'unlinkDir'
  path: string
}
export interface SharedProject {
  id: string
  path: string
  label: string
  /** Milliseconds since the epoch. */
  addedAt: number
  /** When the folder was last found reachable; 0 when never. */
  lastSeenAt: number
  /** Present while the entry takes no part: its folder lies inside the workspace. */
  disabledReason?: string
  readOnly?: boolean
  /** The folder of projects through which this one was registered. */
  parentFolder?: string
}
export interface SharedProjectsState {
  projects: SharedProject[]
  registryLost: boolean
  /** By id; an entry that was not probed in this run is missing and counts as reachable. */
  availability: Record<string, boolean>
}
/** A refusal is a value: `code` names it and `reason` is the sentence for the user. */
export interface SharedProjectRefusal {
  ok: false
  code: string
  reason: string
}
export type SharedProjectAnswer =
  | { ok: true; project: SharedProject; state: SharedProjectsState }
  | SharedProjectRefusal
export interface SharedFolderRegistration {
  ok: true
  parentFolder: string
  label: string
  registered: SharedProject[]
  skipped: { path: string; reason: string }[]
}
export type SharedFolderAnswer = (SharedFolderRegistration & { state: SharedProjectsState }) | SharedProjectRefusal

export const filesArea = {
  fs: {
    readFile: request<(filePath: string) => Uint8Array | null>('fs:readFile'),
    readDroppedFile: request<(filePath: string) => Uint8Array | null>('fs:readDroppedFile'),
    sha256File: request<(filePath: string) => { hex: string; size: number } | null>('fs:sha256File'),
    writeFile: request<(filePath: string, data: Uint8Array) => void>('fs:writeFile'),
    deleteFile: request<(filePath: string) => void>('fs:deleteFile'),
    exists: request<(filePath: string) => boolean>('fs:exists'),
    mkdir: request<(dirPath: string) => void>('fs:mkdir'),
    rmdir: request<(dirPath: string) => void>('fs:rmdir'),
    rename: request<(oldPath: string, newPath: string) => void>('fs:rename'),
    readdir: request<(dirPath: string) => FolderEntry[]>('fs:readdir'),
    stat: request<(filePath: string) => FileStat>('fs:stat'),
    /** Where a path leads once links are followed, in the letter case that the disk has. */
    realPath: request<(path: string) => string>('fs:realPath'),
    watch: request<(dirPath: string) => void>('fs:watch'),
    unwatch: request<(dirPath: string) => void>('fs:unwatch'),
    addAllowedPath: request<(dirPath: string) => void>('fs:addAllowedPath'),
    onChanged: subscription<(data: { path: string; eventType: string; filename: string }) => void>('fs:changed'),
    moveFile: request<(sourcePath: string, destPath: string) => void>('fs:moveFile'),
    copyFile: request<(sourcePath: string, destPath: string) => void>('fs:copyFile'),
    copyDirectory: request<(sourcePath: string, destPath: string) => void>('fs:copyDirectory'),
  },
  freeDiskSpace: request<(targetPath: string) => number>('fs:freeDiskSpace'),
  libraryWatcher: {
    start: request<(root: { rootId: string; path: string }) => void>('library:startWatch'),
    stop: request<(root: { rootId: string }) => void>('library:stopWatch'),
    watchedRoots: request<() => string[]>('library:watchedRoots'),
    onEvent: subscription<(event: LibraryWatchEvent) => void>('library:watchEvent'),
  },
  sharedProjects: {
    list: request<() => SharedProjectsState>('sharedProjects:list'),
    register: request<(absolutePath: string, parentFolder?: string) => SharedProjectAnswer>('sharedProjects:register'),
    registerFolder: request<(absolutePath: string) => SharedFolderAnswer>('sharedProjects:registerFolder'),
    reconnect: request<(id: string, newPath: string) => SharedProjectAnswer>('sharedProjects:reconnect'),
    forget: request<(id: string) => { ok: boolean; state: SharedProjectsState }>('sharedProjects:forget'),
    forgetGroup:
      request<(parentFolder: string) => { removed: SharedProject[]; state: SharedProjectsState }>(
        'sharedProjects:forgetGroup',
      ),
    setLabel:
      request<(id: string, label: string) => { ok: boolean; state: SharedProjectsState }>('sharedProjects:setLabel'),
    refresh: request<() => SharedProjectsState>('sharedProjects:refresh'),
    revalidate:
      request<(workspaceRoot: string) => { changed: SharedProject[]; state: SharedProjectsState }>(
        'sharedProjects:revalidate',
      ),
    onAvailability: subscription<(state: SharedProjectsState) => void>('sharedProjects:availability'),
  },
  locateLooseHeskAssets:
    request<
      (
        filePath: string,
        query: { names: string[]; hashes: string[] },
      ) => { byName: Record<string, string>; byHash: Record<string, string> }
    >('looseHesk:locateAssets'),
}

export interface ContentDownloadRequest {
  taskId: string
  files: { url: string; destPath: string }[]
}
export interface ContentDownloadProgress {
  taskId: string
  fileIndex: number
  fileName: string
  fileBytes: number
  fileTotalBytes: number
  /** 0 to 1 over all files. */
  overallProgress: number
}

export interface PackRequest {
  sourceDir: string
  outputPath: string
  /** Below the folder, with "/" between the parts. */
  files: string[]
  compressionLevel?: number
  provenance?: { keepDerivedFrom?: boolean; keepScript?: boolean }
}
export interface UnpackRequest {
  archivePath: string
  folder: string
  /** Each entry's name in the archive, and its path below the folder. */
  entries: { name: string; path: string }[]
}
export interface ArchiveProgress {
  /** The archive that is made, or the folder that one is unpacked into. */
  target: string
  name: string
  /** 0 to 1 over all bytes. */
  share: number
}

export const transferArea = {
  download: {
    start: request<(request: ContentDownloadRequest) => { success: true; fileCount: number }>('download:start'),
    cancel: request<(taskId: string) => void>('download:cancel'),
    onProgress: subscription<(progress: ContentDownloadProgress) => void>('download:progress'),
  },
  zip: {
    createFromDir:
      request<
        (options: { outputPath: string; sourceDir: string; include?: string[] }) => { bytes: number; entries: number }
      >('zip:createFromDir'),
    packProject: request<(options: PackRequest) => { bytes: number; entries: number }>('zip:packProject'),
    /** The names of its files; null when it is no archive that can be read. */
    list: request<(archivePath: string) => string[] | null>('zip:list'),
    readEntry: request<(archivePath: string, name: string) => Uint8Array | null>('zip:readEntry'),
    unpack: request<(options: UnpackRequest) => void>('zip:unpack'),
    /** Ends the packing or unpacking with this target; its request fails. */
    cancel: message<(target: string) => void>('zip:cancel'),
    onProgress: subscription<(progress: ArchiveProgress) => void>('zip:progress'),
  },
  resolveProjectExportsPdfDir: request<(projectPath: string) => string>('pdf:resolveProjectExportsPdfDir'),
  getDownloadsDir: request<() => string>('pdf:getDownloadsDir'),
  pickSaveLocation:
    request<
      (options: {
        defaultDirectory?: string
        defaultFilename?: string
      }) => { directory: string; filename: string } | null
    >('pdf:pickSaveLocation'),
  writeFileToDir: request<
    (options: { directory: string; filename: string; bytes: Uint8Array }) => {
      finalPath: string
      finalFilename: string
    }
  >('pdf:writeFileToDir'),
  submission: {
    uploadFileToS3: request<
      (options: { filePath: string; presignedUrl: string; contentType: string }) => {
        ok: true
        status: number
        bytes: number
      }
    >('vty:uploadFileToS3'),
  },
}
