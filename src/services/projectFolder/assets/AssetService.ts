import type { AssetRef } from '../../../fills/swatchRef.ts'
import type { Size } from '../../../layers/mask.ts'
import { startVideoRenditions } from '../../transcode/startVideoRenditions.ts'
import { foldName, freeName, toSafeFileName } from '../fileNames.ts'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { AssetManifestFile } from './assetManifestFile.ts'
import { assetPorts } from './assetPorts.ts'
import {
  resolveAssetRelPath,
  storedAssetSource,
  type AssetDropDefaults,
  type AssetEntry,
  type AssetImportResult,
  type AssetManifest,
  type AssetOrigin,
  type AssetProvenance,
} from './assetRecords.ts'
import { collectUsedAssets } from './assetUsage.ts'
import { AssetUrls } from './assetUrls.ts'
import { importAsset, importFileFromPath, importFromDataUrl, importFromUrl, importVideoFile } from './imports.ts'
import { ensureMediaSwatchInStorage } from './mediaSwatches.ts'
import {
  listRenditions,
  registerRendition,
  removeAllRenditions,
  renditionKeys,
  type RenditionKind,
} from './renditions.ts'

export interface ImportDescription {
  hash: string
  originalName: string
  mimeType: string
  fileSize: number
  extension: string
  /** Puts the bytes at a path of the project. */
  write(relPath: string): Promise<void>
  /** Called once they are there. */
  measure?(relPath: string): Promise<{ dimensions?: Size; duration?: number }>
  extra?: Partial<AssetEntry>
}

const usesOf = (entry: AssetEntry) => entry.usageCount ?? 0

/** The media of one project folder, each kept once by the content of its bytes. */
export class AssetService extends AssetUrls {
  private readonly file: AssetManifestFile

  constructor(projectPath: string, storage: StorageBackend) {
    const path = projectPath.replace(/\/+$/, '')
    const project = scopeStorageBackend(storage, path)
    super(path, storage, project)
    this.file = new AssetManifestFile(project)
  }
  getPath = (relPath: string): string => (this.projectPath ? `${this.projectPath}/${relPath}` : relPath)
  getProjectPath = (): string => this.projectPath
  /** Where the project lies on the host's disk, else its path in its storage place. */
  getFolderPath = (): string => (this.project.getAbsolutePath?.('') ?? this.projectPath).replace(/\/+$/, '')
  getStorageBackend = (): StorageBackend => this.storage

  loadManifest = (): Promise<AssetManifest> => this.file.load()
  saveManifest = (manifest: AssetManifest): Promise<void> => this.file.save(manifest)
  /** The edit saves when it changed something. It must not call an operation that takes this lock again. */
  withManifestLock = <T>(edit: (manifest: AssetManifest) => Promise<T> | T): Promise<T> => this.file.change(edit)
  invalidateManifest = (): void => this.file.invalidate()
  clearCache(): void {
    this.file.invalidate()
    this.revokeAllUrls()
  }

  async getAssetEntry(hash: string): Promise<AssetEntry | null> {
    const { assets } = await this.loadManifest()
    return Object.hasOwn(assets, hash) ? assets[hash]! : null
  }
  async getAssetPath(hash: string): Promise<string | null> {
    const entry = await this.getAssetEntry(hash)
    return entry && this.getPath(resolveAssetRelPath(entry))
  }
  async getAssetData(hash: string): Promise<Uint8Array<ArrayBuffer> | null> {
    const path = await this.getAssetPath(hash)
    return path ? this.storage.readFile(path) : null
  }
  async getAssetBlob(hash: string): Promise<Blob | null> {
    const [entry, bytes] = [await this.getAssetEntry(hash), await this.getAssetData(hash)]
    return entry && bytes && new Blob([bytes], { type: entry.mimeType })
  }
  getAllAssets = async (): Promise<AssetEntry[]> => Object.values((await this.loadManifest()).assets)
  getTotalSize = async (): Promise<number> =>
    (await this.getAllAssets()).reduce((total, entry) => total + (entry.fileSize || 0), 0)

