import { DirectoryHandleBackend } from './directoryHandles.ts'
import type { StorageBackend } from './storageBackend.ts'

/** A folder that the user picked in a page without the host. */
export class FilesystemBackend extends DirectoryHandleBackend implements StorageBackend {
  private readonly handle: FileSystemDirectoryHandle
  private readonly basePath: string
  constructor(root: FileSystemDirectoryHandle, basePath = '') {
    super()
    this.handle = root
    this.basePath = basePath
  }
  protected root(): Promise<FileSystemDirectoryHandle> {
    return Promise.resolve(this.handle)
  }
  protected override at(path: string): string {
    return this.basePath ? `${this.basePath}/${path}`.replace(/\/+/g, '/') : path
  }
  getRootHandle(): FileSystemDirectoryHandle {
    return this.handle
  }
}
