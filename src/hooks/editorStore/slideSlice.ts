import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import { withTriviaSettings } from '../../layers/questionGroups.ts'
import { relinkTexts } from '../../layers/textBinding.ts'
import { normalizeTextFlow } from '../../model/contentSourceHeals.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { remapReferences } from '../../model/idReferences.ts'
import { generateUuid, randomBase36 } from '../../model/ids.ts'
import { remapLayerIds } from '../../model/layerIds.ts'
import type { FileKind, SlideFields, StoreSlide, StoreVariant, TextFlow } from '../../model/records.ts'
import { createMainVariant, pickSlidePassthroughFields } from '../../model/slides.ts'
import { getVariantLayers } from '../../model/variantLayers.ts'
import { findVariantKey } from '../../model/variantPlaces.ts'
import { getVariantKey, type VariantKey } from '../../model/variantKeys.ts'
import { toastService } from '../../services/app/toastService.ts'
import { noteLayerCopies } from '../../services/proPresenter/editing/layerCopies.ts'
import { formatSize, getActiveCanvasSize } from './canvasSize.ts'
import { fileIdOf as fileOf, mirrorSlides } from './documentMirror.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'
import { withFileMutation } from './withFileMutation.ts'
import { enterVariant } from './workingCopy.ts'

export interface NewSlideVariant extends Partial<Omit<StoreVariant, 'canvasSize'>> {
  canvasSize: Size
}
export interface CreateSlideOptions extends SlideFields {
  name?: string
  slideId?: string
  copyFromSlideId?: string
  fileId?: string
  fileType?: FileKind
  variants?: Record<VariantKey, NewSlideVariant>
  layerRoles?: Record<string, unknown>
  insertBeforeSlideId?: string
  setActive?: boolean
  /** The variants are those of another slide, whose layers they still name. */
  isCopy?: boolean
}
export interface SlideActions {
  /** Answers the new slide's id. */
  createSlide(options?: CreateSlideOptions): string
  createSlide(name: string, copyFromSlideId?: string, source?: string, fileType?: FileKind): string
  deleteSlide(slideId: string): void
  deleteSlides(slideIds: string[]): void
  updateSlide(slideId: string, patch: Partial<StoreSlide>): void
  /** Answers the copy's id, or "" when the slide is missing. */
  duplicateSlide(slideId: string, name?: string): string
  /** Without a slide to stand before, the slide goes to the end of its file. */
  moveSlideBefore(slideId: string, beforeId?: string | null): void
  setSlideTextFlow(slideId: string, flow: TextFlow): void
  clearSlideTextFlow(slideId: string, role?: string): void
  setSlideTier(slideId: string, tier?: string | null): void
  /** Changes the settings of the slide's question in every variant. */
  updateSlideTriviaData(slideId: string, trivia: Record<string, unknown>): void
}

type WithLayerRoles = StoreSlide & { layerRoles?: Record<string, unknown> }
const createSlideId = () => `slide_${Date.now()}_${randomBase36(9)}`

/** Positions count within each file: the list holds the slides of every open one. */
function renumberSlides(slides: readonly StoreSlide[]): StoreSlide[] {
  const next = new Map<string | undefined, number>()
  return slides.map((slide) => {
    const order = next.get(slide.fileId) ?? 0
    next.set(slide.fileId, order + 1)
    return slide.order === order ? slide : { ...slide, order }
  })
}

const freshIds = (lists: readonly (readonly Layer[])[]): Map<string, string> =>
  new Map(lists.flat().map((layer) => [layer.id, generateUuid()]))
const copyLayers = (layers: readonly Layer[], ids: ReadonlyMap<string, string>, slideId: string): Layer[] =>
  relinkTexts(remapLayerIds(structuredClone(layers) as Layer[], ids), ids, slideId)

type NewContent = Pick<StoreSlide, 'variants' | 'layers' | 'primaryLanguage' | 'primaryFormatId'> & {
  ids: ReadonlyMap<string, string>
}