  /** Every road by which media come in ends here. */
  async commitImport(asset: ImportDescription): Promise<AssetImportResult> {
    const { hash, originalName, mimeType, fileSize, extension } = asset
    const { entry, isDuplicate } = await this.withManifestLock(async (manifest) => {
      const known = manifest.assets[hash]
      if (known) {
        const path = resolveAssetRelPath(known)
        // Deleted by hand or lost by a sync service: importing the file again brings it back.
        if (!(await this.project.fileExists(path))) await asset.write(path)
        return { entry: known, isDuplicate: true }
      }
      const storedName = await this.chooseStoredName(manifest, originalName, `${hash}.${extension}`)
      await asset.write(`assets/${storedName}`)
      const measured = (await asset.measure?.(`assets/${storedName}`)) ?? {}
      const added: AssetEntry = {
        hash,
        originalName,
        storedName,
        mimeType,
        ...(measured.dimensions && { dimensions: measured.dimensions }),
        ...(measured.duration !== undefined && { duration: measured.duration }),
        fileSize,
        importedAt: new Date().toISOString(),
        usageCount: 0,
        ...asset.extra,
      }
      manifest.assets[hash] = added
      await this.saveManifest(manifest).catch(async (error: unknown) => {
        // On a full disk the bytes may just have fitted. Unlisted, nobody would ever find or delete them.
        await this.project.deleteFile(`assets/${storedName}`).catch(() => {})
        throw error
      })
      return { entry: added, isDuplicate: false }
    })
    const swatchId = await this.ensureMediaSwatch(hash, entry.originalName)
    assetPorts.announceMediaSource(storedAssetSource(entry), { assetHash: hash, swatchId })
    if (entry.mimeType.startsWith('video/')) await startVideoRenditions(this, hash, { transcode: true })
    const ref: AssetRef = { swatchId, source: 'project' }
    return {
      hash,
      extension,
      originalName,
      mimeType,
      dimensions: entry.dimensions,
      fileSize,
      isDuplicate,
      swatchId,
      ref,
    }
  }

  /** A name that is free in the list, whatever its case, and in the folder, as its disk sees it. */
  private async chooseStoredName(manifest: AssetManifest, originalName: string, hashName: string): Promise<string> {
    const wanted = toSafeFileName(originalName, 'asset')
    const listed = Object.values(manifest.assets).map((entry) => entry.storedName)
    const isListed = listed.some((name) => foldName(name) === foldName(wanted))
    if (!isListed && !(await this.project.fileExists(`assets/${wanted}`))) return wanted
    return freeName(hashName, listed)
  }

  importAsset = (file: File, provenance?: AssetProvenance, origin?: AssetOrigin): Promise<AssetImportResult> =>
    importAsset(this, file, { provenance, origin })
  importBlob = (blob: Blob, name: string, provenance?: AssetProvenance, origin?: AssetOrigin) =>
    this.importAsset(new File([blob], name, { type: blob.type }), provenance, origin)
  importFromUrl = (url: string, name?: string, origin?: AssetOrigin) => importFromUrl(this, url, name, origin)
  importFromDataUrl = (dataUrl: string, name?: string) => importFromDataUrl(this, dataUrl, name)
  /** Null where the host can't take the file from its place; read it and use `importAsset` then. */
  importFileFromPath = (absolutePath: string, file: { name: string; type: string }, provenance?: AssetProvenance) =>
    importFileFromPath(this, absolutePath, file, provenance)
  importVideoFile = (
    absolutePath: string,
    name: string,
    sizeBytes: number,
    mimeType: string,
    probe: Size & { duration: number },
  ) => importVideoFile(this, absolutePath, { name, sizeBytes, mimeType, probe })

  registerAsset = (hash: string, entry: AssetEntry): Promise<void> =>
    this.withManifestLock((manifest) => {
      manifest.assets[hash] = entry
      return this.saveManifest(manifest)
    })
  private rendition = (sourceHash: string, kind: RenditionKind, data: Uint8Array | ArrayBuffer, dimensions?: Size) =>
    registerRendition(this, sourceHash, kind, new Uint8Array(data), dimensions)
  registerVideoRendition = (sourceHash: string, data: Uint8Array | ArrayBuffer, dimensions?: Size) =>
    this.rendition(sourceHash, { kind: 'h264' }, data, dimensions)
  registerPhoneVideoRendition = (
    sourceHash: string,
    data: Uint8Array | ArrayBuffer,
    dimensions?: Size,
    hasAudio = false,
  ) => this.rendition(sourceHash, { kind: 'phone', hasAudio }, data, dimensions)
  registerTvBakedVideoRendition = (
    sourceHash: string,
    editKey: string,
    data: Uint8Array | ArrayBuffer,
    dimensions?: Size,
  ) => this.rendition(sourceHash, { kind: 'tvBaked', editKey }, data, dimensions)
  listVideoRenditions = async (): Promise<AssetEntry[]> => listRenditions(await this.loadManifest())
  removeAllVideoRenditions = (): Promise<void> => removeAllRenditions(this)

