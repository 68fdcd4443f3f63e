import {
  getDownloadsPath,
  getLibrarySubfolderPath,
  getPlaylistsPath,
  getProjectsPath,
  getThemesPath,
} from '../project/workspaceFolders.ts'
import { isConflictedCopyName } from '../junkNames.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { digestText, fileEntryOf, projectEntryOf, type LibraryFileEntry, type PlaceFields } from './libraryEntries.ts'
import { LibraryIndex } from './LibraryIndex.ts'

export interface ScanFs {
  exists(path: string): Promise<boolean>
  readFile(path: string): Promise<Uint8Array | null>
  readdir(path: string): Promise<string[]>
  /** Each with a mark that is another one after every change. None where nobody can be sure. */
  listMarked?(path: string): Promise<MarkedFile[]>
  stat(path: string): Promise<{ mtimeMs: number; isDirectory: boolean }>
}
interface MarkedFile {
  name: string
  mark: string | null
}
export interface ScanStats {
  projects: number
  files: number
  bytes: number
  /** How often the scan let the page go on. */
  yields?: number
}
export const createScanStats = (): ScanStats => ({ projects: 0, files: 0, bytes: 0 })

export interface ScanBudget {
  /** Awaited before each piece of work. */
  tick(): Promise<void>
  readonly yields: number
}
const sliceMs = 8
/** A scan of thousands of files gives the page a turn after each slice of work. */
export function createScanBudget(): ScanBudget {
  let [sliceStart, yields] = [performance.now(), 0]
  return {
    async tick() {
      if (performance.now() - sliceStart < sliceMs) return
      yields++
      await new Promise((resolve) => setTimeout(resolve))
      sliceStart = performance.now()
    },
    get yields() {
      return yields
    },
  }
}
export interface ScanOptions {
  workspaceRoot: string
  fs: ScanFs
  stats?: ScanStats
  budget?: ScanBudget
  /** What an earlier scan found: files that are unchanged since are not read again. */
  known?: readonly LibraryFileEntry[]
}

/** The mark of the file as it was when the entry was read from it. A changed copy of the entry has none. */
const marks = new WeakMap<LibraryFileEntry, string>()
export const fileMarkOf = (entry: LibraryFileEntry): string | null => marks.get(entry) ?? null
export function setFileMark(entry: LibraryFileEntry, mark: string | null | undefined): void {
  if (mark) marks.set(entry, mark)
}

const singleProjects = [getLibrarySubfolderPath, getPlaylistsPath]
const containers = [getProjectsPath, getThemesPath, getDownloadsPath]
/** Each read is a round trip to the host, so some are on their way while one is looked at. */
const readsAtOnce = 8
const foldersAtOnce = 4

const listNames = (fs: ScanFs, folder: string) => fs.readdir(folder).catch(() => [])
const readQuietly = (fs: ScanFs, path: string) => fs.readFile(path).catch(() => null)

/** The folders in which projects can lie, in the order of the scan. */
async function listProjectFolders({ workspaceRoot, fs }: ScanOptions): Promise<string[]> {
  const below = async (container: string) =>
    (await listNames(fs, container)).filter((name) => !name.startsWith('.')).map((name) => `${container}/${name}`)
  const found = await Promise.all(containers.map((path) => below(path(workspaceRoot))))
  return [...singleProjects.map((path) => path(workspaceRoot)), ...found.flat()]
}

async function* readAhead<File extends { path: string; kept: unknown }>(
  fs: ScanFs,
  files: readonly File[],
): AsyncGenerator<[File, Uint8Array | null]> {
  for (let start = 0; start < files.length; start += readsAtOnce) {
    const some = files.slice(start, start + readsAtOnce)
    const bytes = await Promise.all(some.map(async ({ path, kept }) => (kept ? null : readQuietly(fs, path))))
    for (const [position, file] of some.entries()) yield [file, bytes[position]!]
  }
}

async function listFiles(folder: string, projectId: string, { fs, known }: FolderScan) {
  const listed: MarkedFile[] = fs.listMarked
    ? await fs.listMarked(`${folder}/files`).catch(() => [])
    : (await listNames(fs, `${folder}/files`)).map((name) => ({ name, mark: null }))
  return listed
    .filter(({ name }) => name.endsWith('.hesk'))
    .map(({ name, mark }) => {
      const path = `${folder}/files/${name}`
      const entry = known?.get(path)
      const isSame = entry?.projectId === projectId && mark !== null && mark === fileMarkOf(entry)
      return { path, mark, kept: isSame ? entry : null }
    })
}