function givenVariants(state: EditorState, slideId: string, given: Record<VariantKey, NewSlideVariant>): NewContent {
  const ids = freshIds(Object.values(given).map((variant) => variant.layers ?? []))
  const variants: StoreSlide['variants'] = {}
  for (const [key, variant] of Object.entries(given)) {
    const [language, format, snapshot] = key.split('.')
    const languageCode = variant.languageCode ?? (language || state.activeLanguageCode)
    const formatId = normalizeFormatId(variant.formatId ?? (format || state.activeFormatId))
    const snapshotId = variant.snapshotId ?? (snapshot || 'main')
    const { backgroundColor, backgroundColorRef, backgroundUrl, projection } = variant
    const { transition, textBuild, autoAdvance } = variant
    variants[getVariantKey(languageCode, formatId, snapshotId)] = {
      languageCode,
      formatId,
      snapshotId,
      snapshotName: variant.snapshotName ?? (snapshotId === 'main' ? 'Main' : snapshotId),
      layers: copyLayers(variant.layers ?? [], ids, slideId),
      canvasSize: { ...variant.canvasSize },
      ...(backgroundColor !== undefined && { backgroundColor }),
      ...(backgroundColorRef && { backgroundColorRef }),
      ...(backgroundUrl && { backgroundUrl }),
      ...(projection && { projection }),
      ...(transition && { transition }),
      ...(textBuild && { textBuild }),
      ...(autoAdvance && { autoAdvance }),
      createdAt: variant.createdAt ?? Date.now(),
    }
  }
  const wanted = getVariantKey(state.activeLanguageCode, normalizeFormatId(state.activeFormatId), 'main')
  const lead = variants[wanted] ?? Object.values(variants)[0]!
  return { variants, layers: lead.layers, primaryLanguage: lead.languageCode, primaryFormatId: lead.formatId, ids }
}

function emptyOrCopiedVariant(state: EditorState, slideId: string, copyFromSlideId?: string): NewContent {
  const formatId = normalizeFormatId(state.activeFormatId)
  const languageCode = state.activeLanguageCode
  const key = getVariantKey(languageCode, formatId, 'main')
  const source = state.slides.find((slide) => slide.id === copyFromSlideId)
  const sourceKey = source && findVariantKey(source, key)
  const sourceLayers = sourceKey ? getVariantLayers(source, sourceKey) : []
  const size = state.activeSlideId ? getActiveCanvasSize(state) : formatSize(state, formatId)
  const ids = freshIds([sourceLayers])
  const variant = createMainVariant(languageCode, formatId, copyLayers(sourceLayers, ids, slideId), size)
  return {
    variants: { [key]: variant },
    layers: variant.layers,
    primaryLanguage: languageCode,
    primaryFormatId: formatId,
    ids,
  }
}

/** Puts a slide into its file and makes it the active one unless told otherwise. */
function insertSlide(set: EditorSet, get: EditorGet, slide: StoreSlide, options: CreateSlideOptions): void {
  const state = get()
  const before = state.slides.findIndex((one) => one.id === options.insertBeforeSlideId)
  const slides = renumberSlides(state.slides.toSpliced(before < 0 ? state.slides.length : before, 0, slide))
  set({ slides, slidesEnabled: true, isDirty: true })
  mirrorSlides(get, [slide.id], [])
  if (options.setActive === false) return
  const { primaryLanguage: languageCode, primaryFormatId } = slide
  const { activeLanguageCode, activeFormatId } = state
  const isShown = findVariantKey(slide, getVariantKey(activeLanguageCode, activeFormatId, 'main')) !== null
  const place = isShown
    ? { languageCode: activeLanguageCode, formatId: normalizeFormatId(activeFormatId) }
    : { languageCode, formatId: primaryFormatId }
  enterVariant(set, get, { slideId: slide.id, ...place, snapshotId: 'main' }, { setAddress: true })
}

