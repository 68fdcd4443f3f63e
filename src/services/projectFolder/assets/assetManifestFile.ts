import { ProjectPaths } from '../project/projectLayout.ts'
import { withProjectPathLock } from '../project/projectPathLock.ts'
import { readRecord, type RecordRead } from '../storage/readRecord.ts'
import { storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import type { AssetEntry, AssetManifest } from './assetRecords.ts'

const path = ProjectPaths.ASSET_MANIFEST

/**
 * A project's `settings/assets.json`. While the file is there but can't be read (locked, or still in a cloud), new
 * entries wait in memory: a list written in its place without the old entries would lose the project's media.
 */
export class AssetManifestFile {
  private cached: AssetManifest | null = null
  /** A file with hundreds of pictures asks for each of them at once. */
  private loading: Promise<AssetManifest> | null = null
  private invalidations = 0
  private lastRead: AssetManifest = { assets: {} }
  private waiting: Record<string, AssetEntry> = {}
  /** Lists that hold all that the file held; every other one is only added to the file. */
  private readonly complete = new WeakSet<AssetManifest>()
  /** The project's own. */
  private readonly backend: StorageBackend

  constructor(backend: StorageBackend) {
    this.backend = backend
  }

  load(): Promise<AssetManifest> {
    if (this.cached) return Promise.resolve(this.cached)
    if (this.loading) return this.loading
    const loading = this.loadAnew().finally(() => {
      if (this.loading === loading) this.loading = null
    })
    return (this.loading = loading)
  }

  private async loadAnew(): Promise<AssetManifest> {
    const { invalidations } = this
    const { state, manifest } = await this.read()
    // Not kept: the next question may find the file.
    if (state === 'unreadable') return manifest
    const isBehind = state === 'missing' || Object.keys(this.waiting).length > 0
    // A change ended meanwhile, and may not be in what was read: the next question must find it.
    if (!isBehind && invalidations !== this.invalidations) return this.cached ?? manifest
    if (!isBehind) return (this.cached ??= manifest)
    try {
      await this.change((fresh) => this.save(fresh))
    } catch (error) {
      console.warn('[AssetService] empty manifest write skipped (non-fatal):', error)
      return (this.cached ??= manifest)
    }
    return (this.cached ??= (await this.read()).manifest)
  }

  async save(manifest: AssetManifest): Promise<void> {
    let written = manifest
    if (!this.complete.has(manifest)) {
      const found = await this.find()
      if (found.state === 'unreadable') {
        const added = Object.entries(manifest.assets).filter(([hash]) => !this.lastRead.assets[hash])
        this.waiting = Object.fromEntries(added)
        this.cached = manifest
        return
      }
      if (found.state === 'ok') written = { ...manifest, assets: { ...found.value.assets, ...manifest.assets } }
    }
    await this.backend.writeJSON(path, written)
    this.waiting = {}
    this.cached = written
    this.complete.add(written)
    this.lastRead = structuredClone(written)
  }

  /** One change at a time for everybody who works on this folder, each on what the file holds then. */
  change<T>(edit: (manifest: AssetManifest) => Promise<T> | T): Promise<T> {
    return withProjectPathLock(storageKey(this.backend, ''), async () => {
      try {
        const { manifest } = await this.read()
        this.cached = manifest
        return await edit(manifest)
      } finally {
        this.invalidate()
      }
    })
  }

  invalidate(): void {
    this.cached = null
    this.loading = null
    this.invalidations++
  }

  /** Projects of the older layout keep the list elsewhere; the next save brings it to its place. */
  private async find(): Promise<RecordRead<AssetManifest>> {
    const found = await readRecord<AssetManifest>(this.backend, path)
    return found.state === 'missing' ? readRecord(this.backend, ProjectPaths.LEGACY_ASSET_MANIFEST) : found
  }

  private async read(): Promise<{ state: RecordRead<AssetManifest>['state']; manifest: AssetManifest }> {
    const found = await this.find()
    if (found.state === 'ok') this.lastRead = { ...found.value, assets: found.value.assets ?? {} }
    if (found.state === 'missing') this.lastRead = { assets: {} }
    const known = structuredClone(this.lastRead)
    const manifest = { ...known, assets: { ...this.waiting, ...known.assets } }
    if (found.state !== 'unreadable') this.complete.add(manifest)
    return { state: found.state, manifest }
  }
}
