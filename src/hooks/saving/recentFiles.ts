import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { readSettingsFile, writeSettingsFile } from '../../services/app/settingsFiles.ts'
import { onWorkspaceRootChanged } from '../../services/app/workspaceRoot.ts'

/** When each file was last opened, by file id. */
export type RecentFileStamps = Record<string, number>
interface RecentFilesRegistry {
  stamps: RecentFileStamps
}
const fileName = 'recent-files.json'
const writeDelayMs = 1000
const maxStamps = 500

let stamps: Promise<RecentFileStamps> | null = null
let loaded: RecentFileStamps = {}
/** Set for a registry that can't be read: it stays on disk as it is. */
let isDamaged = false
let timer: ReturnType<typeof setTimeout> | undefined
// Another workspace has its own list, which this one must not replace.
onWorkspaceRootChanged(() => {
  clearTimeout(timer)
  stamps = null
  loaded = {}
  isDamaged = false
})

const isStamps = (value: unknown): value is RecentFileStamps =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

async function readRegistry(): Promise<RecentFileStamps> {
  const bytes = await readSettingsFile(fileName)
  if (!bytes) return {}
  try {
    const { stamps: found } = JSON.parse(new TextDecoder().decode(bytes)) as { stamps?: unknown }
    if (isStamps(found)) return found
  } catch {
    // Told below.
  }
  isDamaged = true
  console.warn(`[recentFiles] ${fileName} is malformed — using empty registry without overwriting.`)
  return {}
}
async function loadRegistry(): Promise<RecentFileStamps> {
  loaded = await readRegistry().catch(() => {
    isDamaged = true
    return {}
  })
  return loaded
}
export const readRecentFileStamps = (): Promise<RecentFileStamps> => (stamps ??= loadRegistry())
/** What is known at once: nothing before the first reading has ended. */
export const getRecentFileStamps = (): Readonly<RecentFileStamps> => loaded

async function writeRegistry(): Promise<void> {
  const held = await readRecentFileStamps()
  if (isDamaged) return
  const newest = Object.entries(held).toSorted((a, b) => b[1] - a[1])
  const registry: RecentFilesRegistry = { stamps: Object.fromEntries(newest.slice(0, maxStamps)) }
  await writeSettingsFile(fileName, registry)
}

export function stampRecentFile(fileId: string): void {
  const now = Date.now()
  void readRecentFileStamps().then((held) => {
    held[fileId] = now
    clearTimeout(timer)
    if (globalThis.desktopAPI?.fs) timer = setTimeout(() => void writeRegistry().catch(() => {}), writeDelayMs)
  })
}

export interface RecentFile {
  id: string
  projectId: string
  projectName: string
  name: string
  fileType: string
  modifiedAt: number
}

/** The files that were opened or changed last, newest first. */
export async function listRecentFiles(limit = 20): Promise<RecentFile[]> {
  const held = await readRecentFileStamps()
  const library = getLibraryService()
  const ofKind = (fileType: string, entries: LibraryFileEntry[]) => entries.map((entry) => ({ ...entry, fileType }))
  return [
    ...ofKind('presentation', library.listPresentations()),
    ...ofKind('document', library.listDocuments()),
    ...ofKind('playlist', library.listPlaylists()),
  ]
    .flatMap(({ id, projectId, origin, name, fileType, modifiedAt }) => {
      const project = library.getProjectByOrigin(origin, projectId)
      if (!project) return []
      const newest = Math.max(modifiedAt, held[id] ?? 0)
      return [{ id, projectId, projectName: project.name, name, fileType, modifiedAt: newest }]
    })
    .toSorted((a, b) => b.modifiedAt - a.modifiedAt)
    .slice(0, limit)
}
