/*
 * Creates, copies, renames and deletes the files of a project, in the store at once and on disk
 * afterwards. Each action changes the store, hands the disk work to `fileDiskWork.ts` without
 * waiting for it, and mostly ends by asking for an auto-save. A file with slides also has a
 * replicated document, which must be registered, changed and forgotten along with its record.
 * Before another file takes the canvas or a copy is made, `leaveOpenSlide` has to run, because the
 * newest edits may exist on the canvas only. Drafts live in the store alone until `keepDraft`
 * gives them a filename.
 */
import { loadFileSlides } from '../../model/slideConversion.ts'
import type { Size } from '../../layers/mask.ts'
import { fileNameForName, fileNameInSameFolder, storeFileFilename } from '../../services/projectFolder/fileNames.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { createEmptyDocumentFile, toEditorDocument } from '../../model/documentRecords.ts'
import { createEmptyDesignManifest, createEmptyPresentationManifest } from '../../model/fileBuilders.ts'
import { remapReferences, renewSlideIds } from '../../model/idReferences.ts'
import { randomBase36 } from '../../model/ids.ts'
import type { FileKind, HeskFile, StoreFile, StoreSlide } from '../../model/records.ts'
import { parseVariantKey } from '../../model/variantKeys.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { thumbnailPath } from '../../services/projectFolder/project/reconcileManifestFiles.ts'
import { forgetCollabDocument, getCollabDocument, registerCollabDocument } from '../collabDocument/documentRegistry.ts'
import { writeDocumentMetaToDoc } from '../collabDocument/slideSync.ts'
import type { EditorGet, EditorSet } from '../editorStore/state.ts'
import { buildFileContent, documentsOf, manifestFromStore, slidesOfFile } from './fileContent.ts'
import { createOnDisk, deleteOnDisk, renameOnDisk } from './fileDiskWork.ts'
import { filesPlaced } from './fileTurns.ts'
import { confirmFileLoaded, isFileContentConfirmed } from './loadedFiles.ts'
import { clearCanvas, leaveOpenSlide, showSlide } from './openFileView.ts'
import { saveState } from './saveState.ts'
import { savingPorts } from './savingPorts.ts'

/**
 * What `get` returns is a snapshot, so it is called again after each `set`.
 */
type Store = { set: EditorSet; get: EditorGet }
export interface AddFileOptions {
  targetMode?: string
  designRole?: string
}
/**
 * The random part keeps two files apart that are made in the same millisecond.
 */
const createFileId = () => `file_${Date.now()}_${randomBase36(5)}`

/**
 * Only builds the record and stores nothing. The filename is a wish: if it is taken on disk, the
 * file may end up under another.
 */
export function newStoreFile(name: string, fileType: FileKind, defaultSize: Size): StoreFile {
  const now = Date.now()
  const filename = fileNameForName(name)
  return {
    id: createFileId(),
    name,
    filename,
    fileType,
    createdAt: now,
    updatedAt: now,
    defaultSize: { ...defaultSize },
  }
}

function addDocument({ set, get }: Store, file: StoreFile, mode: string): void {
  // Record, document and content share one id, by which `documentsOf` is searched for a file's
  // document.
  const content = { ...createEmptyDocumentFile(file.name, 'generic'), id: file.id }
  const document = toEditorDocument(content)
  // Must come before `clearCanvas`, which would otherwise take the last edits of the open slide
  // with it.
  leaveOpenSlide(get)
  // The file is new, so its empty content is its real content and need not be read from disk
  // first.
  confirmFileLoaded(file.id)
  clearCanvas(set, get, {
    files: [...get().files, file],
    activeFileId: file.id,
    documents: [...documentsOf(get()), document],
    activeDocumentId: file.id,
  })
  get().setEditorMode(mode)
  createOnDisk({ set, get }, file, () => Promise.resolve(content))
}

