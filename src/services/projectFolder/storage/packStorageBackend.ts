import { getMimeTypeFromFilename } from '../assets/mediaTypes.ts'
import { toDataUrl } from './dataUrl.ts'
import { S3StorageBackend } from './s3StorageBackend.ts'
import { jsonText, toBytes, type StorageBackend } from './storageBackend.ts'

interface PendingWrite {
  path: string
  data: Uint8Array<ArrayBuffer>
  mimeType: string
}
export interface PackPlace {
  baseUrl: string
  packName: string
  /** Prefix of the update's address. */
  apiBase?: string
  getAccessToken(): Promise<string | null> | string | null
}
export interface PackSaveResult {
  success: boolean
  savedFiles: string[]
  error?: string
}

/** Types of the files that a pack's editor writes; media types that only players know stay out of it. */
const packTypes = ['application/json', 'image/jpeg', 'image/png', 'image/webp', 'image/gif', 'image/svg+xml']
const writtenTypes = new Set([...packTypes, 'video/mp4', 'video/webm'])
const typeOf = (path: string) => {
  const type = getMimeTypeFromFilename(path)
  return writtenTypes.has(type) ? type : 'application/octet-stream'
}

/** A published content pack: changes wait here until they are sent together. */
export class PackStorageBackend implements StorageBackend {
  private readonly readBackend: S3StorageBackend
  private readonly place: PackPlace
  private readonly pendingWrites = new Map<string, PendingWrite>()
  private readonly localCache = new Map<string, Uint8Array<ArrayBuffer>>()

  constructor(place: PackPlace) {
    this.place = place
    this.readBackend = new S3StorageBackend(place.baseUrl)
  }

  async readFile(path: string) {
    return this.localCache.get(path) ?? this.readBackend.readFile(path)
  }
  async writeFile(path: string, data: Uint8Array | ArrayBuffer | Blob) {
    const bytes = await toBytes(data)
    const mimeType = data instanceof Blob ? data.type || 'application/octet-stream' : typeOf(path)
    this.pendingWrites.set(path, { path, data: bytes, mimeType })
    this.localCache.set(path, bytes)
  }
  deleteFile(): Promise<void> {
    return Promise.reject(new Error('Delete not supported for S3 projects. Contact administrator.'))
  }
  /** Fails while the server can't be reached: "no" would let a caller start the file anew. */
  async fileExists(path: string) {
    if (this.localCache.has(path)) return true
    const state = await this.readBackend.look(path)
    if (state === 'unknown') throw new Error(`Can't tell whether ${path} exists: the pack's server does not answer`)
    return state === 'there'
  }
  async readJSON<T>(path: string) {
    const bytes = await this.readFile(path)
    return bytes && (JSON.parse(new TextDecoder().decode(bytes)) as T)
  }
  async writeJSON(path: string, value: unknown) {
    await this.writeFile(path, new TextEncoder().encode(jsonText(value)))
  }

  getPackName = (): string => this.place.packName
  hasPendingWrites = (): boolean => this.pendingWrites.size > 0
  getPendingWriteCount = (): number => this.pendingWrites.size
  getPendingWritePaths = (): string[] => [...this.pendingWrites.keys()]
  discardPendingWrites(): void {
    this.pendingWrites.clear()
    this.localCache.clear()
  }

  /** Sends everything that waits. What is written meanwhile waits for the next time. */
  async saveAllPending(onProgress?: (done: number, total: number) => void): Promise<PackSaveResult> {
    const failed = (error: string) => ({ success: false, savedFiles: [], error })
    const sent = [...this.pendingWrites.values()]
    if (!sent.length) return { success: true, savedFiles: [] }
    try {
      const token = await this.place.getAccessToken()
      if (!token) return failed('Not authenticated')
      const files = sent.map(({ path, data, mimeType }, index) => {
        const file = { path, data: toDataUrl(data, mimeType), mimeType }
        onProgress?.(index + 1, sent.length)
        return file
      })
      const answer = await fetch(`${this.place.apiBase ?? ''}/api/projects/update`, {
        method: 'POST',
        headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
        body: JSON.stringify({ packName: this.place.packName, files }),
      })
      if (!answer.ok) {
        const body = (await answer.json().catch(() => ({}))) as { error?: string } | null
        return failed(body?.error || `Save failed: ${answer.status}`)
      }
      for (const write of sent) if (this.pendingWrites.get(write.path) === write) this.pendingWrites.delete(write.path)
      return { success: true, savedFiles: sent.map((write) => write.path) }
    } catch (error) {
      return failed((error instanceof Error && error.message) || 'Save failed')
    }
  }
}
