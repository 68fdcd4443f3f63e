/*
 * Reads and writes a project folder on disk through the file functions that the desktop host gives
 * the page. Paths are joined to the base path, and those to be written, deleted, created or
 * renamed are first turned down if they hold a parent segment. Files ending in .hesk go through
 * the versioned writer and others through the atomic one, both over one shared adapter.
 */
import type { DesktopApi } from '../../../../bridge/contract.ts'
import { atomicWriteFile, versionedWrite, type VersionedFs } from '../versionedFileWriter.ts'
import { parseJson } from './readRecord.ts'
import { hasParentSegment, jsonBlob, toBytes, type StorageBackend, type StorageEntry } from './storageBackend.ts'

type HostFiles = DesktopApi['fs']
const largeFileBytes = 32 * 2 ** 20

/**
 * Looked up at each call, so loading this module without the host throws nothing; the error comes
 * with the first file operation.
 */
function hostFiles(): HostFiles {
  const files = globalThis.desktopAPI?.fs
  if (!files) throw new Error('This storage back end requires the desktop host')
  return files
}

/** One for all back ends of the window: the writer remembers by it when it last kept a version. */
const writerFiles: VersionedFs = {
  readFile: (path) =>
    hostFiles()
      .readFile(path)
      .catch(() => null),
  writeFile: (path, data) => hostFiles().writeFile(path, data),
  writeWhole: (path, data) => hostFiles().writeFile(path, data),
  rename: (from, to) => hostFiles().moveFile(from, to),
  deleteFile: (path) =>
    hostFiles()
      .deleteFile(path)
      .catch(() => {}),
  fileExists: (path) => hostFiles().exists(path),
  async listDirectory(path) {
    const entries = await hostFiles()
      .readdir(path)
      .catch(() => [])
    return entries.filter((entry) => !entry.isDirectory).map((entry) => entry.name)
  },
}

/** A folder of the user's disk, reached through the host. With an empty base path it takes absolute paths. */
export class DesktopStorageBackend implements StorageBackend {
  private readonly basePath: string
  constructor(basePath: string) {
    this.basePath = basePath
  }

  getFullPath(path: string): string {
    // Both kinds of slash become "/": `C:\show` and `files\a.hesk` give `C:/show/files/a.hesk`. A
    // base that already ends in a slash gets no second one.
    const [base, below] = [this.basePath.replaceAll('\\', '/'), path.replaceAll('\\', '/')]
    return !base || base.endsWith('/') ? base + below : `${base}/${below}`
  }
  /** Names in a project's files can be a stranger's: none may lead to what lies outside its folder. */
  private getPathToChange(path: string): string {
    if (hasParentSegment(path)) throw new Error(`Access denied: "${path}" leads out of its folder`)
    return this.getFullPath(path)
  }
  getAbsolutePath(path: string): string {
    return this.getFullPath(path)
  }
  getBasePath(): string {
    return this.basePath
  }

  async readFile(path: string) {
    const bytes = await hostFiles()
      .readFile(this.getFullPath(path))
      .catch(() => null)
    // An empty file gives an empty array, not null, so it can be told from one that could not be
    // read.
    return bytes && (await toBytes(bytes))
  }
  async openLargeFile(path: string) {
    const full = this.getFullPath(path)
    const { size } = await hostFiles().stat(full)
    // False for a file of up to 32 MiB and undefined where the host offers no such address; both
    // end in null, so the caller needs another way to read the file.
    const address = size > largeFileBytes && globalThis.desktopAPI?.asset?.toProtocolUrl?.(full)
    if (!address) return null
    const answer = await fetch(address)
    return answer.ok ? answer.blob() : null
  }
  async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    // The path is checked before any byte is converted or written.
    const [target, bytes] = [this.getPathToChange(path), await toBytes(data)]
    // Called only for its error: without the host the write ends here, before the writer takes its
    // first step.
    hostFiles()
    if (target.endsWith('.hesk')) await versionedWrite(writerFiles, target, bytes)
    else await atomicWriteFile(writerFiles, target, bytes)
  }
  async deleteFile(path: string) {
    // Unlike writing, this resolves with a warning, so a caller that deletes several files gets on
    // to the next one.
    if (hasParentSegment(path)) return console.warn('[storage] not deleted, as it lies outside its folder:', path)
    await hostFiles()
      .deleteFile(this.getFullPath(path))
      .catch(() => {})
  }
  async fileExists(path: string) {
    return hostFiles().exists(this.getFullPath(path))
  }
  async readJSON<T>(path: string) {
    return parseJson<T>(await this.readFile(path), this.getFullPath(path))
  }
  async writeJSON(path: string, value: unknown) {
    await this.writeFile(path, jsonBlob(value))
  }
  async createDirectory(path: string) {
    await hostFiles().mkdir(this.getPathToChange(path))
  }
  async renameDirectory(from: string, to: string) {
    // Both paths are checked before the host is asked to move anything.
    await hostFiles().rename(this.getPathToChange(from), this.getPathToChange(to))
  }
  async listDirectory(path: string): Promise<StorageEntry[]> {
    const entries = await this.listDirectoryDetailed(path)
    return entries.map(({ name, isDirectory }) => ({ name, type: isDirectory ? 'directory' : 'file' }))
  }
  async listDirectoryDetailed(path: string) {
    return hostFiles()
      .readdir(this.getFullPath(path))
      .catch(() => [])
  }
  async watch(path: string) {
    // Without the host this does nothing, where the file operations throw.
    await globalThis.desktopAPI?.fs?.watch(this.getFullPath(path))
  }
  async unwatch(path: string) {
    await globalThis.desktopAPI?.fs?.unwatch(this.getFullPath(path))
  }
}