function createSlide(set: EditorSet, get: EditorGet, options: CreateSlideOptions): string {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const state = get()
  const fileId = options.fileId ?? state.activeFileId
  // Nobody would save it: without a word it would be gone with the next start.
  const isDocument = state.files.some((file) => file.id === fileId && file.fileType === 'document')
  if (isDocument || !(fileId || state.activeSlideId)) {
    toastService.info('Open or make a presentation for new slides first.')
    return ''
  }
  const id = options.slideId ?? createSlideId()
  const hasVariants = options.variants && Object.keys(options.variants).length > 0
  const { ids, ...content } = hasVariants
    ? givenVariants(state, id, options.variants!)
    : emptyOrCopiedVariant(state, id, options.copyFromSlideId)
  if (options.isCopy) noteLayerCopies(ids)
  const slide: WithLayerRoles = {
    ...pickSlidePassthroughFields(options),
    id,
    ...(fileId && { fileId }),
    name: options.name ?? `Slide ${state.slides.filter((one) => fileOf(state, one) === fileId).length + 1}`,
    order: state.slides.length,
    source: options.source ?? 'design',
    ...(options.fileType && { fileType: options.fileType }),
    createdAt: Date.now(),
    ...content,
    ...(options.textFlows?.length && { textFlows: remapReferences(options.textFlows, ids) }),
    ...(options.triggers?.length && { triggers: remapReferences(options.triggers, ids) }),
    ...(options.layerRoles && { layerRoles: remapReferences(options.layerRoles, ids) }),
  }
  withFileMutation(get, fileId, 'Add slide', () => insertSlide(set, get, slide, options))
  get().triggerAutoSave?.()
  return slide.id
}

function removeSlides(set: EditorSet, get: EditorGet, ids: string[]): void {
  const gone = get().slides.filter((slide) => ids.includes(slide.id))
  if (!gone.length) return
  const { activeSlideId } = get()
  const isActiveGone = gone.some((slide) => slide.id === activeSlideId)
  // Else the slide that stays open would be reloaded without its newest edits.
  if (activeSlideId) get().saveCurrentLayersToVariant()
  const fileIds = new Set(gone.map((slide) => fileOf(get(), slide)))
  const label = gone.length > 1 ? 'Delete slides' : 'Delete slide'
  withFileMutation(get, [...fileIds][0], label, () => {
    const slides = renumberSlides(get().slides.filter((slide) => !ids.includes(slide.id)))
    set({ slides, isDirty: true })
    mirrorSlides(get, ids, gone)
    if (isActiveGone) openFirstSlide(set, get)
  })
  get().triggerAutoSave?.()
}

/** After the active slide went: the first of the same file, never one of another file. */
function openFirstSlide(set: EditorSet, get: EditorGet): void {
  const state = get()
  const next = state.slides
    .filter((slide) => fileOf(state, slide) === state.activeFileId)
    .toSorted((a, b) => a.order - b.order)[0]
  if (!next) {
    set({ activeSlideId: null, layers: [], selectedLayerIds: [], renderVersion: state.renderVersion + 1 })
    return
  }
  const { activeLanguageCode: languageCode, activeFormatId: formatId, activeSnapshotId_v2: snapshotId } = state
  enterVariant(set, get, { slideId: next.id, languageCode, formatId, snapshotId }, { setAddress: true })
}

function duplicateSlide(set: EditorSet, get: EditorGet, slideId: string, name?: string): string {
  get().saveCurrentLayersToVariant()
  const state = get()
  const source = state.slides.find((slide) => slide.id === slideId) as WithLayerRoles | undefined
  if (!source) return ''
  const copy = structuredClone(source)
  const id = createSlideId()
  const ids = freshIds(Object.keys(copy.variants).map((key) => getVariantLayers(copy, key)))
  noteLayerCopies(ids)
  const variants = Object.entries(copy.variants).map(([key, variant]) => [
    key,
    { ...variant, layers: copyLayers(getVariantLayers(copy, key), ids, id) },
  ])
  const now = Date.now()
  const fileId = fileOf(state, source)
  const slide: WithLayerRoles = {
    ...copy,
    id,
    ...(fileId && { fileId }),
    name: name ?? `${source.name} Copy`,
    order: state.slides.length,
    createdAt: now,
    updatedAt: now,
    variants: Object.fromEntries(variants) as StoreSlide['variants'],
    layers: copyLayers(copy.layers, ids, id),
    ...(copy.textFlows && { textFlows: remapReferences(copy.textFlows, ids) }),
    ...(copy.triggers && { triggers: remapReferences(copy.triggers, ids) }),
    ...(copy.layerRoles && { layerRoles: remapReferences(copy.layerRoles, ids) }),
  }
  withFileMutation(get, fileId, 'Duplicate slide', () => insertSlide(set, get, slide, {}))
  get().triggerAutoSave?.()
  return slide.id
}

