import type { LibraryProjectEntry } from '../projectFolder/library/libraryEntries.ts'
import type { ClipRendition, PackClip } from '../projectFolder/library/libraryMedia.ts'
import { ensureLibraryReady } from '../projectFolder/library/libraryReady.ts'
import { getLibraryService } from '../projectFolder/library/LibraryService.ts'
import { packFolderPath, packProjectId } from './packFolder.ts'

/** The moving clips that a pack's folder tells of, downloaded or not, by name. */
export async function listProjectMotionClips(slug: string): Promise<PackClip[]> {
  await ensureLibraryReady()
  const project = { id: packProjectId(slug), folderPath: await packFolderPath(slug) } as LibraryProjectEntry
  const clips = await getLibraryService().listPackClips(project, { kind: 'motion' })
  return clips.filter(({ renditions }) => renditions.hd).toSorted((a, b) => a.filename.localeCompare(b.filename))
}

/** The other sizes in which a pack has the clip that lies there. Null for a path of no clip, and for a clip without an HD file. */
export async function findPackClipRenditions(slug: string, relPath: string): Promise<PackClip['renditions'] | null> {
  const isThere = (rendition: ClipRendition) => rendition.relPath === relPath
  const clip = (await listProjectMotionClips(slug)).find(({ renditions }) => Object.values(renditions).some(isThere))
  return clip?.renditions ?? null
}
