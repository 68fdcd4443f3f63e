import { writeIntoProject } from '../../../app/index.ts'
import { getDefaultSaveTargetProject } from '../../../hooks/projectFolder/importTarget.ts'
import type { SubmissionSlides } from '../../../hooks/quickCreate/submissionSlides.ts'
import { hasHost } from '../../../services/app/hasHost.ts'
import { getLibraryService } from '../../../services/projectFolder/library/LibraryService.ts'
import { createEmptyPresentationManifest } from '../../../services/projectFolder/model/fileBuilders.ts'
import { pickVariantEntry } from '../../../services/projectFolder/model/pickVariantEntry.ts'
import { fileFormats } from '../../../services/themes/themeContent.ts'
import { crossThemeIntoSlides } from './crossTheme.ts'
import { withStoredMedia } from './writeBack.ts'

/** In the library, where every playlist finds it. */
export async function createPresentationFromSlide(wanted: SubmissionSlides & { name: string }) {
  const target = hasHost() ? await getDefaultSaveTargetProject() : null
  if (!target) throw new Error('Could not save — this only works in the desktop app.')
  const { folderPath, id: projectId } = target
  const crossed = await crossThemeIntoSlides(wanted.slides, wanted.lender, folderPath)
  const slides = crossed.map((slide, order) => withStoredMedia({ ...slide, order }, folderPath))
  const { canvasSize } = pickVariantEntry(slides[0]!)![1]
  const empty = createEmptyPresentationManifest(wanted.name.trim() || 'New Presentation', canvasSize)
  const { fileId } = await writeIntoProject({ ...empty, ...fileFormats(slides), slides }, folderPath)
  await getLibraryService().indexProjectFolder(folderPath)
  return { projectId, fileId }
}
