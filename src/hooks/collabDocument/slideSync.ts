import type { Layer } from '../../layers/layer.ts'
import type { CollabDocument } from '../../services/collabDocument/CollabDocument.ts'
import type { EditOrigin } from '../../services/collabDocument/documentEdits.ts'
import { storeSyncOrigin } from '../../services/collabDocument/origins.ts'
import { isRecord, jsonValuesEqual } from '../../model/equality.ts'
import type { HeskFile, HeskSlide, HeskSlideVariant, StoreSlide, StoreVariant } from '../../model/records.ts'
import { loadFileSlides, storeSlideToHeskSlide } from '../../model/slideConversion.ts'
import type { VariantKey } from '../../model/variantKeys.ts'
import type { EditorState } from '../editorStore/state.ts'
import { getCollabDocument, getProjectedFileId, isCollabDocumentHeld } from './documentRegistry.ts'
import { getEditorStore } from './editorStoreBridge.ts'

/** Slides without a file belong to the one that is open. */
const slidesOfFile = (state: EditorState, fileId: string): StoreSlide[] =>
  state.slides.filter((slide) => (slide.fileId ?? state.activeFileId) === fileId)
const toDocumentSlide = (slide: StoreSlide): HeskSlide => storeSlideToHeskSlide(slide, { stripRuntime: false })

/** What differs; fields that are gone come as undefined. */
const changesBetween = <T extends object>(before: T, after: T): Partial<T> =>
  Object.fromEntries(
    (Object.keys({ ...before, ...after }) as (keyof T)[])
      .filter((key) => !jsonValuesEqual(before[key], after[key]))
      .map((key) => [key, after[key]]),
  ) as Partial<T>
const isEmpty = (record: object) => Object.keys(record).length === 0

/**
 * In the document's own list order: `zIndex` says what lies above. Layers that are moved in the list leave the steps
 * that their makers can undo.
 */
function inHeldOrder(layers: readonly Layer[], held: readonly Layer[]): readonly Layer[] {
  if (new Set(layers.map((layer) => layer.zIndex)).size < layers.length) return layers
  const places = new Map(held.map((layer, index) => [layer.id, index]))
  const placeOf = (layer: Layer) => places.get(layer.id) ?? held.length
  return layers.toSorted((a, b) => placeOf(a) - placeOf(b))
}

/**
 * Writes only what changed from `before` to `after`. The rest of the document may be newer than the store's slides: the
 * working layers, for one, or what others did.
 */
function syncSlideIntoCollabDocument(cdoc: CollabDocument, before: HeskSlide, after: HeskSlide): void {
  const { id, variants: variantsBefore, ...fieldsBefore } = before
  const { id: _same, variants, ...fields } = after
  const changes = changesBetween(fieldsBefore, fields)
  if (!isEmpty(changes)) cdoc.updateSlideMeta(id, changes)
  for (const key of Object.keys(variantsBefore)) if (!variants[key]) cdoc.removeVariant(id, key)
  for (const [variantKey, variant] of Object.entries(variants)) {
    const address = { slideId: id, variantKey }
    if (!cdoc.hasVariant(address)) {
      cdoc.addVariant(id, variantKey, variant)
      continue
    }
    const { layers, ...changed } = changesBetween(variantsBefore[variantKey] ?? ({} as HeskSlideVariant), variant)
    if (layers) cdoc.setVariantLayers(address, inHeldOrder(layers, cdoc.getLayers(address)))
    if (!isEmpty(changed)) cdoc.updateVariantMeta(id, variantKey, changed)
  }
}

/** Mirrors edits of whole slides into the file's document. */
export function syncSlidesToCollabDocument(
  fileId: string | null | undefined,
  slides: readonly StoreSlide[],
  previous: readonly StoreSlide[],
  changedIds: readonly string[],
  origin: EditOrigin = storeSyncOrigin,
): void {
  const cdoc = fileId ? getCollabDocument(fileId) : null
  if (!cdoc) return
  const listed = new Set(slides.map((slide) => slide.id))
  cdoc.transact(() => {
    cdoc.removeSlides(changedIds.filter((id) => !listed.has(id)))
    const present = new Set(cdoc.getSlideIds())
    slides.forEach((slide, index) => {
      if (!changedIds.includes(slide.id)) return
      const stored = toDocumentSlide(slide)
      const before = previous.find((one) => one.id === slide.id)
      if (!present.has(slide.id)) cdoc.insertSlide(stored, index)
      else syncSlideIntoCollabDocument(cdoc, before ? toDocumentSlide(before) : heldSlide(cdoc, slide.id), stored)
    })
    cdoc.reorderSlides([...listed])
  }, origin)
}
const heldSlide = (cdoc: CollabDocument, slideId: string): HeskSlide =>
  cdoc.read().slides.find((slide) => slide.id === slideId)!

