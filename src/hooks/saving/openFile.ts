import { toEditorDocument } from '../../model/documentRecords.ts'
import { normalizeSongPresentation } from '../../content/songs/normalizeSongPresentation.ts'
import { createBreather } from '../../services/app/pageTime.ts'
import { toastService } from '../../services/app/toastService.ts'
import { resolveAssetRefsOnSlides, type AssetRefSource } from '../../services/projectFolder/assets/assetRefs.ts'
import { getCanvasFormat } from '../../model/canvasFormats.ts'
import { timelineKinds } from '../../model/fileBuilders.ts'
import { renewSlideIds } from '../../model/idReferences.ts'
import type { DocumentFile, EditorDocument, HeskFile, StoreFile, StoreSlide } from '../../model/records.ts'
import { loadFileSlides, loadFileSlidesInSteps, toStoredSlides } from '../../model/slideConversion.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import {
  getProjectFileService,
  type ProjectFileService,
} from '../../services/projectFolder/project/ProjectFileService.ts'
import { getCollabDocument, loadCollabDocument, registerCollabDocument } from '../collabDocument/documentRegistry.ts'
import type { EditorGet, EditorSet, EditorState } from '../editorStore/state.ts'
import { pendingFieldChanges, settleFieldChanges } from './editWatch.ts'
import { documentsOf, manifestFromStore, prepareForSaving, slidesOfFile } from './fileContent.ts'
import { inTurnOfFile } from './fileTurns.ts'
import { noteFileLoad } from './fileLoad.ts'
import { beginFileLoad, confirmFileLoaded, isFileContentConfirmed } from './loadedFiles.ts'
import {
  chooseFormat,
  chooseLanguage,
  clearCanvas,
  firstPlace,
  inSlideOrder,
  leaveOpenSlide,
  showSlide,
} from './openFileView.ts'
import { stampRecentFile } from './recentFiles.ts'
import { saveState } from './saveState.ts'
import { savingPorts } from './savingPorts.ts'

export interface SetActiveFileOptions {
  keepEditorMode?: boolean
  /** Below `files/`, when the store's record does not know it. */
  diskFilename?: string
}
type Store = { set: EditorSet; get: EditorGet }

const fileOf = (state: EditorState, fileId: string) => state.files.find((file) => file.id === fileId)
/** A copy made outside the program still has its original's id; its next save ends that. */
export const ownIdOf = (state: EditorState, fileId: string, storedId: string) =>
  storedId && !fileOf(state, storedId) ? storedId : fileId
const withDocument = (state: EditorState, document: EditorDocument) => [
  ...documentsOf(state).filter((one) => one.id !== document.id),
  document,
]

function showLoadedFile(
  { set, get }: Store,
  fileId: string,
  slides: StoreSlide[],
  options: SetActiveFileOptions,
): void {
  const file = fileOf(get(), fileId)
  // The one it has may hold what others did, and the history of both.
  const cdoc = getCollabDocument(fileId)
  // The store's list is that of the file that is left.
  const formats = cdoc
    ? loadFileSlides({ ...cdoc.getDocumentMeta(), slides: [] }, fileId).availableFormats
    : (file?.formats ?? []).flatMap((id) => getCanvasFormat(id, get().availableFormats) ?? [])
  const { availableFormats } = firstPlace(get(), { slides, formats }, file?.defaultSize).fields
  clearCanvas(set, get, { activeFileId: fileId, slidesEnabled: true, availableFormats })
  if (!options.keepEditorMode) get().setEditorMode('design')
  if (file && !cdoc) registerCollabDocument(fileId, manifestFromStore(get(), file, slides))
  const state = get()
  const place = { languageCode: chooseLanguage(state, slides[0]!), snapshotId: state.activeSnapshotId_v2 }
  showSlide({ set, get }.set, get, slides[0]!, { ...place, formatId: chooseFormat(state, slides) })
}

/** Screens that people work on without the open file. Not the home screen: at the start it only waits for that file. */
const ownScreens = new Set(['control', 'projects', 'packs', 'website'])
function showDocument(
  { set, get }: Store,
  fileId: string,
  options: SetActiveFileOptions,
  document?: EditorDocument,
): void {
  clearCanvas(set, get, {
    activeFileId: fileId,
    activeDocumentId: fileId,
    ...(document && { documents: withDocument(get(), document) }),
  })
  // A project that is read in the background must not take the console from its operator.
  if (!options.keepEditorMode || !ownScreens.has(get().editorMode)) get().setEditorMode('document')
}

