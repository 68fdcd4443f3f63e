import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import type { EditOrigin } from '../../services/collabDocument/documentEdits.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { jsonValuesEqual } from '../../model/equality.ts'
import { findVariantKey, placeKey, type VariantPlace } from '../../model/variantPlaces.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { getVariantKey, parseVariantKey } from '../../model/variantKeys.ts'
import type { VariantKey, VariantKeyParts } from '../../model/variantKeys.ts'
import { getActiveVariantAddress, getProjectionTargetAddress } from '../collabDocument/editorStoreBridge.ts'
import { activePlace, formatSize } from './canvasSize.ts'
import { mirrorSlides } from './documentMirror.ts'
import { refitView } from './ports.ts'
import type { EditorGet, EditorSet, EditorState, SliceCreator } from './state.ts'
import { enterVariant } from './workingCopy.ts'

export interface DocumentActions {
  updateVariant(
    slideId: string,
    variantKey: VariantKey,
    patch: Partial<StoreVariant>,
    options?: { clearStaleReformatStamp?: boolean; origin?: EditOrigin },
  ): void
  saveCurrentLayersToVariant(): void
  loadVariantLayers(slideId: string, languageCode: string, formatId: string, snapshotId: string): void
  /** After the active variant was changed in `slides`: shows what is there now. */
  reloadWorkingCopy(): void
  /** The one road to another format, language or snapshot: saves, sets the address, loads. */
  switchToVariant(address: { languageCode?: string; formatId?: string; snapshotId?: string }): void
  setActiveSlide(slideId: string): Promise<void>
  setActiveFormatId(formatId: string): Promise<void>
  setActiveLanguageCode(languageCode: string): void
  setActiveSnapshotId_v2(snapshotId: string): void
  /** Marks the picture of the active variant as old. Any number of calls in one turn make one store update. */
  markCurrentThumbnailDirty(): void
  setVariantThumbnail(slideId: string, variantKey: VariantKey, thumbnail: string): void
  getVariantLayersForExport(
    slideId: string,
    languageCode: string,
    formatId: string,
    snapshotId: string,
  ): { layers: Layer[]; canvasSize: Size; backgroundColor?: string } | null
  getAvailableSnapshots(): { id: string; name: string }[]
}

export const isThumbnailCurrent = (variant: Pick<StoreVariant, 'thumbnail' | 'thumbnailDirty'>): boolean =>
  Boolean(variant.thumbnail) && !variant.thumbnailDirty

const copyOf = <T>(value: T): T => JSON.parse(JSON.stringify(value)) as T
const replaceSlide = (state: EditorState, slide: StoreSlide) =>
  state.slides.map((one) => (one.id === slide.id ? slide : one))

function newVariant(state: EditorState, slide: StoreSlide | undefined, key: VariantKey, now: number): StoreVariant {
  const parts = parseVariantKey(key)
  const snapshotId = parts?.snapshotId || 'main'
  const size = state.baseCanvasSize ?? Object.values(slide?.variants ?? {})[0]?.canvasSize
  return {
    languageCode: parts?.languageCode || 'en',
    formatId: parts?.formatId || 'widescreen',
    snapshotId,
    snapshotName: snapshotId === 'main' ? 'Main' : snapshotId,
    layers: [],
    canvasSize: { ...(size ?? formatSize(state, parts?.formatId || state.activeFormatId)) },
    createdAt: now,
  }
}

const updateVariant =
  (set: EditorSet, get: EditorGet): DocumentActions['updateVariant'] =>
  (slideId, wantedKey, patch, options = {}) => {
    const state = get()
    const slide = state.slides.find((candidate) => candidate.id === slideId)
    if (slide) {
      const key = findVariantKey(slide, wantedKey) ?? wantedKey
      const existing = slide.variants[key]
      const { layers, ...fields } = patch
      const sameLayers = !layers || (existing && jsonValuesEqual(getVariantLayers(slide, key), layers))
      const sameFields =
        existing &&
        Object.entries(fields).every(([name, value]) => jsonValuesEqual(existing[name as keyof StoreVariant], value))
      if (existing && sameLayers && sameFields) return
      const now = Date.now()
      const variant: StoreVariant = { ...(existing ?? newVariant(state, slide, key, now)), ...fields, updatedAt: now }
      if (options.clearStaleReformatStamp && existing?.reformatRulesVersion && !sameLayers)
        delete variant.reformatRulesVersion
      const withVariant = { ...slide, updatedAt: now, variants: { ...slide.variants, [key]: variant } }
      const next = layers && !(existing && sameLayers) ? withVariantLayers(withVariant, key, layers) : withVariant
      set((latest) => ({ slides: replaceSlide(latest, next), isDirty: true }))
      mirrorSlides(get, [slideId], [slide], options.origin)
    } else set({ isDirty: true })
    get().triggerAutoSave?.()
  }

function saveCurrentLayersToVariant(get: EditorGet): void {
  const state = get()
  if (!state.slidesEnabled) return
  if (!state.activeSlideId) {
    console.warn('[saveCurrentLayersToVariant] No active slide, cannot save')
    return
  }
  const { slideId, variantKey } = getProjectionTargetAddress() ?? getActiveVariantAddress(state)!
  const slide = state.slides.find((candidate) => candidate.id === slideId)
  const key = (slide && findVariantKey(slide, variantKey)) ?? variantKey
  const canvasSize =
    slide?.variants[key]?.canvasSize ??
    state.baseCanvasSize ??
    formatSize(state, parseVariantKey(key)?.formatId || state.activeFormatId)
  // Nothing is copied for the many saves that find nothing new.
  const unchanged = slide?.variants[key] && jsonValuesEqual(getVariantLayers(slide, key), state.layers)
  if (unchanged) return
  get().updateVariant(
    slideId,
    key,
    { layers: copyOf(state.layers), canvasSize: { ...canvasSize } },
    { clearStaleReformatStamp: true },
  )
}

