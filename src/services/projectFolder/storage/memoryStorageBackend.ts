import { jsonBlob, toBytes, type StorageBackend, type StorageEntry } from './storageBackend.ts'

const underFolder = (path: string) => (path.replace(/\/+$/, '') ? `${path.replace(/\/+$/, '')}/` : '')

/** Keeps files in memory until the page closes; also the stand-in for every other place in tests. */
export class MemoryStorageBackend implements StorageBackend {
  private readonly files = new Map<string, Uint8Array<ArrayBuffer>>()

  async readFile(path: string) {
    const bytes = this.files.get(path)
    return bytes ? new Uint8Array(bytes) : null
  }
  async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    this.files.set(path, await toBytes(data))
  }
  async deleteFile(path: string) {
    this.files.delete(path)
  }
  async fileExists(path: string) {
    return this.files.has(path)
  }
  async readJSON<T>(path: string) {
    const bytes = this.files.get(path)
    return bytes ? (JSON.parse(new TextDecoder().decode(bytes)) as T) : null
  }
  async writeJSON(path: string, value: unknown) {
    await this.writeFile(path, jsonBlob(value))
  }
  async listDirectory(path: string): Promise<StorageEntry[]> {
    const prefix = underFolder(path)
    const entries = new Map<string, StorageEntry>()
    for (const rest of this.below(prefix)) {
      const [name, ...deeper] = rest.split('/') as [string, ...string[]]
      if (!entries.has(name)) entries.set(name, { name, type: deeper.length ? 'directory' : 'file' })
    }
    return [...entries.values()]
  }
  async deleteDirectory(path: string) {
    const prefix = underFolder(path)
    for (const rest of this.below(prefix)) this.files.delete(prefix + rest)
  }
  async renameDirectory(from: string, to: string) {
    const [source, target] = [underFolder(from), underFolder(to)]
    if (!this.below(source).length) throw new Error(`Cannot rename: "${from}" does not exist`)
    if (this.below(target).length) throw new Error(`Cannot rename: "${to}" already exists`)
    for (const rest of this.below(source)) {
      this.files.set(target + rest, this.files.get(source + rest)!)
      this.files.delete(source + rest)
    }
  }
  clear() {
    this.files.clear()
  }
  getAllPaths(): string[] {
    return [...this.files.keys()]
  }
  private below(prefix: string): string[] {
    return this.getAllPaths()
      .filter((path) => path.startsWith(prefix))
      .map((path) => path.slice(prefix.length))
  }
}