function emptyContent(file: StoreFile, designRole?: string): HeskFile {
  const formats = savingPorts.presenting.openPresentationFormats()
  const content =
    file.fileType === 'presentation'
      ? createEmptyPresentationManifest(file.name, file.defaultSize, formats)
      : createEmptyDesignManifest(file.name, file.defaultSize)
  const [first, ...rest] = content.slides
  // The builder's own id gives way to that of the record. A role goes to the first slide only, and
  // the others stay as they were built.
  return { ...content, id: file.id, slides: [{ ...first!, ...(designRole && { designRole }) }, ...rest] }
}

/**
 * Expects content with at least one slide, since the first one is shown at once.
 */
export function addSlideFile({ set, get }: Store, file: StoreFile, content: HeskFile, mode: string): void {
  // Works on a clone, because `addFile` hands the same content object to the disk work afterwards.
  const loaded = loadFileSlides(structuredClone(content), file.id)
  const slides = loaded.slides.map((slide) => ({ ...slide, fileType: file.fileType }))
  const first = slides[0]!
  leaveOpenSlide(get)
  confirmFileLoaded(file.id)
  clearCanvas(set, get, {
    files: [...get().files, file],
    activeFileId: file.id,
    slides: [...get().slides, ...slides],
    slidesEnabled: true,
    ...(loaded.availableFormats.length && { availableFormats: loaded.availableFormats }),
  })
  // After the store has the new formats: `manifestFromStore` takes formats and languages from
  // there, so an earlier call would give the document those of the previous file.
  registerCollabDocument(file.id, manifestFromStore(get(), file, slides))
  // The view opens in the format of the slide's first variant. A slide without variants leaves the
  // choice to `normalizeFormatId`.
  const formatId = normalizeFormatId(parseVariantKey(Object.keys(first.variants)[0] ?? '')?.formatId)
  showSlide(set, get, first, { languageCode: first.primaryLanguage, formatId, snapshotId: 'main' })
  get().setEditorMode(mode)
}

/**
 * Returns the id as soon as the store has the file; the write to disk may still be under way then.
 */
export function addFile(store: Store, name: string, kind: FileKind, size: Size, options: AddFileOptions = {}): string {
  const file = newStoreFile(name, kind, size)
  if (kind === 'document') addDocument(store, file, options.targetMode ?? 'document')
  else {
    const content = emptyContent(file, options.designRole)
    addSlideFile(store, file, content, options.targetMode ?? 'design')
    createOnDisk(store, file, () => Promise.resolve(content))
  }
  store.get().triggerAutoSave()
  return file.id
}

export function createDraftPresentation(store: Store, name: string, size: Size, options: AddFileOptions = {}): string {
  const file: StoreFile = { ...newStoreFile(name, 'presentation', size), filename: '', isDraft: true }
  // Outside `withoutMarks`, so that edits of the slide being left still count as unsaved.
  leaveOpenSlide(store.get)
  // Nobody misses an empty draft: only edits of it count as unsaved.
  saveState.withoutMarks(() => addSlideFile(store, file, emptyContent(file), options.targetMode ?? 'document'))
  return file.id
}

/** A draft becomes a file of the open project, under a name that is free there. */
export async function keepDraft(store: Store, fileId: string, name: string): Promise<void> {
  // The file must exist, or this line throws. `patchFile` keeps the draft mark in what it returns,
  // so the mark is taken off here and the record is put back without it below.
  const { isDraft: _draft, ...draft } = patchFile(store, fileId, { name, filename: fileNameForName(name) })!
  leaveOpenSlide(store.get)
  store.set((state) => ({ files: state.files.map((one) => (one.id === fileId ? draft : one)) }))
  // The content is built only when the disk work asks for it, and from the store as it is then, so
  // edits made until that moment are included.
  createOnDisk(store, draft, async () => {
    const built = await buildFileContent(store.get(), draft, getProjectFileService())
    return built!.content
  })
  // Waits until the file has its place on disk, so that `refuseUnsaved` can tell afterwards
  // whether that failed.
  await filesPlaced()
}

/** After `keepDraft`, before the person is told of a success: the note about the failed save would go with it. */
export function refuseUnsaved({ get }: Store, fileId: string): void {
  if (saveState.hasFailed(fileId)) throw new Error(`The slides are open, but not saved. ${get().saveError}`)
}