function moveSlideBefore(set: EditorSet, get: EditorGet, slideId: string, beforeId?: string | null): void {
  // The list below is put in place of the one that the mutation saves the open slide into.
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const state = get()
  const slide = state.slides.find((one) => one.id === slideId)
  if (!slide || slideId === beforeId) return
  const others = state.slides.filter((one) => one !== slide)
  const target = others.findIndex((one) => one.id === beforeId)
  const lastOfFile = others.findLastIndex((one) => fileOf(state, one) === fileOf(state, slide))
  const end = beforeId || lastOfFile < 0 ? others.length : lastOfFile + 1
  const slides = renumberSlides(others.toSpliced(target < 0 ? end : target, 0, slide))
  withFileMutation(get, fileOf(state, slide), 'Move slide', () => {
    set({ slides, isDirty: true })
    mirrorSlides(get, [slideId], [slide])
  })
  get().triggerAutoSave?.()
}

/** Fields given as undefined are removed. */
function updateSlide(set: EditorSet, get: EditorGet, slideId: string, patch: Partial<StoreSlide>): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (slide) {
    const next = { ...slide, ...patch, id: slideId, updatedAt: Date.now() }
    set((state) => ({ slides: state.slides.map((one) => (one.id === slideId ? next : one)), isDirty: true }))
    mirrorSlides(get, [slideId], [slide])
  }
  get().triggerAutoSave?.()
}

function setSlideTextFlow(get: EditorGet, slideId: string, flow: TextFlow): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (!slide) return
  const dated = { ...flow, touchedAt: flow.touchedAt ?? Date.now() }
  const others = (slide.textFlows ?? []).filter((one) => one.role !== flow.role)
  const box = normalizeTextFlow(slide, dated)
  const source = slide.contentSource
  const contentSource = box &&
    source && {
      ...source,
      flow: { ...source.flow, boxes: [...(source.flow?.boxes ?? []).filter((one) => one.role !== box.role), box] },
    }
  get().updateSlide(slideId, { textFlows: [...others, dated], ...(contentSource && { contentSource }) })
}

function clearSlideTextFlow(get: EditorGet, slideId: string, role?: string): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (!slide?.textFlows) return
  const kept = role ? slide.textFlows.filter((flow) => flow.role !== role) : []
  if (role && kept.length === slide.textFlows.length) return
  get().updateSlide(slideId, { textFlows: kept.length ? kept : undefined } as Partial<StoreSlide>)
}

export const createSlideSlice: SliceCreator<SlideActions> = (set, get) => ({
  createSlide: (first?: string | CreateSlideOptions, copyFromSlideId?: string, source?: string, fileType?: FileKind) =>
    createSlide(
      set,
      get,
      typeof first === 'object'
        ? first
        : {
            ...(first && { name: first }),
            ...(copyFromSlideId && { copyFromSlideId }),
            ...(source && { source }),
            ...(fileType && { fileType }),
          },
    ),
  deleteSlide: (slideId) => {
    const state = get()
    const slide = state.slides.find((one) => one.id === slideId)
    const isLast = slide && state.slides.filter((one) => fileOf(state, one) === fileOf(state, slide)).length === 1
    if (slide && !isLast) removeSlides(set, get, [slideId])
  },
  deleteSlides: (slideIds) => removeSlides(set, get, slideIds),
  updateSlide: (slideId, patch) => updateSlide(set, get, slideId, patch),
  duplicateSlide: (slideId, name) => duplicateSlide(set, get, slideId, name),
  moveSlideBefore: (slideId, beforeId) => moveSlideBefore(set, get, slideId, beforeId),
  setSlideTextFlow: (slideId, flow) => setSlideTextFlow(get, slideId, flow),
  clearSlideTextFlow: (slideId, role) => clearSlideTextFlow(get, slideId, role),
  setSlideTier: (slideId, tier) => get().updateSlide(slideId, { tier: tier ?? undefined }),
  updateSlideTriviaData: (slideId, trivia) => {
    if (slideId === get().activeSlideId) get().saveCurrentLayersToVariant()
    const slide = get().slides.find((one) => one.id === slideId)
    for (const key of Object.keys(slide?.variants ?? {}))
      get().updateVariant(slideId, key, { layers: withTriviaSettings(getVariantLayers(slide!, key), trivia) })
    if (slideId === get().activeSlideId) get().reloadWorkingCopy()
  },
})
