/*
 * Offers file operations by path over a browser directory handle, whose own functions take only
 * single names, by walking the path folder by folder. A subclass supplies the root handle and can
 * rewrite paths in `at`. Reading, looking up and deleting take a missing entry as an ordinary
 * result, while writing and creating make the folders on the way.
 */
import { jsonBlob, type StorageEntry } from './storageBackend.ts'

const isMissing = (error: unknown) => error instanceof DOMException && error.name === 'NotFoundError'
/**
 * Empty parts are dropped: `/a//b/` equals `a/b`, and an empty path has no segments and so means
 * the root.
 */
const segmentsOf = (path: string) => path.split('/').filter(Boolean)

/** Null for what is not there; every other refusal of the browser (permission, quota, type) goes on to the caller. */
export async function orMissing<T>(lookup: Promise<T>): Promise<T | null> {
  try {
    return await lookup
  } catch (error) {
    if (isMissing(error)) return null
    throw error
  }
}

export async function walkFolders(
  root: FileSystemDirectoryHandle,
  path: string,
  options: { create?: boolean } = {},
): Promise<FileSystemDirectoryHandle | null> {
  let folder: FileSystemDirectoryHandle | null = root
  for (const name of segmentsOf(path)) {
    // For `a/b/c` without `b` the walk ends here with null and never asks for `c`, unless create
    // makes the folder. A file in a folder's place is another error and is thrown.
    folder = await orMissing(folder.getDirectoryHandle(name, options))
    if (!folder) return null
  }
  return folder
}

/** The file operations of a storage place over one directory handle of the browser. */
export abstract class DirectoryHandleBackend {
  protected abstract root(): Promise<FileSystemDirectoryHandle>
  protected at(path: string): string {
    return path
  }

  private async split(path: string, options: { create?: boolean } = {}) {
    const segments = segmentsOf(this.at(path))
    // `a/b/c.txt` gives the name `c.txt` and the folder path `a/b`.
    const name = segments.pop() ?? ''
    const folderPath = segments.join('/')
    return { name, folderPath, folder: await walkFolders(await this.root(), folderPath, options) }
  }

  async readFile(path: string) {
    const { name, folder } = await this.split(path)
    const handle = folder && (await orMissing(folder.getFileHandle(name)))
    // The file can vanish between getting its handle and opening it, so this step allows for a
    // missing one too.
    const file = handle && (await orMissing(handle.getFile()))
    return file && new Uint8Array(await file.arrayBuffer())
  }
  async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    const { name, folder, folderPath } = await this.split(path, { create: true })
    // Even with create a folder can be removed during the walk, which gives null.
    if (!folder) throw new Error(`Could not create directory: ${folderPath}`)
    const handle = await folder.getFileHandle(name, { create: true })
    // The content lands when the stream closes, so a page that dies before leaves the old one.
    const stream = await handle.createWritable()
    try {
      await stream.write(data as FileSystemWriteChunkType)
      await stream.close()
    } catch (error) {
      // Gives up the unfinished content. A failure of the abort itself is swallowed so that the
      // caller sees the error that came first.
      await stream.abort().catch(() => {})
      throw error
    }
  }
  async deleteFile(path: string) {
    const { name, folder } = await this.split(path)
    // Without the recursive option the browser refuses to remove a folder that has content.
    if (folder) await orMissing(folder.removeEntry(name))
  }
  async fileExists(path: string) {
    const { name, folder } = await this.split(path)
    return folder !== null && (await orMissing(folder.getFileHandle(name))) !== null
  }
  async readJSON<T>(path: string) {
    const bytes = await this.readFile(path)
    // Null stands only for a missing file; an empty or broken one throws from JSON.parse.
    return bytes && (JSON.parse(new TextDecoder().decode(bytes)) as T)
  }
  async writeJSON(path: string, value: unknown) {
    await this.writeFile(path, jsonBlob(value))
  }
  async createDirectory(path: string) {
    await walkFolders(await this.root(), this.at(path), { create: true })
  }
  async deleteDirectory(path: string) {
    const { name, folder } = await this.split(path)
    // An empty name means the root itself, which is left alone.
    if (folder && name) await orMissing(folder.removeEntry(name, { recursive: true }))
  }
  async directoryExists(path: string) {
    return (await walkFolders(await this.root(), this.at(path))) !== null
  }
  async listDirectory(path: string): Promise<StorageEntry[]> {
    const folder = await walkFolders(await this.root(), this.at(path))
    const entries: StorageEntry[] = []
    if (!folder) return entries
    // The browser promises no order of entries, so a caller that needs one must sort.
    for await (const handle of folder.values()) {
      entries.push({ name: handle.name, type: handle.kind === 'file' ? 'file' : 'directory' })
    }
    return entries
  }
}
