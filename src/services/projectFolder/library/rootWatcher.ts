import type { LibraryWatchEvent } from '../../../../bridge/areas/files.ts'
import { isConflictedCopyName } from '../junkNames.ts'
import { parseRecord } from '../storage/readRecord.ts'
import { pathBelow } from './folderPaths.ts'
import { fileEntryOf, projectEntryOf, type LibraryProjectEntry, type PlaceFields } from './libraryEntries.ts'
import type { LibraryIndex } from './LibraryIndex.ts'
import { scanProjectFolder, type ScanFs } from './scan.ts'

export interface WatchRoot {
  rootId: string
  path: string
  fields: PlaceFields
}
export interface WatcherPlace {
  root: WatchRoot
  fs: ScanFs
  /** Asked at every event: a scan replaces the index. */
  getIndex: () => LibraryIndex
}

async function followProject(folder: string, { root, fs, getIndex }: WatcherPlace): Promise<void> {
  const manifest = parseRecord(await fs.readFile(`${folder}/project.hesk`), `${folder}/project.hesk`)
  const index = getIndex()
  const entry = projectEntryOf(manifest, folder, root.fields)
  if (!entry) return
  const known = projectAt(index, root, folder)
  if (known?.id === entry.id) {
    index.upsertProject({ ...entry, ...(known.conflicts && { conflicts: known.conflicts }) })
    return
  }
  if (known) index.removeProject(known)
  // Its files may have come before it, when nobody could tell whose they were.
  await scanProjectFolder(folder, { index, fs, fields: root.fields })
}

async function followFile(path: string, { root, fs, getIndex }: WatcherPlace): Promise<void> {
  const [, folder, name] = /^(.*)\/files\/([^/]+\.hesk)$/.exec(path) ?? []
  if (!folder || !name) return
  const file = parseRecord(await fs.readFile(path), path)
  const index = getIndex()
  const project = projectAt(index, root, folder)
  const entry = project && fileEntryOf(file, path, project.id, root.fields)
  if (!entry) return
  if (isConflictedCopyName(name)) return index.recordConflictedFile(project, entry.id, path)
  const former = index.getFilesByProject(project).find(({ filePath }) => filePath === path)
  if (former && former.id !== entry.id) index.removeFile(former.id, project)
  const { conflicts } = index.getFileInProject(project, entry.id) ?? {}
  index.upsertFile({ ...entry, ...(conflicts && { conflicts }) })
}

const projectAt = (index: LibraryIndex, { fields }: WatchRoot, folder: string): LibraryProjectEntry | undefined =>
  index.getAllProjects().find((entry) => entry.origin === fields.origin && entry.folderPath === folder)

/** When a copy goes, its original is listed again. */
async function followOriginal(copy: string, place: WatcherPlace, look: typeof followFile): Promise<void> {
  const path = place.getIndex().displacedBy(copy)
  if (path && pathBelow(place.root.path, path) !== null) await look(path, place)
}

async function follow({ kind }: LibraryWatchEvent, path: string, place: WatcherPlace): Promise<void> {
  const index = place.getIndex()
  const { origin } = place.root.fields
  if (kind === 'unlink') {
    index.forgetConflict(path)
    const file = index.getAllFiles().find((entry) => entry.origin === origin && entry.filePath === path)
    if (!file) return
    index.removeFile(file.id, { origin, id: file.projectId })
    await followOriginal(path, place, followFile)
  } else if (kind === 'unlinkDir') {
    const project = projectAt(index, place.root, path)
    if (!project) return
    index.removeProject(project)
    await followOriginal(path, place, followProject)
  } else if (kind === 'add' || kind === 'change') {
    if (path.endsWith('/project.hesk')) await followProject(path.slice(0, -'/project.hesk'.length), place)
    else await followFile(path, place)
  }
}

/** Keeps the index true to one folder; the answer ends it. */
export async function startRootWatcher(place: WatcherPlace): Promise<() => Promise<void>> {
  const watcher = globalThis.desktopAPI?.libraryWatcher
  if (!watcher) return async () => {}
  const { rootId, path: folder } = place.root
  // One after the other, or a slow read would bring back a file whose end was reported meanwhile.
  let last: Promise<void> = Promise.resolve()
  let stopped = false
  const unsubscribe = watcher.onEvent((event) => {
    const inside = pathBelow(folder, event.path)
    if ((event.rootId && event.rootId !== rootId) || inside === null) return
    const path = inside ? `${folder}/${inside}` : folder
    last = last.then(() => (stopped ? undefined : follow(event, path, place))).catch(() => {})
  })
  await watcher.start({ rootId, path: folder }).catch((error: unknown) => {
    console.warn(`[LibraryService] ${folder} can't be watched:`, error)
  })
  return async () => {
    stopped = true
    unsubscribe()
    await watcher.stop({ rootId }).catch(() => {})
  }
}
