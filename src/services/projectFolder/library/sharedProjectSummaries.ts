import { fileThumbnailName, splitFilePath } from '../project/projectLayout.ts'
import type { ProjectSummary } from '../project/projectSummary.ts'
import type { LibraryFileEntry, LibraryProjectEntry } from './libraryEntries.ts'
import { getLibraryService } from './LibraryService.ts'

const maxThumbnails = 4

/** Null for a file that lies outside the project's `files`. */
export function sharedFileThumbnailPath({ folderPath }: LibraryProjectEntry, file: LibraryFileEntry): string | null {
  const files = `${folderPath}/files/`
  if (!file.filePath.startsWith(files)) return null
  const { stem, folder } = splitFilePath(file.filePath.slice(files.length))
  return `${folderPath}/previews/files/${fileThumbnailName(stem, folder)}`
}

export function buildSharedProjectSummary(
  project: LibraryProjectEntry,
  files: readonly LibraryFileEntry[],
): ProjectSummary {
  const { id, name, origin, folderPath, modifiedAt, sharedLabel, available, readOnly, conflicts } = project
  const designs = files.filter(({ type }) => type !== 'document' && type !== 'playlist')
  const thumbnails = designs.flatMap((file) => sharedFileThumbnailPath(project, file) ?? [])
  return {
    name,
    path: folderPath,
    lastModified: modifiedAt,
    hasThumbnail: true,
    size: 0,
    designCount: designs.length,
    documentCount: files.filter(({ type }) => type === 'document').length,
    assetCount: 0,
    designThumbnailPaths: thumbnails.slice(0, maxThumbnails),
    id,
    origin,
    ...(sharedLabel && { sharedLabel }),
    ...(available === false && { available }),
    ...(readOnly && { readOnly }),
    ...(conflicts?.length && { conflicts }),
  }
}

export function listSharedProjectSummaries(): ProjectSummary[] {
  try {
    const library = getLibraryService()
    const shared = library.listProjects().filter(({ origin }) => origin === 'shared')
    return shared.map((project) => buildSharedProjectSummary(project, library.getFilesByProject(project)))
  } catch {
    return []
  }
}