/** The document's record of a slide when both were last found to say the same. */
const inStep = new WeakMap<StoreSlide, HeskSlide>()

/**
 * The store goes on alone while no projection is attached, and its document falls behind. A shared document does not:
 * there, what others did is newer than the store.
 */
export function bringCollabDocumentUpToDate(fileId: string): void {
  const cdoc = getCollabDocument(fileId)
  if (!cdoc || getProjectedFileId() === fileId || isCollabDocumentHeld(fileId)) return
  const slides = slidesOfFile(getEditorStore().getState(), fileId)
  // A file whose slides are not in the store has nothing newer to say.
  if (!slides.length) return
  const listed = new Set(slides.map((slide) => slide.id))
  const held = new Map(readSound(cdoc).slides?.map((slide) => [slide.id, slide]))
  const isKnown = (slide: StoreSlide) => held.has(slide.id) && inStep.get(slide) === held.get(slide.id)
  cdoc.transact(() => {
    cdoc.removeSlides([...held.keys()].filter((id) => !listed.has(id)))
    slides.forEach((slide, index) => {
      if (isKnown(slide)) return
      const before = held.get(slide.id)
      if (before) syncSlideIntoCollabDocument(cdoc, before, toDocumentSlide(slide))
      else cdoc.insertSlide(toDocumentSlide(slide), index)
    })
  }, storeSyncOrigin)
  const now = new Map(readSound(cdoc).slides?.map((slide) => [slide.id, slide]))
  for (const slide of slides) inStep.set(slide, now.get(slide.id)!)
}

function readSound(cdoc: CollabDocument): HeskFile {
  try {
    return cdoc.read()
  } catch (error) {
    const repaired = cdoc.repairNumbers()
    console.warn(`[collabDocument] repaired ${repaired} number(s) that could not be saved:`, error)
    return cdoc.read()
  }
}

/**
 * What saving writes for a file with a document: current, and sound whatever several editors did to it at once. The
 * slides are shared with later calls: copy what needs changing.
 */
export function serializeCollabDocumentForSaving(fileId: string): HeskFile | null {
  const cdoc = getCollabDocument(fileId)
  if (!cdoc) return null
  bringCollabDocumentUpToDate(fileId)
  cdoc.repairEditedVariants()
  return readSound(cdoc)
}

const variantRuntime = ['createdAt', 'updatedAt', 'thumbnail', 'thumbnailDirty', 'backgroundMedia'] as const
const taken = <T extends object>(from: T, names: readonly (keyof T)[]): Partial<T> =>
  Object.fromEntries(names.filter((name) => from[name] !== undefined).map((name) => [name, from[name]])) as Partial<T>

/** What the store knows beside the content; a picture of other content is marked as old. */
function withRuntime(slide: StoreSlide, previous: StoreSlide | undefined): StoreSlide {
  if (!previous) return slide
  const variants = Object.entries(slide.variants).map(([key, variant]): [VariantKey, StoreVariant] => {
    const before = previous.variants[key]
    if (!before) return [key, variant]
    const next = { ...variant, ...taken(before, variantRuntime) }
    if (jsonValuesEqual(next, before)) return [key, before]
    return [key, before.thumbnail ? { ...next, thumbnailDirty: true } : next]
  })
  const next = { ...slide, ...taken(previous, ['createdAt', 'updatedAt']), variants: Object.fromEntries(variants) }
  return jsonValuesEqual(next, previous) ? previous : next
}

function chooseSlide(state: EditorState, slides: readonly StoreSlide[]): void {
  if (slides.some((slide) => slide.id === state.activeSlideId)) return
  const [first] = slides.toSorted((a, b) => a.order - b.order)
  if (first) void state.setActiveSlide(first.id)
  else getEditorStore().setState({ activeSlideId: null, layers: [], selectedLayerIds: [] })
}

/** The document's record that a store slide was last read from: as long as both stay, nothing is read again. */
const readFrom = new WeakMap<StoreSlide, HeskSlide>()