export async function resolveSlideMedia(slides: StoreSlide[], service: AssetRefSource): Promise<StoreSlide[]> {
  const resolver = service.assetResolver
  const resolved = await Promise.all(
    slides.map(async (slide) => {
      let next = slide
      if (resolver)
        for (const key of Object.keys(slide.variants))
          next = withVariantLayers(next, key, await resolver.resolveLayerAssets(getVariantLayers(slide, key)))
      return next
    }),
  )
  await resolveAssetRefsOnSlides(resolved, service).catch((error: unknown) => {
    console.warn('[setActiveFile] resolveAssetRefsOnSlides failed:', error)
  })
  return resolved
}

/** The file's fields over those of the editor's record of it. */
function fileFromJson(file: StoreFile, json: HeskFile): StoreFile {
  const { name, themeId, page, formats, presentationSettings, derivedFrom, script, arrangements, song, timeline } = json
  const own = { themeId, page, ...(formats?.length && { formats }) }
  const ofShow = { presentationSettings, derivedFrom, script, arrangements, song, timeline }
  const read = { ...(name && { name }), ...own, ...(timelineKinds.has(file.fileType) && ofShow) }
  return { ...file, ...Object.fromEntries(Object.entries(read).filter(([, value]) => value !== undefined)) }
}

interface ReadFile {
  file: StoreFile
  json: HeskFile
  slides: StoreSlide[]
  formats: EditorState['availableFormats']
  isReformed: boolean
}

export async function readSlideFile(
  { get }: Pick<Store, 'get'>,
  file: StoreFile,
  stored: HeskFile,
  service: ProjectFileService,
): Promise<ReadFile> {
  const isTaken = (id: string) => get().slides.some((slide) => slide.id === id && slide.fileId !== file.id)
  const renewed = renewSlideIds(stored, isTaken)
  const json = renewed ?? stored
  const loaded = await loadFileSlidesInSteps(json, file.id, createBreather())
  get().recordStaleProjections(file.id, loaded.staleProjections)
  const ofKind = loaded.slides.map((slide) => ({ ...slide, fileType: file.fileType }))
  const slides = inSlideOrder(await resolveSlideMedia(ofKind, service))
  const known = fileFromJson(file, json)
  const song =
    file.fileType === 'presentation'
      ? normalizeSongPresentation(slides, known.arrangements ?? [], json.song?.pcoSequence)
      : null
  return {
    file: song?.changed ? { ...known, arrangements: song.arrangements } : known,
    json,
    slides: song?.slides ?? slides,
    formats: loaded.availableFormats,
    isReformed: song?.changed === true || renewed !== null,
  }
}

/** The record of a file that was just read, with what was changed of it meanwhile: it may even lie elsewhere by now. */
export const withChangesSince = (read: StoreFile, now: StoreFile): StoreFile => ({
  ...read,
  ...pendingFieldChanges(read.id),
  filename: now.filename,
})

/** Brings a file that was just read onto the canvas, in one go: nothing may be edited in between. */
function showReadFile(store: Store, read: ReadFile, options: SetActiveFileOptions): void {
  const { set, get } = store
  const { file, slides } = read
  leaveOpenSlide(get)
  saveState.withoutMarks(() => {
    const { place, fields } = firstPlace(get(), read, file.defaultSize)
    clearCanvas(set, get, {
      files: get().files.map((one) => (one.id === file.id ? withChangesSince(file, one) : one)),
      slides: [...get().slides.filter((slide) => slide.fileId !== file.id), ...slides],
      slidesEnabled: true,
      ...fields,
    })
    if (!options.keepEditorMode) get().setEditorMode('design')
    confirmFileLoaded(file.id, ownIdOf(get(), file.id, read.json.id))
    // From here on they are part of every save.
    settleFieldChanges(file.id, pendingFieldChanges(file.id) ?? {})
    if (slides[0]) showSlide(set, get, slides[0], place)
  })
  noteFileLoad(file.id, 'loaded')
  // Repairs that nobody asked for would only end as "not saved" there.
  if (!getProjectFileService().isReadOnly()) {
    if (read.isReformed) saveState.markDirty(file.id)
    void get().runProjectionDrain(file.id)
  }
  void Promise.resolve(savingPorts.media.healOpenedSlides(slides)).catch((error: unknown) => {
    console.warn('[setActiveFile] file-open heal failed', error)
  })
}

