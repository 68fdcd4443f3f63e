import type { ProjectManifest } from '../../../model/records.ts'
import { readRecord, type RecordRead } from '../storage/readRecord.ts'
import { storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { mergeChanges } from './mergeChanges.ts'
import { ProjectPaths } from './projectLayout.ts'
import { withChangeLock } from './projectPathLock.ts'

/** Where a manifest lies and how it is reached. Two places with one key are the same file. */
export interface ManifestPlace {
  key: string
  read(): Promise<RecordRead<ProjectManifest>>
  write(manifest: ProjectManifest): Promise<void>
}
export interface ManifestChangeOptions {
  /** The project service counts its saves in `version`; the other writers only date them. */
  raiseVersion?: boolean
}
type Change = (fresh: ProjectManifest) => ProjectManifest | void

const copy = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T
const nextVersion = (manifest: ProjectManifest) => (typeof manifest.version === 'number' ? manifest.version : 0) + 1

/**
 * The only writer of a folder's `project.hesk`. Every change starts from what the file holds at that moment, so that
 * services which keep copies of their own can't undo each other's work.
 */
export class ManifestStore {
  private readonly listeners = new Set<(manifest: ProjectManifest) => void>()
  readonly place: ManifestPlace
  /** What this window last wrote, for holders of copies to notice; don't change it. */
  latest: ProjectManifest | null = null

  constructor(place: ManifestPlace) {
    this.place = place
  }

  /** Null when there is none or it can't be read now; `change` tells the two apart. */
  async read(): Promise<ProjectManifest | null> {
    const found = await this.place.read()
    return found.state === 'ok' ? found.value : null
  }

  /** Answers what was written. Fails when there is no manifest, or none that can be read, and then writes nothing. */
  change(change: Change, options: ManifestChangeOptions = {}): Promise<ProjectManifest> {
    return this.locked(async () => {
      const found = await this.place.read()
      if (found.state !== 'ok') {
        throw new Error(found.state === 'missing' ? 'Project not found' : `project.hesk can't be read right now`)
      }
      const changed = change(found.value) ?? found.value
      return this.write(options.raiseVersion ? { ...changed, version: nextVersion(found.value) } : changed)
    })
  }

  /** Saves a copy that was taken as `base` and changed since: only its changes go over the file's newer content. */
  save(base: ProjectManifest | null, mine: ProjectManifest, options: ManifestChangeOptions = {}) {
    return this.locked(async () => {
      const found = await this.place.read()
      if (found.state === 'unreadable') throw new Error(`project.hesk can't be read right now`)
      const fresh = found.state === 'ok' ? found.value : null
      const merged = fresh ? this.merge(base, mine, fresh) : mine
      return this.write(options.raiseVersion ? { ...merged, version: nextVersion(fresh ?? mine) } : merged)
    })
  }

  /** What `mine`, a changed copy of `base`, becomes over newer content. */
  merge = (base: ProjectManifest | null, mine: ProjectManifest, newer: ProjectManifest): ProjectManifest =>
    copy(mergeChanges(base ?? ({} as ProjectManifest), mine, newer))

  /** Called after each write of this window with what was written. */
  subscribe(listener: (manifest: ProjectManifest) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** The next holder reads the file again. */
  forget(): void {
    this.latest = null
  }

  private locked = <T>(work: () => Promise<T>) => withChangeLock(`manifest ${this.place.key}`, work)

  private async write(manifest: ProjectManifest): Promise<ProjectManifest> {
    const written = copy({ ...manifest, updatedAt: new Date().toISOString() })
    await this.place.write(written)
    this.latest = written
    for (const listener of Array.from(this.listeners)) listener(copy(written))
    return written
  }
}

const stores = new Map<string, ManifestStore>()
/** One store per folder for the whole window. */
export function getManifestStore(place: ManifestPlace): ManifestStore {
  const store = stores.get(place.key) ?? new ManifestStore(place)
  stores.set(place.key, store)
  return store
}

/** The manifest of the folder at `projectPath` of a storage place. */
export function manifestPlace(backend: StorageBackend, projectPath = ''): ManifestPlace {
  const path = projectPath ? `${projectPath}/${ProjectPaths.PROJECT_HESK}` : ProjectPaths.PROJECT_HESK
  return {
    key: storageKey(backend, projectPath),
    read: () => readRecord<ProjectManifest>(backend, path),
    write: (manifest) => backend.writeJSON(path, manifest),
  }
}
