import type { StorageBackend } from './storageBackend.ts'

const readOnly = (operation: string) => Promise.reject(new Error(`S3StorageBackend is read-only. ${operation}`))

/** Files that a server publishes under one address. */
export class S3StorageBackend implements StorageBackend {
  private readonly cache = new Map<string, Uint8Array<ArrayBuffer>>()
  private readonly baseUrl: string
  constructor(baseUrl: string) {
    this.baseUrl = baseUrl.replace(/\/$/, '')
  }
  private urlOf(path: string) {
    return `${this.baseUrl}/${path.replace(/^\/+/, '')}`
  }

  async readFile(path: string) {
    const cached = this.cache.get(path)
    if (cached) return cached
    try {
      const answer = await fetch(this.urlOf(path))
      if (answer.status === 404) return null
      if (!answer.ok) throw new Error(`HTTP ${answer.status}`)
      const bytes = new Uint8Array(await answer.arrayBuffer())
      this.cache.set(path, bytes)
      return bytes
    } catch (error) {
      console.error(`Error fetching ${path}:`, error)
      return null
    }
  }
  async fileExists(path: string) {
    return (await this.look(path)) === 'there'
  }
  /** "unknown" while the server can't be reached: the file may well be there. */
  async look(path: string): Promise<'there' | 'missing' | 'unknown'> {
    const answer = await fetch(this.urlOf(path), { method: 'HEAD' }).catch(() => null)
    if (answer?.ok) return 'there'
    // Storage that may not be listed answers 403 for what is missing.
    return answer && [403, 404, 410].includes(answer.status) ? 'missing' : 'unknown'
  }
  async readJSON<T>(path: string) {
    const bytes = await this.readFile(path)
    return bytes && (JSON.parse(new TextDecoder().decode(bytes)) as T)
  }
  writeFile() {
    return readOnly('Use API calls for writes.')
  }
  writeJSON() {
    return readOnly('Use API calls for writes.')
  }
  deleteFile() {
    return readOnly('Use API calls for deletes.')
  }
  renameDirectory() {
    return readOnly('Directory rename is not supported.')
  }
  clearCache() {
    this.cache.clear()
  }
  async preload(paths: string[]) {
    await Promise.all(paths.map((path) => this.readFile(path)))
  }
}
