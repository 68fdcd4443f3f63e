/*
 * Gives the editor store its actions on files, and on the parts of a file's slides that are set
 * from outside the canvas. Adding, opening, renaming and deleting are handed straight on to the
 * saving actions with the store's `set` and `get`. Changes of a file's own fields go through
 * `patchFile` and then ask for an auto-save. Changes of a slide or variant first look the slide up
 * in its file and then use the store's `updateSlide` or `updateVariant`, so a wrong id ends
 * quietly without a change.
 */
import type { Size } from '../../layers/mask.ts'
import type {
  Arrangement,
  EditorDocument,
  FileKind,
  HeskFile,
  PresentationSettings,
  PresentationTimeline,
  StoreSlide,
  StoreVariant,
} from '../../model/records.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import {
  addFile,
  createDraftPresentation,
  deleteFile,
  duplicateFile,
  patchFile,
  renameFile,
  type AddFileOptions,
} from '../saving/fileActions.ts'
import { setActiveFile, type SetActiveFileOptions } from '../saving/openFile.ts'
import { patchPresentationSettings } from '../../model/presentationSettings.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'

export interface FilesSlice {
  documents: EditorDocument[]
  activeDocumentId: string | null
  /** Each answers the new file's id. */
  addFile(name: string, kind: FileKind, defaultSize: Size, options?: AddFileOptions): string
  createDraftPresentation(name: string, defaultSize: Size, options?: Pick<AddFileOptions, 'targetMode'>): string
  duplicateFile(fileId: string): string | undefined
  /** Completes when the file is in the store. */
  setActiveFile(fileId: string, options?: SetActiveFileOptions): Promise<void>
  renameFile(fileId: string, name: string): void
  deleteFile(fileId: string): void
  updatePresentationSettings(fileId: string, settings: Partial<PresentationSettings>): void
  updateSlideDisplayDuration(fileId: string, slideId: string, durationMs?: number): void
  updateSlideAutoAdvanceMode(fileId: string, slideId: string, mode?: string): void
  updateSlideVariantTransition(
    fileId: string,
    slideId: string,
    variantKey: VariantKey,
    transition?: StoreVariant['transition'],
  ): void
  updateSlideVariantTextBuild(
    fileId: string,
    slideId: string,
    variantKey: VariantKey,
    textBuild?: StoreVariant['textBuild'],
  ): void
  clearSlideVariantBackground(fileId: string, slideId: string, variantKey: VariantKey): void
  setFileArrangements(fileId: string, arrangements: Arrangement[]): void
  setFileTimeline(fileId: string, timeline?: PresentationTimeline | null): void
  setFileThemeId(fileId: string, themeId?: string | null): void
  setFilePageBag(fileId: string, page?: HeskFile['page'] | null): void
}

/**
 * The file must be in the store and the slide must belong to it. A slide id paired with another
 * file's id gives undefined, which the callers take as nothing to do.
 */
function findSlide(get: EditorGet, fileId: string, slideId: string): StoreSlide | undefined {
  const { files, slides } = get()
  if (!files.some((file) => file.id === fileId)) return undefined
  return slides.find((slide) => slide.id === slideId && slide.fileId === fileId)
}

/** Undefined removes a field; the types of the records have no word for that. */
const removing = <T extends object>(patch: { [K in keyof T]?: T[K] | undefined }) => patch as Partial<T>

function changeSlide(get: EditorGet, fileId: string, slideId: string, patch: Partial<StoreSlide>): void {
  if (findSlide(get, fileId, slideId)) get().updateSlide(slideId, patch)
}
/**
 * Changes a variant that exists and never makes one: a key that the slide doesn't have ends here.
 */
function changeVariant(
  get: EditorGet,
  fileId: string,
  slideId: string,
  variantKey: VariantKey,
  patch: Partial<StoreVariant>,
): void {
  if (findSlide(get, fileId, slideId)?.variants[variantKey]) get().updateVariant(slideId, variantKey, patch)
}

/**
 * The order matters for the active slide: save the working copy, read the slide, write the
 * variant, load the working copy again.
 */