/** Brings what others changed into the store's slides of the file. */
export function refreshStoreSlidesFromCollabDocument(fileId: string): void {
  const cdoc = getCollabDocument(fileId)
  if (!cdoc) return
  const store = getEditorStore()
  const state = store.getState()
  cdoc.dropRepeatedSlides()
  const own = slidesOfFile(state, fileId)
  const before = new Map(own.map((slide) => [slide.id, slide]))
  const file = readSound(cdoc)
  const knownSlide = (record: HeskSlide) => {
    const slide = before.get(record.id)
    return slide && readFrom.get(slide) === record ? slide : undefined
  }
  const records = (file.slides ?? []).filter((record) => isRecord(record))
  const changed = records.filter((record) => !knownSlide(record))
  const loaded = loadFileSlides(structuredClone({ ...file, slides: changed }), fileId)
  const read = new Map(loaded.slides.map((slide) => [slide.id, slide]))
  const fileType = state.files.find((one) => one.id === fileId)?.fileType
  // The store numbers slides by their place in its list: unsorted, the next change of any slide would undo others' sorting.
  const slides = records
    .toSorted((a, b) => a.order - b.order)
    .flatMap((record, order) => {
      const [slide, previous] = [read.get(record.id), before.get(record.id)]
      const known = slide ? undefined : knownSlide(record)
      if (!slide && !known) return []
      const kind = previous?.fileType ?? fileType ?? slide?.fileType
      const next = known ? { ...known, order } : { ...slide!, order, fileType: kind! }
      const kept = known?.order === order ? known : withRuntime(next, previous)
      readFrom.set(kept, record)
      return kept
    })
  if (slides.length === own.length && slides.every((slide, index) => slide === own[index])) return
  const isActive = state.activeFileId === fileId
  store.setState((current) => ({
    slides: [...current.slides.filter((slide) => !own.includes(slide)), ...slides],
    ...(isActive && loaded.availableFormats.length && { availableFormats: loaded.availableFormats }),
  }))
  if (isActive) chooseSlide(store.getState(), slides)
}

type VariantFields = Partial<HeskSlideVariant>
const inDocument = (fileId: string, write: (cdoc: CollabDocument) => void): void => {
  const cdoc = getCollabDocument(fileId)
  if (cdoc) cdoc.transact(() => write(cdoc), storeSyncOrigin)
}

/** Writes by file id; a file without a document has nothing to mirror. */
export const insertSlideIntoDoc = (fileId: string, slide: StoreSlide, index?: number): void =>
  inDocument(fileId, (cdoc) => cdoc.insertSlide(toDocumentSlide(slide), index))
export const removeSlidesFromDoc = (fileId: string, slideIds: readonly string[]): void =>
  inDocument(fileId, (cdoc) => cdoc.removeSlides(slideIds))
export const reorderSlidesInDoc = (fileId: string, slideIds: readonly string[]): void =>
  inDocument(fileId, (cdoc) => cdoc.reorderSlides(slideIds))
export const writeSlideMetaToDoc = (
  fileId: string,
  slideId: string,
  fields: Partial<Omit<HeskSlide, 'variants'>>,
): void => inDocument(fileId, (cdoc) => cdoc.updateSlideMeta(slideId, fields))
export const writeDocumentMetaToDoc = (fileId: string, fields: Partial<Omit<HeskFile, 'slides'>>): void =>
  inDocument(fileId, (cdoc) => cdoc.updateDocumentMeta(fields))

export function writeVariantToDoc(
  fileId: string,
  slideId: string,
  variantKey: VariantKey,
  fields: VariantFields,
): void {
  const { layers, ...changes } = fields
  inDocument(fileId, (cdoc) => {
    const address = { slideId, variantKey }
    if (!cdoc.hasVariant(address)) {
      const slide = getEditorStore()
        .getState()
        .slides.find((one) => one.id === slideId)
      const stored = slide && toDocumentSlide(slide).variants[variantKey]
      cdoc.addVariant(slideId, variantKey, {
        canvasSize: { width: 1920, height: 1080 },
        layers: [],
        ...stored,
        ...fields,
      })
      return
    }
    if (layers) cdoc.setVariantLayers(address, layers)
    if (!isEmpty(changes)) cdoc.updateVariantMeta(slideId, variantKey, changes)
  })
}
