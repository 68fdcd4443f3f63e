import { createBreather } from '../../services/app/pageTime.ts'
import { readSlidesAhead } from '../../services/collabDocument/manifest.ts'
import { captureCollabState, captureStateAhead } from '../../services/collabDocument/sidecar.ts'
import { buildDocumentFile } from '../../model/documentRecords.ts'
import { buildFileManifest, timelineKinds } from '../../model/fileBuilders.ts'
import { fileKeys, inKeyOrder } from '../../model/keyOrder.ts'
import { stripRuntimeLayerFields } from '../../model/legacyLayers.ts'
import type {
  DocumentFile,
  EditorDocument,
  HeskFile,
  HeskSlide,
  HeskSlideVariant,
  StoreFile,
  StoreSlide,
} from '../../model/records.ts'
import { storeSlideToHeskSlide } from '../../model/slideConversion.ts'
import { buildThemeRegistry, evictStyleOverrideBuckets, type ThemeRegistry } from '../../model/styleOverrides.ts'
import { isInMemorySource } from '../../services/projectFolder/assets/assetSources.ts'
import { collectAssetPaints } from '../../model/mediaSpots.ts'
import type { ProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCollabDocument } from '../collabDocument/documentRegistry.ts'
import { serializeCollabDocumentForSaving } from '../collabDocument/slideSync.ts'
import type { EditorState } from '../editorStore/state.ts'
import { storedIdOf } from './loadedFiles.ts'
import { saveState } from './saveState.ts'
import { unresolveLayerAssetsForSave } from './storedMedia.ts'

type ThemeFields = EditorState & { themes?: { id: string }[]; activeThemeId?: string | null }
export const documentsOf = (state: EditorState): EditorDocument[] =>
  (state as { documents?: EditorDocument[] }).documents ?? []
export const slidesOfFile = (state: EditorState, fileId: string): StoreSlide[] =>
  state.slides.filter((slide) => slide.fileId === fileId)
export const languageCodes = (state: EditorState): string[] =>
  state.availableLanguages.length ? state.availableLanguages.map((language) => language.code) : ['en']
export const formatIds = (state: EditorState): string[] =>
  state.availableFormats.length ? state.availableFormats.map((format) => format.id) : ['widescreen']

/** The file's own fields, as the editor's record of it has them. */
function fieldsOf(file: StoreFile): Partial<HeskFile> {
  const { name, themeId, page, arrangements, song, presentationSettings, timeline, derivedFrom, script } = file
  const fields = {
    name,
    themeId,
    page,
    arrangements,
    song,
    derivedFrom,
    script,
    ...(timelineKinds.has(file.fileType) && { timeline, presentationSettings }),
  }
  return Object.fromEntries(Object.entries(fields).filter(([, value]) => value !== undefined && value !== null))
}

/** The whole file from the store's slides, with what only the running editor can read. */
export function manifestFromStore(
  state: EditorState,
  file: StoreFile,
  slides = slidesOfFile(state, file.id),
): HeskFile {
  const type = timelineKinds.has(file.fileType) ? file.fileType : 'design'
  return {
    ...buildFileManifest({
      id: file.id,
      name: file.name || file.id,
      type,
      slides: [],
      languages: languageCodes(state),
      formats: formatIds(state),
      defaultSize: file.defaultSize ?? { width: 1920, height: 1080 },
      ...(state.availableFormats.length && { availableFormats: state.availableFormats }),
    }),
    ...fieldsOf(file),
    slides: slides.map(documentSlide),
  }
}
const documentSlides = new WeakMap<StoreSlide, HeskSlide>()
/** The store never writes into a slide that it holds, so its form for files is made once. */
function documentSlide(slide: StoreSlide): HeskSlide {
  const made = documentSlides.get(slide) ?? storeSlideToHeskSlide(slide, { stripRuntime: false })
  documentSlides.set(slide, made)
  return made
}

const storedSlides = new WeakMap<HeskSlide, HeskSlide>()
const hasPicturesInMemory = (slide: HeskSlide) =>
  Object.values(slide.variants).some((variant) =>
    variant.layers.some((layer) => collectAssetPaints(layer).some((media) => isInMemorySource(media.src))),
  )

/** The slide as the disk holds it. Slides that were not edited since the last save are taken from there. */
async function toStoredSlide(slide: HeskSlide, service: ProjectFileService): Promise<HeskSlide> {
  const known = storedSlides.get(slide)
  if (known) return known
  const variants: Record<string, HeskSlideVariant> = {}
  for (const [key, variant] of Object.entries(slide.variants)) {
    const { assetResolver } = service
    const layers = assetResolver
      ? await unresolveLayerAssetsForSave(variant.layers, assetResolver, service)
      : variant.layers
    variants[key] = { ...variant, layers: layers.map(stripRuntimeLayerFields) }
  }
  const stored = { ...slide, variants }
  // A picture whose import failed gets another chance with the next save.
  if (!hasPicturesInMemory(stored)) storedSlides.set(slide, stored)
  return stored
}

/** After a file was opened: what its first save would do at once is done in small steps before. */
export async function prepareForSaving(fileId: string, service: ProjectFileService): Promise<void> {
  const cdoc = getCollabDocument(fileId)
  if (!cdoc) return
  const breathe = createBreather()
  await captureStateAhead(cdoc, breathe)
  await readSlidesAhead(cdoc.doc, breathe)
  for (const slide of cdoc.read().slides) {
    if (getCollabDocument(fileId) !== cdoc) return
    await toStoredSlide(slide, service)
    await breathe()
  }
}

export interface FileContent {
  content: HeskFile | DocumentFile
  /** The replicated document's state at the same moment. */
  documentState?: Uint8Array
}

/**
 * What goes to disk for a file that is open. The store and the document are read at once, before anything is waited
 * for: edits made during the work belong to the next save.
 */
export async function buildFileContent(
  state: EditorState,
  file: StoreFile,
  service: ProjectFileService,
): Promise<FileContent | null> {
  if (file.fileType === 'document') {
    const document = documentsOf(state).find((one) => one.id === file.id)
    if (!document || document.linkId) return null
    const content = buildDocumentFile(document, { languages: languageCodes(state), linkedPresentations: [] })
    return { content: { ...content, name: file.name } }
  }
  const cdoc = getCollabDocument(file.id)
  // What it repairs on the way is part of this save.
  const read = saveState.withoutMarks(() => serializeCollabDocumentForSaving(file.id))
  const held = read ?? manifestFromStore(state, file)
  // Somebody replaced the store's slides by others: that deleted none of this file.
  if (!cdoc && !held.slides.length) throw new Error(`The slides of "${file.name}" are not in the editor`)
  const documentState = cdoc ? captureCollabState(cdoc) : undefined
  const registry = cdoc ? undefined : buildThemeRegistry(state as ThemeFields, slidesOfFile(state, file.id))
  const breathe = createBreather()
  const slides: HeskSlide[] = []
  for (const slide of held.slides) {
    slides.push(withoutGoneThemes(await toStoredSlide(slide, service), registry))
    await breathe()
  }
  const id = storedIdOf(file.id)
  const content = { ...held, ...fieldsOf(file), id, updatedAt: new Date().toISOString(), slides }
  return { content: inKeyOrder(content, fileKeys), ...(documentState && { documentState }) }
}

function withoutGoneThemes(slide: HeskSlide, registry: ThemeRegistry | undefined): HeskSlide {
  const styleOverrides = evictStyleOverrideBuckets(slide.styleOverrides, registry)
  if (!styleOverrides || styleOverrides === slide.styleOverrides) return slide
  return { ...slide, styleOverrides }
}
