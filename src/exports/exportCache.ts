import type { Size } from '../layers/mask.ts'
import type { StorageBackend } from '../services/projectFolder/storage/storageBackend.ts'
import type { ExportExtension } from './exportNames.ts'

interface ExportCacheEntry {
  contentHash: string
  generatedAt: string
  extension: ExportExtension
}
interface ExportCacheRecord {
  /** Of the picture that was written last. */
  dimensions: Size
  exports: Record<string, ExportCacheEntry>
  updatedAt: string
}
export interface ExportMeta extends Size {
  contentHash: string
  extension: ExportExtension
}

const emptyCache = (): ExportCacheRecord => ({
  dimensions: { width: 0, height: 0 },
  exports: {},
  updatedAt: new Date().toISOString(),
})
const keyOf = (folder: string, filename: string) => `${folder}/${filename.replace(/\.(jpg|png|webp)$/, '')}`

/** What each exported picture was made from, so that nothing is drawn twice. */
export class ExportCache {
  private exportCacheData: Promise<ExportCacheRecord> | null = null
  private readonly storage: StorageBackend
  private readonly exportCachePath: string
  private readonly readOnly: boolean
  constructor(storage: StorageBackend, path: string, readOnly: boolean) {
    this.storage = storage
    this.exportCachePath = path
    this.readOnly = readOnly
  }

  loadExportCache = (): Promise<ExportCacheRecord> =>
    (this.exportCacheData ??= this.storage
      .readJSON<ExportCacheRecord>(this.exportCachePath)
      .catch(() => null)
      .then((stored) => ({ ...emptyCache(), ...(stored && typeof stored.exports === 'object' ? stored : null) })))

  async getExportMeta(folder: string, filename: string): Promise<ExportMeta | null> {
    const { dimensions, exports } = await this.loadExportCache()
    const key = keyOf(folder, filename)
    if (!Object.hasOwn(exports, key)) return null
    const { contentHash, extension } = exports[key]!
    return { ...dimensions, contentHash, extension }
  }
  async updateExportManifest(
    folder: string,
    filename: string,
    { width, height, contentHash, extension }: ExportMeta,
  ): Promise<void> {
    const data = await this.loadExportCache()
    const now = new Date().toISOString()
    data.exports[keyOf(folder, filename)] = { contentHash, generatedAt: now, extension }
    Object.assign(data, { dimensions: { width, height }, updatedAt: now })
    await this.saveExportCache()
  }
  private async saveExportCache(): Promise<void> {
    if (this.exportCacheData && !this.readOnly)
      await this.storage.writeJSON(this.exportCachePath, await this.exportCacheData)
  }
}