/** Changes fields of a file's record, and the document that its next save reads. Undefined removes a field. */
export function patchFile({ set, get }: Store, fileId: string, patch: Partial<StoreFile>): StoreFile | undefined {
  const file = get().files.find((one) => one.id === fileId)
  if (!file) return undefined
  // These four belong to the editor's record only and are kept out of the document. The rest goes
  // there, including fields that are undefined.
  const { filename: _name, isDraft: _draft, fileType: _kind, updatedAt: _time, ...stored } = patch
  const next = { ...file, ...patch, updatedAt: Date.now() }
  // The spread above has copied undefined values as keys. With a patch of `{ name: 'Intro',
  // themeId: undefined }` the record gets the new name and has no `themeId` key left.
  for (const key of Object.keys(patch) as (keyof StoreFile)[]) if (patch[key] === undefined) delete next[key]
  set((state) => ({ files: state.files.map((one) => (one.id === fileId ? next : one)) }))
  if (file.fileType !== 'document') writeDocumentMetaToDoc(fileId, stored as Partial<HeskFile>)
  return next
}

export function renameFile(store: Store, fileId: string, name: string): void {
  const { get } = store
  const file = get().files.find((one) => one.id === fileId)
  if (!file) return
  // Taken before the patch, since the disk work needs the old name to find the file.
  const oldFilename = storeFileFilename(file)
  const filename = file.isDraft ? file.filename : fileNameInSameFolder(oldFilename, name)
  const renamed = patchFile(store, fileId, { name, filename })!
  if (name !== file.name) getLibraryService().renameFile(fileId, name)
  // An open document has its name in its own record too, which its title and its exports show.
  if (documentsOf(get()).some((one) => one.id === fileId && one.name !== name))
    get().updateDocumentMetadata(fileId, { name })
  // Two names can lead to the same filename, and then there is nothing to move on disk.
  if (filename !== oldFilename) renameOnDisk(store, renamed, oldFilename)
  get().triggerAutoSave()
}

/**
 * An earlier suffix is cut off first, so copies of copies don't pile up words. "Talk Copy 2" gives
 * "Talk Copy"; if that is taken, the numbers 2, 3 and so on are tried until one is free.
 */
function copyName(name: string, taken: ReadonlySet<string>): string {
  const base = `${name.replace(/ Copy( \d+)?$/, '')} Copy`
  let candidate = base
  for (let count = 2; taken.has(candidate); count++) candidate = `${base} ${count}`
  return candidate
}

/**
 * The slides of one file are numbered within the same moment, so the index is what surely keeps
 * their ids apart.
 */
const createSlideId = (index: number) => `slide_${Date.now()}_${index}_${randomBase36(9)}`

export function duplicateFile(store: Store, sourceId: string): string | undefined {
  const { set, get } = store
  const source = get().files.find((one) => one.id === sourceId)
  if (!source) return undefined
  // The copy is to have the newest words, which may still be on the canvas only.
  leaveOpenSlide(get)
  const name = copyName(source.name, new Set(get().files.map((file) => file.name)))
  const now = Date.now()
  const filename = source.isDraft ? '' : fileNameInSameFolder(storeFileFilename(source), name)
  const originals = slidesOfFile(get(), sourceId)
  // Old ids to new ones. The same map serves the file's record and its slides, so that references
  // between them lead to the copy's slides and not back to the original's.
  const ids = new Map(originals.map((slide, index) => [slide.id, createSlideId(index)]))
  const copy: StoreFile = {
    ...remapReferences(source, ids),
    id: createFileId(),
    name,
    filename,
    createdAt: now,
    updatedAt: now,
  }
  const slides = originals.map((slide): StoreSlide => {
    const { updatedAt: _time, ...own } = remapReferences(slide, ids)
    return { ...own, fileId: copy.id, createdAt: now }
  })
  const document = documentsOf(get()).find((one) => one.id === sourceId)
  // The copy counts as loaded only if the source did. Otherwise the store lacks the source's
  // content, and `readCopy` has to take it from disk.
  if (isFileContentConfirmed(sourceId)) confirmFileLoaded(copy.id)
  saveState.withoutMarks(() =>
    set((state) => ({
      files: [...state.files, copy],
      slides: [...state.slides, ...slides],
      ...(document && { documents: [...documentsOf(state), { ...structuredClone(document), id: copy.id, name }] }),
    })),
  )
  // The store's list of formats is that of the file that is open, which may be another one.
  const { formats = [], availableFormats } = getCollabDocument(sourceId)?.getDocumentMeta() ?? {}
  if (availableFormats && isFileContentConfirmed(copy.id))
    registerCollabDocument(copy.id, { ...manifestFromStore(get(), copy, slides), formats, availableFormats })
  // The copy of a draft is a draft itself and gets no file yet.
  if (!source.isDraft) createOnDisk(store, copy, () => readCopy(get, source, copy))
  get().triggerAutoSave()
  return copy.id
}

