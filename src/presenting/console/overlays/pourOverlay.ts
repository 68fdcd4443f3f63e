import { hasContent } from '../../../content/quickCreate/submission.ts'
import { materializePresentationAssets, valuesOfProject } from '../../../hooks/deck/deckMedia.ts'
import { isOpenProject } from '../../../hooks/deck/openProjectFiles.ts'
import { addSlideToOpenFile } from '../../../hooks/deck/deckWriteBack.ts'
import type { PourSpec } from '../../../hooks/editorStore/controlPagesSlice.ts'
import { pourEmptyRole, pourSubmission } from '../../../hooks/quickCreate/submissionSlides.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { resolveLayersToLiteralRefs } from '../../../layers/resolvedState.ts'
import { createEmptyPresentationManifest } from '../../../model/fileBuilders.ts'
import { generateUuid } from '../../../model/ids.ts'
import { pickVariantEntry } from '../../../model/pickVariantEntry.ts'
import type { HeskFile, HeskSlide, StoreSlide } from '../../../model/records.ts'
import { toStoredSlides } from '../../../model/slideConversion.ts'
import { writeIntoProject } from '../../../projects/files/writeIntoProject.ts'
import { toastService } from '../../../services/app/toastService.ts'
import { getLibraryService } from '../../../services/projectFolder/library/LibraryService.ts'
import { getProjectFileService } from '../../../services/projectFolder/project/ProjectFileService.ts'
import { crossThemeAssetBoundaryForSlides } from '../../../services/themes/themeBoundary.ts'
import { fileFormats } from '../../../services/themes/themeContent.ts'
import { crossThemeIntoSlides } from '../../../hooks/deck/crossTheme.ts'
import { withStoredMedia } from '../../../hooks/deck/storedMedia.ts'
import {
  appendLibraryOverlay,
  ctrlLoadOverlayLibrary,
  libraryFolder,
  overlayLibraryFile,
  overlayLibraryName,
  withTextBuild,
} from './overlayLibrary.ts'

async function pour(spec: PourSpec, id: string): Promise<{ slide: StoreSlide; lender: string | undefined }> {
  const { slides, lender } = await (hasContent(spec) ? pourSubmission(spec, 1) : pourEmptyRole(spec))
  if (!slides[0]) throw new Error('Could not build this slide.')
  return { slide: { ...slides[0], id, order: 0, tier: 'overlay' }, lender }
}
const built = (slide: HeskSlide, { textBuild }: PourSpec) => (textBuild ? withTextBuild(slide, textBuild) : slide)

function fileOf(slide: HeskSlide): HeskFile {
  const empty = createEmptyPresentationManifest(overlayLibraryName, pickVariantEntry(slide)![1].canvasSize)
  return { ...empty, ...fileFormats([slide]), slides: [slide] }
}

/** An overlay that is in no file: its pictures stay in its theme, and its colours are those that the theme has now. */
export async function pourButtonOverlaySlide({ slideId, ...spec }: PourSpec & { slideId: string }): Promise<HeskSlide> {
  const { slide, lender } = await pour(spec, slideId)
  const [stored] = toStoredSlides([slide], { stripRuntime: false })
  const shown = (await materializePresentationAssets(fileOf(stored!), lender)).slides[0]!
  const values = { ...valuesOfProject(lender), activeLanguage: shown.primaryLanguage }
  const variants = Object.entries(shown.variants).map(([key, variant]) => [
    key,
    { ...variant, layers: resolveLayersToLiteralRefs(variant.layers, values) },
  ])
  return built({ ...shown, variants: Object.fromEntries(variants) }, spec)
}

/** A picture that was chosen for it lies in the project that is open. */
async function withChosenMedia(slide: StoreSlide, spec: PourSpec, folder: string): Promise<readonly StoreSlide[]> {
  const { projectPath } = getProjectFileService()
  const needsThem = Object.keys(spec.media).length > 0 && projectPath && !isOpenProject(folder)
  return needsThem ? crossThemeAssetBoundaryForSlides([slide], projectPath, folder, 'overlay library') : [slide]
}

/** Into the overlay library, with what it needs of its theme. Fails when it was not saved. */
export async function createOverlaySlideFromTemplate(spec: PourSpec): Promise<{ slideId: string; slideName: string }> {
  const [{ slide: poured, lender }, folder] = await Promise.all([pour(spec, generateUuid()), libraryFolder()])
  const [crossed] = await crossThemeIntoSlides(await withChosenMedia(poured, spec, folder), lender, folder)
  const slide = built(crossed!, spec)
  const path = overlayLibraryFile(folder)
  if (!(await globalThis.desktopAPI!.fs.exists(path))) {
    await writeIntoProject(fileOf(withStoredMedia(slide, folder)), folder)
    await getLibraryService().indexProjectFolder(folder)
  } else if (!(await addSlideToOpenFile(path, slide)) && !(await appendLibraryOverlay(withStoredMedia(slide, folder))))
    throw new Error('The overlay library could not be saved.')
  await ctrlLoadOverlayLibrary()
  return { slideId: slide.id, slideName: slide.name }
}

/** When the library can't take it, it can be shown all the same. */
export async function addOverlay(spec: PourSpec): Promise<{ slideId: string; slideName: string }> {
  try {
    return await createOverlaySlideFromTemplate(spec)
  } catch (error) {
    console.error('[OverlaysPanel] add overlay pour failed:', error)
    const slide = await pourButtonOverlaySlide({ ...spec, slideId: generateUuid() })
    useEditorStore.getState().ctrlSetPouredOverlaySlide(slide.id, slide)
    toastService.warning(`“${slide.name}” could not be saved. It is there until the program ends.`)
    return { slideId: slide.id, slideName: slide.name }
  }
}
