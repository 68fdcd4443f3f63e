import {
  getDownloadsPath,
  getLibrarySubfolderPath,
  getPlaylistsPath,
  getProjectsPath,
  getThemesPath,
} from '../project/workspaceFolders.ts'
import { isConflictedCopyName } from '../junkNames.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { digestText, fileEntryOf, projectEntryOf, type PlaceFields } from './libraryEntries.ts'
import { LibraryIndex } from './LibraryIndex.ts'

export interface ScanFs {
  exists(path: string): Promise<boolean>
  readFile(path: string): Promise<Uint8Array | null>
  readdir(path: string): Promise<string[]>
  stat(path: string): Promise<{ mtimeMs: number; isDirectory: boolean }>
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

async function* readAhead(fs: ScanFs, paths: readonly string[]): AsyncGenerator<[string, Uint8Array | null]> {
  for (let start = 0; start < paths.length; start += readsAtOnce) {
    const some = paths.slice(start, start + readsAtOnce)
    const bytes = await Promise.all(some.map((path) => readQuietly(fs, path)))
    for (const [position, path] of some.entries()) yield [path, bytes[position]!]
  }
}

async function scanFiles(folder: string, projectId: string, scan: FolderScan): Promise<void> {
  const { index, fs, fields, stats, budget } = scan
  const names = (await listNames(fs, `${folder}/files`)).filter((name) => name.endsWith('.hesk'))
  const paths = names.map((name) => `${folder}/files/${name}`)
  for await (const [path, bytes] of readAhead(fs, paths)) {
    await budget?.tick()
    const file = parseRecord(bytes, path)
    if (!file) continue
    if (stats) {
      stats.files++
      stats.bytes += bytes!.length
    }
    const entry = fileEntryOf(file, path, projectId, fields)
    if (!entry) continue
    const project = { origin: fields.origin, id: projectId }
    if (isConflictedCopyName(path.slice(path.lastIndexOf('/')))) index.recordConflictedFile(project, entry.id, path)
    else index.upsertFile(entry)
  }
}

interface FolderScan {
  index: LibraryIndex
  fs: ScanFs
  fields: PlaceFields
  stats?: ScanStats
  budget?: ScanBudget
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
  const scanAlone = async (folder: string) => {
    const own = new LibraryIndex()
    await scanProjectFolder(folder, { index: own, fs, fields: { origin: 'workspace' }, stats, budget })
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
