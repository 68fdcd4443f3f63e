import { existsSync, renameSync } from 'node:fs'
import * as files from 'node:fs/promises'
import { basename, dirname, join, resolve } from 'node:path'
import type {
  SharedFolderRegistration,
  SharedProject,
  SharedProjectRefusal,
  SharedProjectsState,
} from '../bridge/areas/files.ts'
import { generateUuid } from '../src/model/ids.ts'
import { findManifestFilename } from '../src/services/projectFolder/projectListing.ts'
import { isFolder } from './files/moveAndCopy.ts'
import { checkContainment, isPathUnderRoot, type ContainmentVerdict } from './pathContainment.ts'
import { readStateFile, writeStateFile } from './stateFile.ts'
import { canWriteInto } from './writeProbe.ts'

const INSIDE_WORKSPACE = 'inside-workspace'
type Refusable<T> = ({ ok: true } & T) | SharedProjectRefusal
type Refusal = Extract<ContainmentVerdict, { ok: false }>

function defaultLabel(path: string): string {
  const parent = basename(dirname(path))
  return parent ? `${parent}/${basename(path)}` : basename(path)
}

/** Also false for a folder that can't be read. */
const isProjectFolder = async (path: string) =>
  findManifestFilename(await files.readdir(path).catch(() => [])) !== undefined

const textOrNothing = (value: unknown) => (typeof value === 'string' && value ? value : undefined)
const numberOr = (value: unknown, fallback: number) => (typeof value === 'number' ? value : fallback)

function readEntry(value: unknown): SharedProject[] {
  const raw = (value ?? {}) as Record<string, unknown>
  const [id, storedPath] = [textOrNothing(raw.id), textOrNothing(raw.path)]
  if (!id || !storedPath) return []
  const path = resolve(storedPath)
  const [disabledReason, parentFolder] = [textOrNothing(raw.disabledReason), textOrNothing(raw.parentFolder)]
  return [
    {
      id,
      path,
      label: textOrNothing(raw.label) ?? defaultLabel(path),
      addedAt: numberOr(raw.addedAt, Date.now()),
      lastSeenAt: numberOr(raw.lastSeenAt, 0),
      ...(disabledReason && { disabledReason }),
      ...(typeof raw.readOnly === 'boolean' && { readOnly: raw.readOnly }),
      ...(parentFolder && { parentFolder }),
    },
  ]
}
function readRegistry(path: string): SharedProject[] | null {
  const stored = readStateFile(path)
  return Array.isArray(stored) ? stored.flatMap(readEntry) : null
}

export interface SharedProjectRegistryOptions {
  userDataFolder: string
  /** May throw: registering then goes on without a workspace to compare with. */
  getWorkspaceRoot: () => string
}

/** This machine's list of project folders outside the workspace. Saved at every change. */
export class SharedProjectRegistry {
  /** What this run knows of each folder, by id. */
  readonly availability = new Map<string, { available: boolean; lastCheckedAt: number }>()
  private readonly file: string
  private readonly getWorkspaceRoot: () => string
  private entries: SharedProject[] | null = null
  private registryLost = false

  constructor({ userDataFolder, getWorkspaceRoot }: SharedProjectRegistryOptions) {
    this.file = join(userDataFolder, 'sharedProjects.json')
    this.getWorkspaceRoot = getWorkspaceRoot
  }

  all(): SharedProject[] {
    return (this.entries ??= this.load())
  }
  enabled(): SharedProject[] {
    return this.all().filter((entry) => !entry.disabledReason)
  }
  find(id: string): SharedProject | undefined {
    return this.all().find((entry) => entry.id === id)
  }
  state(): SharedProjectsState {
    const projects = this.all().map((entry) => ({ ...entry }))
    const known = projects.flatMap(({ id }) => {
      const record = this.availability.get(id)
      return record ? [[id, record.available] as const] : []
    })
    return { projects, registryLost: this.registryLost, availability: Object.fromEntries(known) }
  }
  save(): void {
    const entries = this.all()
    if (this.registryLost) this.keepDamaged()
    writeStateFile(`${this.file}.bak`, entries)
    writeStateFile(this.file, entries)
    this.registryLost = false
  }

  async registerSharedProject(path: string, parentFolder?: string): Promise<Refusable<{ project: SharedProject }>> {
    const candidate = await this.examine(path)
    const refusal = candidate.refusedAmong(this.enabled())
    if (refusal) return refusal
    const readOnly = !(await canWriteInto(candidate.folder))
    // Asked again: the same folder may have been registered while the disk was busy.
    const late = candidate.refusedAmong(this.enabled())
    if (late) return late
    const now = Date.now()
    const project: SharedProject = {
      id: generateUuid(),
      path: candidate.folder,
      label: defaultLabel(candidate.folder),
      addedAt: now,
      lastSeenAt: now,
      readOnly,
      ...(parentFolder && { parentFolder }),
    }
    this.all().push(project)
    this.noteAvailable(project.id)
    this.save()
    return { ok: true, project: { ...project } }
  }

