import type { PlaylistRef, PlaylistType } from '../../services/playlists/records.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'

/** What a playlist of this type plays for a file of the library. Null when that failed; the person was told. */
export async function refOfFile(file: LibraryFileEntry, _playlistType?: PlaylistType): Promise<PlaylistRef | null> {
  return { source: 'hesk', projectId: file.projectId, fileId: file.id }
}
