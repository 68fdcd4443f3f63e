import { isAtOrBelow } from './folderPaths.ts'
import {
  digestText,
  isPackCopy,
  libraryOrigins,
  type LibraryFileEntry,
  type LibraryOrigin,
  type LibraryProjectEntry,
  type ProjectAddress,
} from './libraryEntries.ts'

export interface LibraryIndexJson {
  projects: LibraryProjectEntry[]
  files: LibraryFileEntry[]
}
export interface OriginFilter {
  excludeOrigins?: readonly LibraryOrigin[]
}
const keyOf = ({ origin, id }: ProjectAddress) => `${origin}:${id}`
const keyOfFile = ({ origin, projectId }: LibraryFileEntry) => keyOf({ origin, id: projectId })
const withConflicts = (known: readonly string[] = [], added: readonly string[] = []) => [
  ...new Set([...known, ...added]),
]
const isKept =
  ({ excludeOrigins = [] }: OriginFilter) =>
  ({ origin }: { origin: LibraryOrigin }) =>
    !excludeOrigins.includes(origin)

/** Every project and file that the editor can reach. Entries are replaced by changed copies, never changed. */
export class LibraryIndex {
  private readonly projects = new Map<string, LibraryProjectEntry>()
  private readonly files = new Map<string, Map<string, LibraryFileEntry>>()
  private readonly pendingConflicts = new Map<string, string[]>()
  /** By the path of a copy made outside the program: what was listed under its id before. */
  private readonly displaced = new Map<string, string>()
  private onChange: () => void = () => {}

  setOnChange(onChange: () => void): void {
    this.onChange = onChange
  }

  /** False for a downloaded pack's copy of a project that the user has. */
  upsertProject(entry: LibraryProjectEntry): boolean {
    const key = keyOf(entry)
    const existing = this.projects.get(key)
    if (existing && existing.folderPath !== entry.folderPath) {
      const [isCopy, wasCopy] = [isPackCopy(entry), isPackCopy(existing)]
      const notice = `[LibraryIndex] duplicate project id ${entry.id}:`
      if (isCopy && !wasCopy) {
        console.warn(`${notice} ignoring pack copy at ${entry.folderPath} (original at ${existing.folderPath})`)
        return false
      }
      if (wasCopy && !isCopy) {
        console.warn(`${notice} original at ${entry.folderPath} displaces pack copy at ${existing.folderPath}`)
        this.drop(key)
      }
      this.displaced.set(entry.folderPath, existing.folderPath)
    }
    this.projects.set(key, entry)
    this.filesOf(key)
    this.onChange()
    return true
  }
  removeProject(project: ProjectAddress): void {
    this.drop(keyOf(project))
    this.onChange()
  }
  removeUnderRoot(folder: string): number {
    const found = [...this.projects].filter(([, { folderPath }]) => isAtOrBelow(folderPath, folder))
    for (const [key] of found) this.drop(key)
    if (found.length) this.onChange()
    return found.length
  }
  setAvailabilityUnderRoot(folder: string, available: boolean): number {
    let changed = 0
    const update = <Entry extends { available?: boolean }>(map: Map<string, Entry>, key: string, entry: Entry) => {
      if (entry.available === available) return
      map.set(key, { ...entry, available })
      changed++
    }
    for (const [key, project] of this.projects) {
      if (!isAtOrBelow(project.folderPath, folder)) continue
      update(this.projects, key, project)
      for (const [id, file] of this.filesOf(key)) update(this.filesOf(key), id, file)
    }
    if (changed) this.onChange()
    return changed
  }
  recordConflictedProject(address: ProjectAddress, path: string): void {
    const project = this.projects.get(keyOf(address))
    if (!project || project.conflicts?.includes(path)) return
    this.projects.set(keyOf(address), { ...project, conflicts: withConflicts(project.conflicts, [path]) })
    this.onChange()
  }