async function loadFile(
  store: Store,
  fileId: string,
  filename: string,
  optionsNow: () => SetActiveFileOptions,
): Promise<void> {
  const service = getProjectFileService()
  const { session } = service
  // A slower, earlier opening must not put its slides under the file that was chosen since.
  const isWanted = () => store.get().activeFileId === fileId && service.session === session
  const file = fileOf(store.get(), fileId)
  if (!file || !isWanted()) return
  const json = await service.readFile<HeskFile | DocumentFile>(filename)
  if (!json) throw new Error('The file is missing or no sound file')
  Object.assign(json, pendingFieldChanges(fileId))
  if (!isWanted()) return
  if (file.fileType === 'document' || json.type === 'document') {
    const document = { ...toEditorDocument(json as DocumentFile), id: fileId }
    saveState.withoutMarks(() => showDocument(store, fileId, optionsNow(), document))
    confirmFileLoaded(fileId, ownIdOf(store.get(), fileId, json.id))
    noteFileLoad(fileId, 'loaded')
    return
  }
  const read = await readSlideFile(store, file, json as HeskFile, service)
  const held = { ...read.json, slides: toStoredSlides(read.slides, { stripRuntime: false }) }
  if (!isWanted()) return
  await loadCollabDocument(fileId, service.getProjectBackend(), `files/${filename}`, held)
  if (!isWanted()) return
  showReadFile(store, read, optionsNow())
  void prepareForSaving(fileId, service).catch((error: unknown) => console.warn('[setActiveFile] not prepared:', error))
}

function reportUnreadable({ set, get }: Store, fileId: string, filename: string, error: unknown): void {
  console.error(`[setActiveFile] failed to read "${filename}":`, error)
  const name = fileOf(get(), fileId)?.name ?? filename
  toastService.error(`Couldn't open "${name}" — the file couldn't be read from disk.`)
  leaveOpenSlide(get)
  saveState.withoutMarks(() => clearCanvas(set, get))
}

/** The file that was asked for last. */
let wantedFileId: string | null = null

/** Opens a file of the project for editing: from memory when it was open before, else from disk. */
export async function setActiveFile(store: Store, fileId: string, options: SetActiveFileOptions = {}): Promise<void> {
  const { set, get } = store
  wantedFileId = fileId
  const wasPresenting = get().editorMode === 'control'
  // Who went on to the console while the file was being read must not be taken back from it.
  const optionsNow = () =>
    !wasPresenting && get().editorMode === 'control' ? { ...options, keepEditorMode: true } : options
  const service = getProjectFileService()
  // Slides that were made while the file could not be read are not its content.
  const isHeld = service.projectPath === null || isFileContentConfirmed(fileId)
  const slides = isHeld ? inSlideOrder(slidesOfFile(get(), fileId)) : []
  const isDocumentHeld = documentsOf(get()).some((document) => document.id === fileId)
  const file = fileOf(get(), fileId)
  if (get().activeFileId === fileId && (slides.length || isDocumentHeld)) return
  stampRecentFile(fileId)
  leaveOpenSlide(get)
  if (slides.length) {
    noteFileLoad(fileId, 'loaded')
    saveState.withoutMarks(() => showLoadedFile(store, fileId, slides, options))
    return
  }
  if (service.projectPath === null || !file) {
    // A draft, for one, is on no disk.
    if (isDocumentHeld) saveState.withoutMarks(() => showDocument(store, fileId, options))
    else if (file) await savingPorts.openSharedFile(fileId)
    return
  }
  // What is unsaved of a document goes to disk before it is read from there.
  if (saveState.isDirty(fileId)) await get().flushAutoSaveNow()
  if (wantedFileId !== fileId) return
  if (saveState.hasFailed(fileId) && isDocumentHeld) {
    saveState.withoutMarks(() => showDocument(store, fileId, options))
    return
  }
  beginFileLoad(fileId)
  noteFileLoad(fileId, 'reading')
  set({ activeFileId: fileId })
  // In the file's turn: who writes it meanwhile would be undone by the next save.
  await inTurnOfFile(get, service, fileId, async (known) => {
    const filename = options.diskFilename ?? known
    try {
      await loadFile(store, fileId, filename, optionsNow)
    } catch (error) {
      if (get().activeFileId !== fileId) return
      noteFileLoad(fileId, 'unreadable')
      reportUnreadable(store, fileId, filename, error)
    }
  })
}