async function scanFiles(folder: string, projectId: string, scan: FolderScan): Promise<void> {
  const { index, fs, fields, stats, budget } = scan
  for await (const [{ path, mark, kept }, bytes] of readAhead(fs, await listFiles(folder, projectId, scan))) {
    await budget?.tick()
    const file = kept ?? parseRecord(bytes, path)
    if (!file) continue
    if (stats) {
      stats.files++
      stats.bytes += bytes?.length ?? 0
    }
    const entry = kept ?? fileEntryOf(file, path, projectId, fields)
    if (!entry) continue
    setFileMark(entry, mark)
    const project = { origin: fields.origin, id: projectId }
    // What the index lists may be newer by now: its watcher follows the file too.
    if (kept && index.getFileInProject(project, kept.id)?.filePath === path) continue
    if (isConflictedCopyName(path.slice(path.lastIndexOf('/')))) index.recordConflictedFile(project, entry.id, path)
    else index.upsertFile(entry)
  }
}

/** The workspace's own: entries of shared projects also hold the place where they were found. */
export const byPath = (files: readonly LibraryFileEntry[]): ReadonlyMap<string, LibraryFileEntry> =>
  new Map(files.filter(({ origin }) => origin === 'workspace').map((entry) => [entry.filePath, entry]))

interface FolderScan {
  index: LibraryIndex
  fs: ScanFs
  fields: PlaceFields
  stats?: ScanStats
  budget?: ScanBudget
  known?: ReadonlyMap<string, LibraryFileEntry>
}
/** True when the folder was indexed as a project. */
export async function scanProjectFolder(folder: string, scan: FolderScan): Promise<boolean> {
  const { index, fs, fields, stats } = scan
  const bytes = await readQuietly(fs, `${folder}/project.hesk`)
  const manifest = parseRecord(bytes, `${folder}/project.hesk`)
  if (!manifest) return false
  if (stats) {
    stats.projects++
    stats.bytes += bytes!.length
  }
  const project = projectEntryOf(manifest, folder, fields)
  if (!project || !index.upsertProject(project)) return false
  if (fields.origin === 'shared') {
    const names = (await listNames(fs, folder)).filter((name) => name.endsWith('.hesk') && isConflictedCopyName(name))
    for (const name of names) index.recordConflictedProject(project, `${folder}/${name}`)
  }
  await scanFiles(folder, project.id, scan)
  return true
}

export async function scanWorkspace(options: ScanOptions): Promise<LibraryIndex> {
  const { fs, stats, budget } = options
  const known = byPath(options.known ?? [])
  const scanAlone = async (folder: string) => {
    const own = new LibraryIndex()
    await scanProjectFolder(folder, { index: own, fs, fields: { origin: 'workspace' }, stats, budget, known })
    return own
  }
  const index = new LibraryIndex()
  const folders = await listProjectFolders(options)
  const ahead = folders.splice(0, foldersAtOnce).map(scanAlone)
  // In their order, on which it depends which of two copies is kept.
  for (let next = ahead.shift(); next; next = ahead.shift()) {
    index.absorb(await next)
    ahead.push(...folders.splice(0, 1).map(scanAlone))
  }
  if (stats && budget) stats.yields = budget.yields
  return index
}

/** Changes whenever a project's manifest is written or a file of it comes, goes or is replaced. */
export async function workspaceStamp(workspaceRoot: string, fs: ScanFs): Promise<string> {
  const folders = await listProjectFolders({ workspaceRoot, fs })
  const paths = folders.flatMap((folder) => [`${folder}/project.hesk`, `${folder}/files`])
  const stamps = await Promise.all(
    paths.map(async (path) => {
      const found = await fs.stat(path).catch(() => null)
      return found ? [{ path, mtimeMs: found.mtimeMs }] : []
    }),
  )
  const sorted = stamps.flat().sort((a, b) => a.path.localeCompare(b.path))
  return digestText(sorted.map(({ path, mtimeMs }) => `${path}:${mtimeMs}`).join('|'))
}