  upsertFile(entry: LibraryFileEntry): void {
    const key = keyOfFile(entry)
    const pendingKey = `${key}\0${entry.id}`
    const pending = this.pendingConflicts.get(pendingKey)
    this.pendingConflicts.delete(pendingKey)
    const former = this.filesOf(key).get(entry.id)?.filePath
    if (former && former !== entry.filePath) this.displaced.set(entry.filePath, former)
    const stored = pending ? { ...entry, conflicts: withConflicts(entry.conflicts, pending) } : entry
    this.filesOf(key).set(entry.id, stored)
    this.onChange()
  }
  recordConflictedFile(project: ProjectAddress, fileId: string, path: string): void {
    const files = this.files.get(keyOf(project))
    const file = files?.get(fileId)
    if (!file) {
      const pendingKey = `${keyOf(project)}\0${fileId}`
      this.pendingConflicts.set(pendingKey, withConflicts(this.pendingConflicts.get(pendingKey), [path]))
    } else if (!file.conflicts?.includes(path)) {
      files!.set(fileId, { ...file, conflicts: withConflicts(file.conflicts, [path]) })
      this.onChange()
    }
  }
  /** The copy is gone from the disk. */
  forgetConflict(path: string): void {
    let found = false
    const forgetIn = <Entry extends { conflicts?: string[] }>(entries: Map<string, Entry>) => {
      for (const [key, entry] of entries) {
        if (!entry.conflicts?.includes(path)) continue
        entries.set(key, { ...entry, conflicts: entry.conflicts.filter((copy) => copy !== path) })
        found = true
      }
    }
    forgetIn(this.projects)
    for (const files of this.files.values()) forgetIn(files)
    if (found) this.onChange()
  }
  removeFile(fileId: string, project?: ProjectAddress): void {
    const holders = project ? [this.files.get(keyOf(project))] : [...this.files.values()]
    for (const files of holders) files?.delete(fileId)
    this.onChange()
  }

  /** The path that the project or file at this one took the place of. It may be gone. */
  displacedBy = (path: string): string | undefined => this.displaced.get(path)
  /** From an index that lists the same: a cached one doesn't know them. */
  learnDisplaced(other: LibraryIndex): void {
    for (const [path, former] of other.displaced) this.displaced.set(path, former)
  }
  getProject(id: string): LibraryProjectEntry | undefined {
    return libraryOrigins.map((origin) => this.getProjectByOrigin(origin, id)).find((entry) => entry)
  }
  getProjectByOrigin = (origin: LibraryOrigin, id: string): LibraryProjectEntry | undefined =>
    this.projects.get(keyOf({ origin, id }))
  getAllProjects = (): LibraryProjectEntry[] => [...this.projects.values()]
  getFileInProject = (project: ProjectAddress, fileId: string): LibraryFileEntry | undefined =>
    this.files.get(keyOf(project))?.get(fileId)
  getFilesByProject = (project: ProjectAddress): LibraryFileEntry[] => [
    ...(this.files.get(keyOf(project))?.values() ?? []),
  ]
  getAllFiles = (): LibraryFileEntry[] => [...this.files.values()].flatMap((files) => [...files.values()])

  getFileInOrigin(origin: LibraryOrigin, fileId: string): LibraryFileEntry | undefined {
    let found: LibraryFileEntry | undefined
    for (const [key, files] of this.files) {
      const file = key.startsWith(`${origin}:`) ? files.get(fileId) : undefined
      if (!file) continue
      if (this.isOwn(key)) return file
      found ??= file
    }
    return found
  }
  getFile(fileId: string): LibraryFileEntry | undefined {
    return libraryOrigins.map((origin) => this.getFileInOrigin(origin, fileId)).find((entry) => entry)
  }
  /** For each origin and file id the one entry that `getFileInOrigin` answers, found in one pass. */
  getPreferredFiles(): LibraryFileEntry[] {
    const preferred = new Map<string, { file: LibraryFileEntry; isOwn: boolean }>()
    for (const [key, files] of this.files) {
      const isOwn = this.isOwn(key)
      for (const file of files.values()) {
        const fileKey = `${file.origin}:${file.id}`
        const known = preferred.get(fileKey)
        if (!known || (isOwn && !known.isOwn)) preferred.set(fileKey, { file, isOwn })
      }
    }
    const chosen = new Set([...preferred.values()].map(({ file }) => file))
    return this.getAllFiles().filter((file) => chosen.has(file))
  }

