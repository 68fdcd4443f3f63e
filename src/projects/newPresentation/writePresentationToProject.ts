import { crossThemeIntoSlides } from '../../hooks/deck/crossTheme.ts'
import { withStoredMedia } from '../../hooks/deck/storedMedia.ts'
import { warmPresentationPreviews } from '../../hooks/songs/autoGenSong.ts'
import { createEmptyPresentationManifest } from '../../model/fileBuilders.ts'
import { pickVariantEntry } from '../../model/pickVariantEntry.ts'
import type { PresentationSettings, StoreSlide } from '../../model/records.ts'
import { hasHost } from '../../services/app/hasHost.ts'
import type { LibraryProjectEntry } from '../../services/projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { locateLibraryFile, readLibraryPresentation } from '../../services/playlists/libraryFiles.ts'
import { fileFormats } from '../../services/themes/themeContent.ts'
import { writeIntoProject } from '../files/writeIntoProject.ts'

export interface MadePresentation {
  projectId: string
  fileId: string
}
interface Content {
  name: string
  slides: readonly StoreSlide[]
  /** The project that holds the pictures and swatches of the slides' templates. */
  lender: string | undefined
  presentationSettings?: PresentationSettings
}

/** Of the file as it was written: only there do its media lie beside it. */
async function warmPreviews(made: MadePresentation, folder: string): Promise<void> {
  const entry = locateLibraryFile(made)?.entry
  const file = entry && (await readLibraryPresentation(entry))
  if (file) await warmPresentationPreviews(file, folder)
}

/** A new presentation of these slides, in a project that needn't be open. */
export async function writePresentationToProject(
  project: Pick<LibraryProjectEntry, 'id' | 'folderPath'> | null,
  { name, slides: given, lender, presentationSettings }: Content,
): Promise<MadePresentation> {
  if (!project || !hasHost()) throw new Error('Could not save — this only works in the desktop app.')
  const { folderPath, id: projectId } = project
  const crossed = await crossThemeIntoSlides(given, lender, folderPath)
  const slides = crossed.map((slide, order) => withStoredMedia({ ...slide, order }, folderPath))
  const { canvasSize } = pickVariantEntry(slides[0]!)![1]
  const empty = createEmptyPresentationManifest(name, canvasSize)
  const { fileId } = await writeIntoProject(
    { ...empty, ...fileFormats(slides), slides, ...(presentationSettings && { presentationSettings }) },
    folderPath,
  )
  await getLibraryService().indexProjectFolder(folderPath)
  warmPreviews({ projectId, fileId }, folderPath).catch(() => {})
  return { projectId, fileId }
}
