import { readSettingsFile, settingsPathOf, writeSettingsFile } from './settingsFiles.ts'
import { onWorkspaceRootChanged } from './workspaceRoot.ts'
import { jsonValuesEqual } from '../../model/equality.ts'

export interface RegistryKind<T> {
  fileName: string
  /** What its warnings start with. */
  owner: string
  createSeed: () => T
  /** Null for what is no such registry. */
  parse: (value: unknown) => T | null
}

/** A list in the workspace's settings: read once, seeded when it is missing, and changed one turn after the other. */
export class SettingsRegistry<T extends object> {
  private readonly kind: RegistryKind<T>
  private readonly listeners = new Set<(registry: T) => void>()
  private cached: T | null = null
  /** A damaged file may still hold the organisation's records: nothing replaces it. */
  private isMalformed = false
  private loading: Promise<T> | null = null
  private changes: Promise<unknown> = Promise.resolve()

  constructor(kind: RegistryKind<T>) {
    this.kind = kind
    onWorkspaceRootChanged(() => {
      this.cached = this.loading = null
      this.isMalformed = false
    })
  }

  /** Null until it is loaded. */
  get current(): T | null {
    return this.cached
  }
  private keep(registry: T): T {
    this.cached = registry
    for (const listener of Array.from(this.listeners)) listener(registry)
    return registry
  }

  private parseBytes = (bytes: Uint8Array): T | null => this.kind.parse(JSON.parse(new TextDecoder().decode(bytes)))

  private async read(): Promise<T> {
    const { fileName, owner, createSeed } = this.kind
    const bytes = await readSettingsFile(fileName)
    if (!bytes) {
      const seed = createSeed()
      await writeSettingsFile(fileName, seed)
      return seed
    }
    try {
      const registry = this.parseBytes(bytes)
      if (!registry) throw new Error('invalid registry shape')
      return registry
    } catch (error) {
      this.isMalformed = true
      const path = await settingsPathOf(fileName)
      console.warn(`[${owner}] ${fileName} at ${path} is malformed — using in-memory seed without overwriting.`, error)
      return createSeed()
    }
  }

  /** Always answers; what can't be read now is read again at the next call. */
  load(): Promise<T> {
    if (this.cached) return Promise.resolve(this.cached)
    if (this.loading) return this.loading
    const load: Promise<T> = this.read().then(
      (registry) => (this.loading === load ? this.keep(registry) : registry),
      (error: unknown) => {
        console.warn(`[${this.kind.owner}]`, error)
        if (this.loading === load) this.loading = null
        return this.kind.createSeed()
      },
    )
    this.loading = load
    return load
  }

  subscribe(listener: (registry: T) => void): () => void {
    this.listeners.add(listener)
    return () => void this.listeners.delete(listener)
  }

  /** As it is stored now: another computer with the same workspace may have added to it since this one read it. */
  private async latest(known: T): Promise<T> {
    try {
      const bytes = await readSettingsFile(this.kind.fileName)
      return (bytes && this.parseBytes(bytes)) ?? known
    } catch {
      return known
    }
  }

  /** For whoever opens the list: takes over what another computer has changed in it since. */
  refresh(): Promise<T> {
    const refresh = this.changes.then(async () => {
      const known = this.cached
      if (!known || this.isMalformed) return this.load()
      const now = await this.latest(known)
      // Another workspace may have been chosen meanwhile.
      if (this.cached !== known) return this.load()
      return jsonValuesEqual(now, known) ? known : this.keep(now)
    })
    this.changes = refresh.catch(() => {})
    return refresh
  }

  /** Answers the registry as it was written. */
  change(edit: (registry: T) => T): Promise<T> {
    const { fileName } = this.kind
    const change = this.changes.then(async () => {
      const known = await this.load()
      if (!this.cached || this.isMalformed) throw new Error(`${fileName} can't be changed while it can't be read`)
      const next = edit(await this.latest(known))
      await writeSettingsFile(fileName, next)
      return this.keep(next)
    })
    this.changes = change.catch(() => {})
    return change
  }
}
