import type { LibraryFileEntry } from '../projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../projectFolder/library/LibraryService.ts'
import type { HeskFile } from '../../model/records.ts'
import { readHostRecord } from '../projectFolder/project/workspaceFolders.ts'
import { isPendingRef } from './items.ts'
import type { PlaylistItem } from './records.ts'

export interface FilePointer {
  projectId?: string
  fileId: string
}
export interface LibraryFileLocation {
  entry: LibraryFileEntry
  /** Null when the library knows no folder of its project. */
  projectFolderPath: string | null
}

const logged = new Set<string>()
/** Lists ask at every change of the library. */
export function warnOnce(message: string): void {
  if (!logged.has(message)) console.warn(message)
  logged.add(message)
}

/** A file that moved to another project is still found by its own id. */
export function locateLibraryFile({ projectId, fileId }: FilePointer): LibraryFileLocation | null {
  const library = getLibraryService()
  const entry = library.resolveFileRef({ projectId, fileId })?.meta
  if (!entry) {
    warnOnce(
      `[playlistBridge] Library has no entry for fileId=${fileId} (ref.projectId=${projectId}). Library may not be indexed yet.`,
    )
    return null
  }
  if (projectId && entry.projectId !== projectId)
    warnOnce(
      `[playlistBridge] ref.projectId=${projectId} did not match indexed project for fileId=${fileId}; using fileId-only fallback (fileMeta.projectId=${entry.projectId}).`,
    )
  const projectFolderPath = library.getProjectByOrigin(entry.origin, entry.projectId)?.folderPath ?? null
  if (!projectFolderPath)
    warnOnce(
      `[playlistLoader] No folderPath for project ${entry.projectId}. Slides will load but thumbnails will be blank.`,
    )
  return { entry, projectFolderPath }
}

/** Null for a row that plays nothing of the library. */
export function locateItemFile(item: PlaylistItem): LibraryFileLocation | null {
  if (item.kind !== 'item' || item.ref?.source !== 'hesk' || isPendingRef(item.ref)) return null
  return locateLibraryFile(item.ref)
}

export async function readLibraryPresentation(entry: LibraryFileEntry): Promise<HeskFile> {
  const file = await readHostRecord<HeskFile>(entry.filePath)
  if (!Array.isArray(file?.slides)) throw new Error(`"${entry.name}" can't be read right now.`)
  return file
}

export function savedPlaylistItemTitle(item: PlaylistItem): string {
  if (item.kind !== 'item') return item.label || (item.role === 'item' ? 'Item' : 'Section')
  const { ref } = item
  const known = item.titleCache?.trim()
  if (ref?.source === 'pp') return known || ref.libraryId || ref.uuid || 'PP presentation'
  if (isPendingRef(ref)) return known || 'Needs attention'
  return locateItemFile(item)?.entry.name || known || 'Item'
}