function clearBackground(get: EditorGet, fileId: string, slideId: string, variantKey: VariantKey): void {
  const isActive = get().activeSlideId === slideId
  if (isActive) get().saveCurrentLayersToVariant()
  // Looked up only after the save, because `get()` then gives the slide with the layers just
  // saved. A slide read earlier would bring back older layers with the write below.
  const slide = findSlide(get, fileId, slideId)
  if (!slide?.variants[variantKey]) return
  const layers = getVariantLayers(slide, variantKey).filter(
    (layer) => (layer as { tier?: unknown }).tier !== 'background',
  )
  // The keys are named with undefined on purpose. A patch that left them out would say nothing
  // about the old colour, its reference or the picture.
  const none = { backgroundColor: undefined, backgroundColorRef: undefined, backgroundUrl: undefined }
  get().updateVariant(slideId, variantKey, { ...removing<StoreVariant>(none), layers })
  // The variant was changed behind the working copy, which would otherwise go on showing the
  // background layer that was filtered out.
  if (isActive) get().reloadWorkingCopy()
}

/**
 * The new settings are worked out from the file's present ones, so a partial change is enough. An
 * unknown file returns before the auto-save.
 */
function updateSettings(set: EditorSet, get: EditorGet, fileId: string, settings: Partial<PresentationSettings>): void {
  const file = get().files.find((one) => one.id === fileId)
  if (!file) return
  const presentationSettings = patchPresentationSettings(file.presentationSettings, settings)
  patchFile({ set, get }, fileId, { presentationSettings })
  get().triggerAutoSave()
}

export const createFilesSlice: SliceCreator<FilesSlice> = (set, get) => {
  const store = { set, get }
  // Saves only if `patchFile` answers that it did something; the setters below for arrangements,
  // timeline, theme and page all share this.
  const change = (fileId: string, patch: Parameters<typeof patchFile>[2]) => {
    if (patchFile(store, fileId, patch)) get().triggerAutoSave()
  }
  return {
    documents: [],
    activeDocumentId: null,
    addFile: (name, kind, size, options) => addFile(store, name, kind, size, options),
    createDraftPresentation: (name, size, options) => createDraftPresentation(store, name, size, options),
    duplicateFile: (fileId) => duplicateFile(store, fileId),
    setActiveFile: (fileId, options) => setActiveFile(store, fileId, options),
    renameFile: (fileId, name) => renameFile(store, fileId, name),
    deleteFile: (fileId) => deleteFile(store, fileId),
    updatePresentationSettings: (fileId, settings) => updateSettings(set, get, fileId, settings),
    updateSlideDisplayDuration: (fileId, slideId, displayDurationMs) =>
      changeSlide(get, fileId, slideId, removing<StoreSlide>({ displayDurationMs })),
    // An empty mode counts as none and removes the whole `autoAdvance` record, not just its mode.
    updateSlideAutoAdvanceMode: (fileId, slideId, mode) =>
      changeSlide(get, fileId, slideId, removing<StoreSlide>({ autoAdvance: mode ? { mode } : undefined })),
    updateSlideVariantTransition: (fileId, slideId, key, transition) =>
      changeVariant(get, fileId, slideId, key, removing<StoreVariant>({ transition })),
    updateSlideVariantTextBuild: (fileId, slideId, key, textBuild) =>
      changeVariant(get, fileId, slideId, key, removing<StoreVariant>({ textBuild })),
    clearSlideVariantBackground: (fileId, slideId, key) => clearBackground(get, fileId, slideId, key),
    setFileArrangements: (fileId, arrangements) => change(fileId, { arrangements }),
    setFileTimeline: (fileId, timeline) => change(fileId, { timeline: timeline ?? undefined }),
    // Uses `||` where its neighbours use `??`, so an empty theme id clears the field just as null
    // does.
    setFileThemeId: (fileId, themeId) => change(fileId, { themeId: themeId || undefined }),
    setFilePageBag: (fileId, page) => change(fileId, { page: page ?? undefined }),
  }
}
