import type { DocumentEdits, EditOrigin } from '../../services/collabDocument/documentEdits.ts'
import type { HeskSlide, HeskSlideVariant, StoreSlide } from '../../services/projectFolder/model/records.ts'
import { sameContent } from '../../services/projectFolder/model/equality.ts'
import { storeSlideToHeskSlide } from '../../services/projectFolder/model/slideConversion.ts'
import { SLIDE_PASSTHROUGH_FIELDS } from '../../services/projectFolder/model/slides.ts'
import type { VariantKey } from '../../services/projectFolder/model/variantKeys.ts'
import { editorPorts } from './ports.ts'
import type { EditorGet, EditorState } from './state.ts'
import { writeLayerDiffToCollabDocument } from './write.ts'

/** Marks writes that repeat the store's slides: the document's own undo must not take them back behind the store. */
export const storeSyncOrigin = 'editor-store-sync'

const storedSlide = (slide: StoreSlide) => storeSlideToHeskSlide(slide, { stripRuntime: false })
const storedVariantFields = [
  'backgroundColor',
  'backgroundColorRef',
  'backgroundUrl',
  'backgroundEnabledOverride',
  'projection',
  'reformatRulesVersion',
  'transition',
  'textBuild',
  'autoAdvance',
]

const fileIdOf = (state: EditorState, slide: Pick<StoreSlide, 'fileId'>) => slide.fileId ?? state.activeFileId

/**
 * Inside a file mutation the writes join its one step in the document's history, and undoing the mutation takes that
 * step back with it.
 */
const originFor = (state: EditorState): EditOrigin => (state.openFileMutation ? undefined : storeSyncOrigin)

function documentOf(get: EditorGet, slide: Pick<StoreSlide, 'fileId'>): DocumentEdits | null {
  const fileId = fileIdOf(get(), slide)
  return fileId ? editorPorts.documents.get(fileId) : null
}

const withoutVariants = ({ variants: _variants, id: _id, ...fields }: HeskSlide) => fields

/** The fields that differ. Of those that are gone only the ones that the store knows are removed from the document. */
function changedFields<T extends object>(held: T, wanted: T, known: readonly string[]): Partial<T> {
  const keys = [...new Set([...Object.keys(wanted), ...known])] as (keyof T)[]
  return Object.fromEntries(
    keys.filter((key) => !sameContent(held[key], wanted[key])).map((key) => [key, wanted[key]]),
  ) as Partial<T>
}

function writeVariant(
  cdoc: DocumentEdits,
  slideId: string,
  variantKey: VariantKey,
  variant: HeskSlideVariant,
  origin: EditOrigin,
): void {
  const address = { slideId, variantKey }
  if (!cdoc.hasVariant(address)) {
    cdoc.addVariant(slideId, variantKey, variant, origin)
    return
  }
  const { layers, ...fields } = variant
  const changes = changedFields(cdoc.getVariantMeta(slideId, variantKey), fields, storedVariantFields)
  if (Object.keys(changes).length) cdoc.updateVariantMeta(slideId, variantKey, changes, origin)
  const held = cdoc.getLayers(address)
  if (sameContent(held, layers)) return
  const heldById = new Map(held.map((layer) => [layer.id, layer]))
  // Equal layers keep the held record, so that only what differs is written and others' edits beside it stay.
  const wanted = layers.map((layer) => {
    const own = heldById.get(layer.id)
    return own && sameContent(own, layer) ? own : layer
  })
  cdoc.transact(() => writeLayerDiffToCollabDocument(cdoc, address, held, wanted), origin)
}

/** Brings one slide of the document to the store's form of it; a slide that the document lacks is inserted. */
function writeSlide(cdoc: DocumentEdits, slide: StoreSlide, index: number | undefined, origin?: EditOrigin): void {
  const wanted = storedSlide(slide)
  if (!cdoc.getSlideIds().includes(slide.id)) {
    cdoc.insertSlide(wanted, index, origin)
    return
  }
  const { id: _id, ...held } = cdoc.getSlideMeta(slide.id)
  const changes = changedFields<object>(held, withoutVariants(wanted), SLIDE_PASSTHROUGH_FIELDS)
  if (Object.keys(changes).length) cdoc.updateSlideMeta(slide.id, changes, origin)
  for (const [key, variant] of Object.entries(wanted.variants)) writeVariant(cdoc, slide.id, key, variant, origin)
}

/** Repeats a changed variant. A document that lacks the slide gets it whole: its next edit would throw otherwise. */
export function mirrorVariant(get: EditorGet, slide: StoreSlide, key: VariantKey, origin?: EditOrigin): void {
  const cdoc = documentOf(get, slide)
  const variant = cdoc && storedSlide({ ...slide, variants: { [key]: slide.variants[key]! } }).variants[key]
  if (!variant) return
  const from = origin ?? originFor(get())
  if (cdoc.getSlideIds().includes(slide.id)) writeVariant(cdoc, slide.id, key, variant, from)
  else cdoc.transact(() => writeSlide(cdoc, slide, undefined, from), from)
}

export function mirrorVariantRemoval(get: EditorGet, slide: StoreSlide, key: VariantKey): void {
  const cdoc = documentOf(get, slide)
  if (cdoc?.hasVariant({ slideId: slide.id, variantKey: key })) cdoc.removeVariant(slide.id, key, originFor(get()))
}

/** Repeats a slide's own fields and those variants that the document lacks or holds in another form. */
export function mirrorSlide(get: EditorGet, slide: StoreSlide): void {
  const cdoc = documentOf(get, slide)
  const origin = originFor(get())
  cdoc?.transact(() => writeSlide(cdoc, slide, undefined, origin), origin)
}

/**
 * Brings the document of a file to the store's slides: changed ones, removed ones and the order. Called after the
 * store holds the new list.
 */
export function mirrorFileSlides(
  get: EditorGet,
  fileId: string | null | undefined,
  changedIds: readonly string[],
  previous: readonly StoreSlide[] = [],
): void {
  const cdoc = fileId ? editorPorts.documents.get(fileId) : null
  if (!cdoc) return
  const state = get()
  const slides = state.slides.filter((slide) => fileIdOf(state, slide) === fileId)
  const present = new Set(slides.map((slide) => slide.id))
  const origin = originFor(state)
  cdoc.transact(() => {
    const held = new Set(cdoc.getSlideIds())
    const gone = changedIds.filter((id) => held.has(id) && !present.has(id))
    if (gone.length) cdoc.removeSlides(gone, origin)
    slides.forEach((slide, index) => {
      if (!changedIds.includes(slide.id)) return
      writeSlide(cdoc, slide, index, origin)
      const before = previous.find((one) => one.id === slide.id)
      for (const key of Object.keys(before?.variants ?? {}))
        if (!slide.variants[key]) cdoc.removeVariant(slide.id, key, origin)
    })
    cdoc.reorderSlides(
      slides.map((slide) => slide.id),
      origin,
    )
  }, origin)
}

export function mirrorFileFields(get: EditorGet, fields: Parameters<DocumentEdits['updateDocumentMeta']>[0]): void {
  const { activeFileId } = get()
  if (activeFileId) editorPorts.documents.get(activeFileId)?.updateDocumentMeta(fields, storeSyncOrigin)
}
