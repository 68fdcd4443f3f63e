import { normalizeSongPresentation } from '../../../content/songs/normalizeSongPresentation.ts'
import { songLayerOf } from '../../../content/songs/songSlides.ts'
import { buildFileManifest } from '../../../model/fileBuilders.ts'
import { randomBase36 } from '../../../model/ids.ts'
import type { Arrangement, SongBlock, StoreFile } from '../../../model/records.ts'
import { addSlideFile, newStoreFile } from '../../saving/fileActions.ts'
import { leaveOpenSlide } from '../../saving/openFileView.ts'
import { saveState } from '../../saving/saveState.ts'
import type { EditorGet, EditorSet, SliceCreator } from '../state.ts'
import { slidesFromBatch, type BatchImportResult } from './batchSlides.ts'
import {
  slidesFromImportedPresentation,
  slidesFromLegacyDesigns,
  type ImportedSlide,
  type MadeSlides,
} from './importedSlides.ts'
import type { ManifestDesign } from './manifestAdapter.ts'

interface ImportOptions {
  fileName?: string
  /** What is known of the song that the slides hold. */
  song?: SongBlock
}
/** Presentations of other programs, each as a draft beside the files that are open. */
export interface ImportSlice {
  /** The presentation of a ProPresenter library that saving writes back, and the draft that holds it. */
  ppImportedUUID: string | null
  ppImportedPath: string | null
  ppImportedName: string | null
  ppImportedFileId: string | null
  setPPImportedUUID(uuid: string | null): void
  setPPImportedPath(path: string | null): void
  setPPImportedName(name: string | null): void
  setPPImportedFileId(fileId: string | null): void
  loadImportedPresentation(slides: readonly ImportedSlide[], sourceFormat?: string, options?: ImportOptions): void
  loadBatchImport(result: BatchImportResult): void
  loadProPresenterManifest(
    manifest: { designs: readonly ManifestDesign[]; _localAssetMap?: Record<string, string> },
    assetBaseUrl: string,
    projectId: string | null,
  ): void
}

interface Import {
  name: string
  made: MadeSlides
  song?: SongBlock
}
/** Answers the draft's id. It counts as saved: the program that it comes from still has it. */
function openDraft(set: EditorSet, get: EditorGet, { name, made, song }: Import): string {
  // A presentation may be imported twice.
  const taken = new Set(get().slides.map((slide) => slide.id))
  const slides = made.slides.map((slide) =>
    taken.has(slide.id) ? { ...slide, id: `${slide.id}_${randomBase36(5)}` } : slide,
  )
  const [first] = slides
  const defaultSize = Object.values(first!.variants)[0]!.canvasSize
  // Where one slide has song lines, the song's others need them too.
  const isSong = song !== undefined || slides.some(({ layers }) => songLayerOf(layers))
  const lines = isSong ? normalizeSongPresentation(slides) : null
  const arrangements: Arrangement[] = lines?.arrangements ?? []
  const file: StoreFile = {
    ...newStoreFile(name, 'presentation', defaultSize),
    filename: '',
    isDraft: true,
    ...(song !== undefined && { song }),
    ...(arrangements.length && { arrangements }),
  }
  const content = buildFileManifest({
    id: file.id,
    name,
    type: 'presentation',
    slides: lines?.slides ?? slides,
    languages: [slides[0]!.primaryLanguage],
    formats: made.availableFormats.map((format) => format.id),
    availableFormats: made.availableFormats,
    defaultSize,
    stripRuntime: false,
  })
  leaveOpenSlide(get)
  saveState.withoutMarks(() => addSlideFile({ set, get }, file, content, 'design'))
  return file.id
}

const noLink = { ppImportedUUID: null, ppImportedPath: null, ppImportedName: null, ppImportedFileId: null }

export const createImportSlice: SliceCreator<ImportSlice> = (set, get) => ({
  ...noLink,
  setPPImportedUUID: (ppImportedUUID) => set({ ppImportedUUID }),
  setPPImportedPath: (ppImportedPath) => set({ ppImportedPath }),
  setPPImportedName: (ppImportedName) => set({ ppImportedName }),
  setPPImportedFileId: (ppImportedFileId) => set({ ppImportedFileId }),
  loadImportedPresentation: (slides, sourceFormat = 'powerpoint', { fileName, song } = {}) => {
    if (!slides.length) return
    const name = fileName || slides[0]!.name || 'Imported Presentation'
    const made = slidesFromImportedPresentation(slides)
    const fileId = openDraft(set, get, { name, made, ...(song !== undefined && { song }) })
    // The link of an earlier import would send this one's words to the other presentation.
    set(noLink)
    if (sourceFormat !== 'propresenter') return
    get().setPresentationMode(true)
    set({ ppImportedFileId: fileId })
  },
  loadBatchImport: (result) => {
    if (!result.success || !result.psdResults.length) {
      console.error('[loadBatchImport] No successful PSDs to import')
      return
    }
    const made = slidesFromBatch(result, get().activeLanguageCode || 'en')
    if (made.slides.length) openDraft(set, get, { name: result.projectName || made.slides[0]!.name, made })
    else console.error('[loadBatchImport] No slides created from batch import')
  },
  loadProPresenterManifest: ({ designs, _localAssetMap: localAssetMap }, assetBaseUrl, projectId) => {
    if (!designs.length) return
    const made = slidesFromLegacyDesigns(designs, { assetBaseUrl, ...(localAssetMap && { localAssetMap }) })
    openDraft(set, get, { name: designs[0]!.name || 'Imported Presentation', made })
    get().setPresentationMode(true, projectId)
  },
})