  /** Takes over what another index holds, as if it had been found here now. */
  absorb(other: LibraryIndex): void {
    for (const [key, project] of other.projects) {
      if (!this.upsertProject(project)) continue
      for (const file of other.filesOf(key).values()) this.upsertFile(file)
    }
    for (const [key, paths] of other.pendingConflicts)
      this.pendingConflicts.set(key, withConflicts(this.pendingConflicts.get(key), paths))
  }

  /** Repeats here what came, changed and went in another index since it held `then`. */
  catchUp(other: LibraryIndex, then: LibraryIndexJson): void {
    for (const project of then.projects) if (!other.projects.has(keyOf(project))) this.removeProject(project)
    for (const file of then.files) {
      const project = { origin: file.origin, id: file.projectId }
      if (!other.getFileInProject(project, file.id)) this.removeFile(file.id, project)
    }
    const known = new Set<object>([...then.projects, ...then.files])
    const now = other.toJSON()
    for (const project of now.projects) if (!known.has(project)) this.upsertProject(project)
    for (const file of now.files) if (!known.has(file)) this.upsertFile(file)
  }

  toJSON(filter: OriginFilter = {}): LibraryIndexJson {
    return { projects: this.getAllProjects().filter(isKept(filter)), files: this.getAllFiles().filter(isKept(filter)) }
  }
  /** Entries of older caches have no origin; those outside the workspace are left out. */
  static fromJSON(json: LibraryIndexJson, { workspaceRoot }: { workspaceRoot?: string } = {}): LibraryIndex {
    const index = new LibraryIndex()
    const dropped: string[] = []
    const place = <Entry extends { origin: LibraryOrigin }>(entry: Entry, path: string): Entry | null => {
      if (entry.origin) return entry
      if (!workspaceRoot || isAtOrBelow(path, workspaceRoot)) return { ...entry, origin: 'workspace' }
      dropped.push(path)
      return null
    }
    for (const entry of json.projects) {
      const project = place(entry, entry.folderPath)
      if (project) index.upsertProject(project)
    }
    for (const entry of json.files) {
      const file = place(entry, entry.filePath)
      if (file) index.upsertFile(file)
    }
    if (dropped.length) {
      const where = `outside the workspace root (first: ${dropped[0]})`
      console.warn(`[LibraryIndex] dropped ${dropped.length} cached entries with no origin ${where}`)
    }
    return index
  }

  private isOwn(key: string): boolean {
    const project = this.projects.get(key)
    return project !== undefined && !isPackCopy(project)
  }
  private filesOf(key: string): Map<string, LibraryFileEntry> {
    let files = this.files.get(key)
    if (!files) this.files.set(key, (files = new Map()))
    return files
  }
  private drop(key: string): void {
    this.projects.delete(key)
    this.files.delete(key)
  }
}

const projectText = ({ origin, id, name, role, folderPath, hash }: LibraryProjectEntry) =>
  `P:${origin}:${id}:${name}:${role ?? '-'}:${folderPath}:${hash}`
const fileText = (file: LibraryFileEntry) =>
  `F:${file.origin}:${file.projectId}:${file.id}:${file.type}:${file.name}:${file.filePath}:${file.modifiedAt}:` +
  `${file.song?.key ?? '-'}:${file.isSong ? 1 : 0}:${file.isTemplate ? 1 : 0}`

/** Equal for two indexes that list the same things. Availability, labels and conflicts don't count. */
export function indexSignature(index: LibraryIndex, filter: OriginFilter = {}): string {
  const { projects, files } = index.toJSON(filter)
  return digestText([...projects.map(projectText).sort(), ...files.map(fileText).sort()].join('|'))
}