  async deleteAsset(hash: string, force = false): Promise<boolean> {
    return this.withManifestLock(async (manifest) => {
      const entry = manifest.assets[hash]
      if (!entry) return false
      if (!force && usesOf(entry) > 0) {
        console.warn(`Asset ${hash} is still in use (${usesOf(entry)} references)`)
        return false
      }
      const path = foldName(resolveAssetRelPath(entry))
      // Older lists can name one file twice, where the disk ignores case.
      const isShared = Object.values(manifest.assets).some(
        (other) => other !== entry && foldName(resolveAssetRelPath(other)) === path,
      )
      if (!isShared) await this.project.deleteFile(resolveAssetRelPath(entry))
      if (entry.mimeType.startsWith('video/')) await this.deletePosterStills(entry)
      await this.forgetAssetUrls(hash)
      delete manifest.assets[hash]
      await this.saveManifest(manifest)
      return true
    })
  }

  /** Left there, they would stand for the next clip of that name. */
  private async deletePosterStills({ storedName }: AssetEntry): Promise<void> {
    const start = `${storedName?.replace(/\.[^.]*$/, '')}.poster.`
    const [listed, entries] = [await this.project.listDirectory?.('assets').catch(() => []), await this.getAllAssets()]
    for (const { name } of listed ?? [])
      if (name.startsWith(start) && !entries.some((entry) => entry.storedName === name))
        await this.project.deleteFile(`assets/${name}`).catch(() => {})
  }

  private changeEntry = (hash: string, change: (entry: AssetEntry) => void): Promise<void> =>
    this.withManifestLock(async (manifest) => {
      const entry = manifest.assets[hash]
      if (!entry) return
      change(entry)
      await this.saveManifest(manifest)
    })
  updateAssetDropDefaults = (hash: string, defaults: AssetDropDefaults) =>
    this.changeEntry(hash, (entry) => void (entry.dropDefaults = { ...entry.dropDefaults, ...defaults }))
  markNeedsRendition = (hash: string) => this.changeEntry(hash, (entry) => void (entry.compressed = false))
  updateUsageCount = (hash: string, delta: number) =>
    this.changeEntry(hash, (entry) => void (entry.usageCount = Math.max(0, usesOf(entry) + delta)))

  async recalculateUsageCounts(collect: () => Promise<Set<string>> | Set<string>): Promise<void> {
    const used = await collect()
    await this.withManifestLock((manifest) => {
      for (const entry of Object.values(manifest.assets)) entry.usageCount = used.has(entry.hash) ? 1 : 0
      return this.saveManifest(manifest)
    })
  }
  /** A rendition of a medium in use is in use too: the players ask for it by its own key. */
  async getUnusedAssets(): Promise<AssetEntry[]> {
    const entries = await this.getAllAssets()
    const needed = new Set(entries.filter((entry) => usesOf(entry) > 0).flatMap(renditionKeys))
    return entries.filter((entry) => usesOf(entry) === 0 && !needed.has(entry.hash))
  }
  /** Counts afresh first, since new imports stand at 0 until somebody counts. A failing count stops it. */
  async deleteUnusedAssets(collect = () => collectUsedAssets(this.project)): Promise<number> {
    await this.recalculateUsageCounts(collect)
    let deleted = 0
    for (const entry of await this.getUnusedAssets()) if (await this.deleteAsset(entry.hash, true)) deleted++
    return deleted
  }

  ensureMediaSwatch = (hash: string, name: string): Promise<string> =>
    ensureMediaSwatchInStorage(this.project, hash, name)
}