  async registerFolderOfProjects(path: string): Promise<SharedFolderRegistration | SharedProjectRefusal> {
    const parent = await this.examine(path)
    const refusal = parent.refusedAmong([])
    if (refusal) return refusal
    const names = await files.readdir(parent.folder).catch(() => null)
    if (!names) return { ok: false, code: 'missing', reason: 'That folder could not be read.' }
    const answer: SharedFolderRegistration = {
      ok: true,
      parentFolder: parent.folder,
      label: defaultLabel(parent.folder),
      registered: [],
      skipped: [],
    }
    for (const name of names.sort()) {
      const child = join(parent.folder, name)
      if (name.startsWith('.') || !(await isFolder(child)) || !(await isProjectFolder(child))) continue
      const result = await this.registerSharedProject(child, parent.folder)
      if (result.ok) answer.registered.push(result.project)
      else answer.skipped.push({ path: child, reason: result.reason })
    }
    return answer
  }

  async reconnectSharedProject(
    id: string,
    newPath: string,
  ): Promise<Refusable<{ project: SharedProject; formerPath: string }>> {
    const notFound = { ok: false, code: 'not-found', reason: 'That shared project is no longer registered.' } as const
    if (!this.find(id)) return notFound
    const candidate = await this.examine(newPath)
    const others = () => this.enabled().filter((entry) => entry.id !== id)
    const refusal = candidate.refusedAmong(others())
    if (refusal) return refusal
    const readOnly = !(await canWriteInto(candidate.folder))
    const entry = this.find(id)
    if (!entry) return notFound
    const late = candidate.refusedAmong(others())
    if (late) return late
    const formerPath = entry.path
    Object.assign(entry, { path: candidate.folder, lastSeenAt: Date.now(), readOnly })
    delete entry.disabledReason
    this.noteAvailable(id)
    this.save()
    return { ok: true, project: { ...entry }, formerPath }
  }

  forget(id: string): SharedProject | null {
    return this.remove((entry) => entry.id === id)[0] ?? null
  }
  forgetGroup(parentFolder: string): SharedProject[] {
    return this.remove((entry) => entry.parentFolder !== undefined && entry.parentFolder === parentFolder)
  }
  setLabel(id: string, label: string): boolean {
    const entry = this.find(id)
    if (!entry) return false
    entry.label = String(label ?? '').trim() || defaultLabel(entry.path)
    this.save()
    return true
  }

  /** Entries that a change of workspace has swallowed pause; those that it set free come back. */
  async revalidate(workspaceRoot: string): Promise<SharedProject[]> {
    const workspace = await files.realpath(workspaceRoot).catch(() => workspaceRoot)
    const changed = this.all().filter((entry) => {
      const inside = isPathUnderRoot(entry.path, workspace)
      if (inside === (entry.disabledReason === INSIDE_WORKSPACE)) return false
      if (inside) entry.disabledReason = INSIDE_WORKSPACE
      else delete entry.disabledReason
      return true
    })
    if (changed.length) this.save()
    return changed.map((entry) => ({ ...entry }))
  }

  private load(): SharedProject[] {
    const stored = readRegistry(this.file)
    if (stored) return stored
    const backup = readRegistry(`${this.file}.bak`)
    if (backup) {
      console.warn('[sharedProjects] registry unreadable — recovered from .bak')
      return backup
    }
    this.registryLost = existsSync(this.file)
    if (this.registryLost) console.warn('[sharedProjects] registry and .bak both unreadable — starting empty')
    return []
  }
  /** Somebody may still read from them which folders there were. */
  private keepDamaged(): void {
    for (const path of [this.file, `${this.file}.bak`]) {
      try {
        renameSync(path, `${path}.damaged`)
      } catch (error) {
        if (existsSync(path)) console.warn(`[sharedProjects] ${path} could not be kept:`, error)
      }
    }
  }
  private noteAvailable(id: string): void {
    this.availability.set(id, { available: true, lastCheckedAt: Date.now() })
  }
  private remove(isWanted: (entry: SharedProject) => boolean): SharedProject[] {
    const removed = this.all().filter(isWanted)
    if (!removed.length) return []
    this.entries = this.all().filter((entry) => !removed.includes(entry))
    for (const { id } of removed) this.availability.delete(id)
    this.save()
    return removed
  }

  /** Asks the disk first and without blocking, so that the verdict itself can be given in one step. */
  private async examine(
    path: string,
  ): Promise<{ folder: string; refusedAmong(peers: SharedProject[]): Refusal | null }> {
    const workspaceRoot = this.workspaceRootOrNull()
    const real = new Map<string, string>()
    for (const asked of [path, workspaceRoot]) {
      const found = asked && (await files.realpath(asked).catch(() => null))
      if (found) real.set(asked, found)
    }
    const folder = real.get(path) ?? ''
    const folderIsThere = await isFolder(folder)
    const realpath = (asked: string) => {
      const found = real.get(asked)
      if (found === undefined) throw new Error('missing')
      return found
    }
    const refusedAmong = (existing: SharedProject[]) => {
      const options = { workspaceRoot, existing, realpath, isDirectory: () => folderIsThere }
      const verdict = checkContainment(path, options)
      return verdict.ok ? null : verdict
    }
    return { folder, refusedAmong }
  }
  private workspaceRootOrNull(): string | null {
    try {
      return this.getWorkspaceRoot()
    } catch {
      return null
    }
  }
}