/** Else lists would show the copy without a picture until it is edited. */
async function copyPicture(get: EditorGet, source: StoreFile, copy: StoreFile): Promise<void> {
  const service = getProjectFileService()
  // The name that the copy wanted may have been taken.
  const placed = get().files.find(({ id }) => id === copy.id) ?? copy
  const picture = await service.readThumbnail(thumbnailPath(storeFileFilename(source)))
  if (picture) await service.writeThumbnail(thumbnailPath(storeFileFilename(placed)), picture)
}

/** From the store when the source is open, so that the copy's slides are those that the store shows; else from disk. */
async function readCopy(get: EditorGet, source: StoreFile, copy: StoreFile): Promise<HeskFile> {
  const service = getProjectFileService()
  // A picture that can't be copied must not keep the file from being copied.
  await copyPicture(get, source, copy).catch(() => {})
  const now = new Date().toISOString()
  // Asks about the copy, not the source: the copy's mark was set when its slides were taken, while
  // the source may have been opened since.
  const isOpen = isFileContentConfirmed(copy.id)
  const built = isOpen ? await buildFileContent(get(), copy, service) : null
  const onDisk = built ? null : await service.readFile<HeskFile>(storeFileFilename(source))
  // Slides from disk still have the source's ids and get new ones here. Those from the store got
  // theirs in `duplicateFile`.
  const content = (built?.content as HeskFile | undefined) ?? (onDisk && (renewSlideIds(onDisk, () => true) ?? onDisk))
  if (!content) throw new Error(`"${source.name}" can't be read right now`)
  // Comes last in the spread, so that the id, name and times of the source never reach the copy's
  // file.
  return { ...content, id: copy.id, name: copy.name, createdAt: now, updatedAt: now }
}

export function deleteFile(store: Store, fileId: string): void {
  const { set, get } = store
  const file = get().files.find((one) => one.id === fileId)
  if (!file) return
  const isActive = get().activeFileId === fileId
  const files = get().files.filter((one) => one.id !== fileId)
  const remaining = {
    files,
    slides: get().slides.filter((slide) => slide.fileId !== fileId),
    documents: documentsOf(get()).filter((document) => document.id !== fileId),
  }
  // The canvas shows it too while the next file is being read: edits there would count as that one's.
  const isShown =
    isActive || get().slides.some(({ id, fileId: owner }) => id === get().activeSlideId && owner === fileId)
  // Removing slides this way is no edit of them, so it leaves no unsaved marks behind.
  saveState.withoutMarks(() => {
    if (isShown) clearCanvas(set, get, { ...remaining, ...(isActive && { activeFileId: null }) })
    else set(remaining)
  })
  // The document, the save marks and the undo history are kept by file id outside the lists above,
  // so each has to be dropped on its own.
  forgetCollabDocument(fileId)
  saveState.forget(fileId)
  get().clearFileHistory(fileId)
  // Gets the record that was read at the start, as the store no longer has it.
  deleteOnDisk(file)
  // Reads it when it was never open: an empty canvas must not pass for its content.
  if (isActive && files[0]) void get().setActiveFile(files[0].id, { keepEditorMode: true })
  get().triggerAutoSave()
}
