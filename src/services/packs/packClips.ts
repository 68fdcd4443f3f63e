import type { LibraryProjectEntry } from '../projectFolder/library/libraryEntries.ts'
import type { PackClip } from '../projectFolder/library/libraryMedia.ts'
import { ensureLibraryReady } from '../projectFolder/library/libraryReady.ts'
import { getLibraryService } from '../projectFolder/library/LibraryService.ts'
import { packFolderPath, packProjectId } from './packFolder.ts'

/** The moving clips that a pack's folder tells of, downloaded or not, by name. */
export async function readPackClips(slug: string): Promise<PackClip[]> {
  await ensureLibraryReady()
  const project = { id: packProjectId(slug), folderPath: await packFolderPath(slug) } as LibraryProjectEntry
  const clips = await getLibraryService().listPackClips(project, { kind: 'motion' })
  return clips.filter(({ renditions }) => renditions.hd).toSorted((a, b) => a.filename.localeCompare(b.filename))
}
