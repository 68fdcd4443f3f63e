import type { EditorDocument, HeskFile, StoreFile, StoreSlide } from '../../model/records.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import type { EditorState, EditorStore } from '../editorStore/state.ts'
import { isFileContentConfirmed } from './loadedFiles.ts'
import { legacyTarget, saveState, swatchesTarget } from './saveState.ts'

/** What a change of it alone makes no file different by. */
const slideMarks = new Set(['createdAt', 'updatedAt', 'variants', 'layers'])
const variantMarks = new Set([
  'createdAt',
  'updatedAt',
  'thumbnail',
  'thumbnailDirty',
  'backgroundMedia',
  'projectionStale',
])
/** Of a file's record in the store, the fields that its file holds too. */
const fileFields = [
  'name',
  'themeId',
  'page',
  'presentationSettings',
  'arrangements',
  'song',
  'timeline',
  'derivedFrom',
  'script',
] as const satisfies (keyof StoreFile & keyof HeskFile)[]
export type FileFields = Partial<Pick<StoreFile, (typeof fileFields)[number]>>

/** Changes of files whose content was never read: they are written into what the disk holds. */
const fieldChanges = new Map<string, FileFields>()
/** For each file, its mark after the last such change. */
const fieldMarks = new Map<string, number | undefined>()
/** True when nothing but fields has changed since the file's last save. */
export const areOnlyFieldsChanged = (fileId: string): boolean =>
  saveState.isDirty(fileId) && saveState.markOf(fileId) === fieldMarks.get(fileId)
export const pendingFieldChanges = (fileId: string): FileFields | undefined => fieldChanges.get(fileId)
/** Fields that changed again since `written` was taken stay. */
export function settleFieldChanges(fileId: string, written: FileFields): void {
  const left = Object.entries(fieldChanges.get(fileId) ?? {}).filter(
    ([key, value]) => written[key as keyof FileFields] !== value,
  )
  if (left.length) fieldChanges.set(fileId, Object.fromEntries(left))
  else fieldChanges.delete(fileId)
}
export function forgetFieldChanges(): void {
  fieldChanges.clear()
  fieldMarks.clear()
}

const sameRecord = (a: object, b: object, except: Set<string>): boolean => {
  if (a === b) return true
  const keys = new Set([...Object.keys(a), ...Object.keys(b)])
  for (const key of keys)
    if (!except.has(key) && (a as Record<string, unknown>)[key] !== (b as Record<string, unknown>)[key]) return false
  return true
}
function storesTheSame(a: StoreSlide, b: StoreSlide): boolean {
  if (!sameRecord(a, b, slideMarks)) return false
  const keys = Object.keys(b.variants)
  return (
    keys.length === Object.keys(a.variants).length &&
    keys.every((key) => a.variants[key] && sameRecord(a.variants[key], b.variants[key]!, variantMarks))
  )
}

function markSlides(state: EditorState, previous: EditorState): void {
  const before = new Map(previous.slides.map((slide) => [slide.id, slide]))
  const mark = (slide: StoreSlide, fallback: string | null) => {
    const fileId = slide.fileId ?? fallback
    if (fileId) saveState.markDirty(fileId)
  }
  for (const slide of state.slides) {
    const known = before.get(slide.id)
    before.delete(slide.id)
    if (known !== slide && !(known && storesTheSame(known, slide))) mark(slide, state.activeFileId)
  }
  for (const gone of before.values())
    if (state.files.some((file) => file.id === (gone.fileId ?? state.activeFileId))) mark(gone, state.activeFileId)
}

function markFiles(files: readonly StoreFile[], previous: readonly StoreFile[]): void {
  const before = new Map(previous.map((file) => [file.id, file]))
  for (const file of files) {
    const known = before.get(file.id)
    if (!known || known === file) continue
    const changed = fileFields.filter((key) => known[key] !== file[key])
    if (!changed.length) continue
    const hadOthers = saveState.isDirty(file.id) && !areOnlyFieldsChanged(file.id)
    saveState.markDirty(file.id)
    if (isFileContentConfirmed(file.id)) continue
    const changes = Object.fromEntries(changed.map((key) => [key, file[key]]))
    fieldChanges.set(file.id, { ...fieldChanges.get(file.id), ...changes })
    if (!hadOthers) fieldMarks.set(file.id, saveState.markOf(file.id))
  }
}

type WithDocuments = { documents?: EditorDocument[] }
function markDocuments(documents: readonly EditorDocument[] = [], previous: readonly EditorDocument[] = []): void {
  const before = new Map(previous.map((document) => [document.id, document]))
  for (const document of documents) if (before.get(document.id) !== document) saveState.markDirty(document.id)
}

const isSamePlace = (a: EditorState, b: EditorState) =>
  a.activeFileId === b.activeFileId &&
  a.activeSlideId === b.activeSlideId &&
  a.activeLanguageCode === b.activeLanguageCode &&
  a.activeFormatId === b.activeFormatId &&
  a.activeSnapshotId_v2 === b.activeSnapshotId_v2
const isEdited = (state: EditorState, previous: EditorState) =>
  isSamePlace(state, previous) &&
  (state.layers.length !== previous.layers.length ||
    state.layers.some((layer, index) => layer !== previous.layers[index]))

/** While another file is being read, the canvas still shows a slide of the one before. */
const fileOnCanvas = ({ slides, activeSlideId, activeFileId, currentProjectId }: EditorState) =>
  slides.find((slide) => slide.id === activeSlideId)?.fileId ?? activeFileId ?? (currentProjectId ? legacyTarget : null)

function markChanges(state: EditorState, previous: EditorState): void {
  if (state.slides !== previous.slides) markSlides(state, previous)
  if (state.files !== previous.files) markFiles(state.files, previous.files)
  if (state.swatches !== previous.swatches && getCurrentProjectService()) saveState.markDirty(swatchesTarget)
  const [{ documents }, { documents: before }] = [state as WithDocuments, previous as WithDocuments]
  if (documents !== before) markDocuments(documents, before)
  const fileId = fileOnCanvas(state)
  if (!fileId) return
  // Text that is measured anew when its font arrives changes layers too, and is no edit.
  if (state.isDirty && state.layers !== previous.layers && isEdited(state, previous)) saveState.markDirty(fileId)
  // Somebody changed what no list above shows.
  else if (state.isDirty && !previous.isDirty && !saveState.dirtyTargets().length) saveState.markDirty(fileId)
}

/** Finds out which files an edit touched, whoever made it: no action has to remember to say so, or to have it saved. */
export function watchEdits(store: EditorStore): void {
  store.subscribe((state, previous) => {
    if (saveState.isQuiet()) return
    const count = saveState.changeCount()
    markChanges(state, previous)
    if (saveState.changeCount() !== count) state.triggerAutoSave()
  })
}
