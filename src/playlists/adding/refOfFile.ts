import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { PlaylistRef, PlaylistType } from '../../services/playlists/records.ts'
import type { LibraryFileEntry } from '../../services/projectFolder/library/libraryEntries.ts'

/** What a playlist of this type plays for a file of the library. Null when that failed; the person was told. */
export async function refOfFile(file: LibraryFileEntry, playlistType?: PlaylistType): Promise<PlaylistRef | null> {
  const { projectId, id: fileId, name } = file
  if (playlistType !== 'propresenter') return { source: 'hesk', projectId, fileId }
  try {
    const { autoExportHeskToPp } = await import('../../interchange/proPresenter/index.ts')
    return (await autoExportHeskToPp({ projectId, fileId, presentationName: name })).ref
  } catch (error) {
    toastService.error(`"${name}" could not be saved to ProPresenter: ${errorText(error)}`)
    return null
  }
}