let markPending = false
function markCurrentThumbnailDirty(set: EditorSet, get: EditorGet): void {
  if (markPending) return
  markPending = true
  queueMicrotask(() => {
    markPending = false
    const state = get()
    const address = getActiveVariantAddress(state)
    const slide = state.slides.find((candidate) => candidate.id === address?.slideId)
    const key = slide && findVariantKey(slide, address!.variantKey)
    const variant = key && slide.variants[key]
    if (!variant || variant.thumbnailDirty) return
    const variants = { ...slide.variants, [key]: { ...variant, thumbnailDirty: true } }
    set({ slides: replaceSlide(state, { ...slide, variants }) })
  })
}

function getAvailableSnapshots(state: EditorState): { id: string; name: string }[] {
  const slide = state.slides.find((candidate) => candidate.id === state.activeSlideId)
  const prefix = getVariantKey(state.activeLanguageCode, state.activeFormatId, '')
  const found = Object.entries(slide?.variants ?? {})
    .filter(([key]) => key.startsWith(prefix))
    .map(([, variant]) => ({ id: variant.snapshotId, name: variant.snapshotName }))
    .sort((a, b) => Number(b.id === 'main') - Number(a.id === 'main') || a.name.localeCompare(b.name))
  return found.length ? found : [{ id: 'main', name: 'Main' }]
}

function switchToVariant(set: EditorSet, get: EditorGet, address: Partial<VariantKeyParts>): void {
  const state = get()
  const place = { ...activePlace(state), ...address }
  if (state.activeSlideId) {
    get().recordProjectedStyleEdits()
    get().saveCurrentLayersToVariant()
    enterVariant(set, get, { slideId: state.activeSlideId, ...place }, { setAddress: true })
    return
  }
  set({
    activeLanguageCode: place.languageCode,
    activeFormatId: place.formatId,
    activeSnapshotId_v2: place.snapshotId,
  })
}

function setActiveSlide(set: EditorSet, get: EditorGet, slideId: string): void {
  const left = get()
  if (left.activeSlideId === slideId || !left.slides.some((slide) => slide.id === slideId)) return
  // Words that are still being typed have no step yet.
  get().recordProjectedStyleEdits()
  if (left.activeSlideId) get().saveCurrentLayersToVariant()
  enterVariant(set, get, { slideId, ...activePlace(left) }, { setAddress: true })
}

function setVariantThumbnail(set: EditorSet, get: EditorGet, slideId: string, wantedKey: string, thumbnail: string) {
  const slide = get().slides.find((candidate) => candidate.id === slideId)
  const key = slide && findVariantKey(slide, wantedKey)
  if (!slide || !key) return
  const variant = { ...slide.variants[key]!, thumbnail, thumbnailDirty: false }
  set((state) => ({ slides: replaceSlide(state, { ...slide, variants: { ...slide.variants, [key]: variant } }) }))
}

/** The stored layers: whoever wants the newest edits saves first. */
function getVariantLayersForExport(state: EditorState, { slideId, ...place }: VariantPlace) {
  const slide = state.slides.find((candidate) => candidate.id === slideId)
  if (!slide) return null
  const key =
    findVariantKey(slide, placeKey(place)) ??
    findVariantKey(slide, placeKey({ ...place, snapshotId: 'main' })) ??
    Object.keys(slide.variants)[0]
  const variant = key && slide.variants[key]
  if (!variant) return null
  const { backgroundColor } = variant
  return {
    layers: getVariantLayers(slide, key),
    canvasSize: variant.canvasSize ?? formatSize(state, place.formatId),
    ...(backgroundColor !== undefined && { backgroundColor }),
  }
}

export const createDocumentSlice: SliceCreator<DocumentActions> = (set, get) => ({
  updateVariant: updateVariant(set, get),
  saveCurrentLayersToVariant: () => saveCurrentLayersToVariant(get),
  loadVariantLayers: (slideId, languageCode, formatId, snapshotId) =>
    enterVariant(set, get, { slideId, languageCode, formatId, snapshotId }),
  reloadWorkingCopy: () => {
    const { activeSlideId: slideId } = get()
    if (slideId) enterVariant(set, get, { slideId, ...activePlace(get()) })
  },
  switchToVariant: (address) => switchToVariant(set, get, address),
  setActiveSlide: async (slideId) => setActiveSlide(set, get, slideId),
  setActiveFormatId: async (formatId) => {
    get().switchToVariant({ formatId })
    if (get().activeSlideId) refitView(get)
  },
  setActiveLanguageCode: (languageCode) => get().switchToVariant({ languageCode }),
  setActiveSnapshotId_v2: (snapshotId) => get().switchToVariant({ snapshotId }),
  markCurrentThumbnailDirty: () => markCurrentThumbnailDirty(set, get),
  setVariantThumbnail: (slideId, key, thumbnail) => setVariantThumbnail(set, get, slideId, key, thumbnail),
  getVariantLayersForExport: (slideId, languageCode, formatId, snapshotId) =>
    getVariantLayersForExport(get(), { slideId, languageCode, formatId, snapshotId }),
  getAvailableSnapshots: () => getAvailableSnapshots(get()),
})
