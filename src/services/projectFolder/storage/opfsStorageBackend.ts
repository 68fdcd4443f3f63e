import { DirectoryHandleBackend } from './directoryHandles.ts'
import { joinStoragePath, type StorageBackend } from './storageBackend.ts'

/** The browser's private file system, which the user never sees. */
export class OPFSStorageBackend extends DirectoryHandleBackend implements StorageBackend {
  private opened: Promise<FileSystemDirectoryHandle> | null = null

  protected root(): Promise<FileSystemDirectoryHandle> {
    const storage = globalThis.navigator?.storage
    if (!storage?.getDirectory) return Promise.reject(new Error('OPFS is not supported in this browser'))
    return (this.opened ??= storage.getDirectory())
  }
  override async fileExists(path: string) {
    try {
      return await super.fileExists(path)
    } catch (error) {
      if (error instanceof DOMException && error.name === 'TypeMismatchError') return false
      throw error
    }
  }
  async renameDirectory(from: string, to: string) {
    if (await this.directoryExists(to)) throw new Error(`Cannot rename: "${to}" already exists`)
    if (!(await this.directoryExists(from))) throw new Error(`Cannot rename: "${from}" does not exist`)
    await this.copyFolder(from, to)
    await this.deleteDirectory(from)
  }
  private async copyFolder(from: string, to: string): Promise<void> {
    await this.createDirectory(to)
    for (const { name, type } of await this.listDirectory(from)) {
      const [source, target] = [joinStoragePath(from, name), joinStoragePath(to, name)]
      if (type === 'directory') {
        await this.copyFolder(source, target)
        continue
      }
      const bytes = await this.readFile(source)
      if (bytes) await this.writeFile(target, bytes)
    }
  }
}
