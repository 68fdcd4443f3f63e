import type { Layer } from '../../layers/layer.ts'
import { getLayerMediaSource } from '../../layers/layerMedia.ts'
import { idsWithDescendants, tierOf, zIndexAbove } from '../../layers/layerTree.ts'
import type { HeskFile, HeskSlide, StoreSlide } from '../../model/records.ts'
import { heskSlideToStoreSlide, storeSlideToHeskSlide } from '../../model/slideConversion.ts'
import { pickSlidePassthroughFields } from '../../model/slides.ts'
import { getPrimaryKey } from '../../model/variantKeys.ts'
import { forgetCollabDocument } from '../collabDocument/documentRegistry.ts'
import type { NewSlideVariant } from '../editorStore/slideSlice.ts'
import type { EditorGet } from '../editorStore/state.ts'
import { withFileMutation } from '../editorStore/withFileMutation.ts'
import { slidesOfFile } from '../saving/fileContent.ts'
import { inSlideOrder } from '../saving/openFileView.ts'
import { saveState } from '../saving/saveState.ts'
import { useEditorStore } from '../useEditorStore.ts'

/** Of either form: an edit keeps the records that it does not change. */
export type DeckSlide = HeskSlide | StoreSlide
export type DeckEdit = (deck: { slides: DeckSlide[] }) => { slides: DeckSlide[] } | null | undefined

const primaryLayers = (slide: DeckSlide) => {
  const { variants } = slide as StoreSlide
  return (variants[getPrimaryKey(slide)] ?? Object.values(variants)[0])?.layers ?? []
}

const ownFields = new Set(['id', 'order', 'variants', 'layers', 'fileId', 'createdAt', 'updatedAt'])
const changedFields = (known: StoreSlide, slide: DeckSlide): Partial<StoreSlide> =>
  Object.fromEntries(
    Object.entries(slide).filter(([key, value]) => !ownFields.has(key) && value !== known[key as keyof StoreSlide]),
  )

function applySlide(get: EditorGet, fileId: string, slide: DeckSlide, next: DeckSlide | undefined): void {
  const known = get().slides.find((one) => one.id === slide.id)
  const { variants } = slide as StoreSlide
  if (!known) {
    get().createSlide({
      ...pickSlidePassthroughFields(slide),
      name: slide.name,
      variants: variants as Record<string, NewSlideVariant>,
      slideId: slide.id,
      fileId,
      ...(next && { insertBeforeSlideId: next.id }),
      setActive: false,
    })
    return
  }
  const fields = changedFields(known, slide)
  if (known.variants !== variants) Object.assign(fields, { variants, layers: primaryLayers(slide) })
  if (!Object.keys(fields).length) return
  get().updateSlide(slide.id, fields)
  if (slide.id === get().activeSlideId) get().reloadWorkingCopy()
}

/** Applies an edit to the file that is open in the editor, as one step that undo takes back. */
export function applyDeckEditToOpenFile(get: EditorGet, fileId: string, edit: DeckEdit): boolean {
  if (get().activeSlideId) get().saveCurrentLayersToVariant()
  const before = inSlideOrder(slidesOfFile(get(), fileId))
  const slides = edit({ slides: before })?.slides
  if (!slides) return false
  withFileMutation(get, fileId, 'Edit presentation', () => {
    slides.forEach((slide, index) => applySlide(get, fileId, slide, slides[index + 1]))
    const kept = new Set(slides.map((slide) => slide.id))
    const gone = before.filter((slide) => !kept.has(slide.id)).map((slide) => slide.id)
    if (gone.length) get().deleteSlides(gone)
    // From the back, so that each finds the one that it stands before in its place.
    for (let index = slides.length - 2; index >= 0; index--) {
      const order = inSlideOrder(slidesOfFile(get(), fileId)).map((slide) => slide.id)
      const [id, next] = [slides[index]!.id, slides[index + 1]!.id]
      if (order.indexOf(id) + 1 !== order.indexOf(next)) get().moveSlideBefore(id, next)
    }
  })
  return true
}

/** Brings slides that the store holds of a file that is not open in line with an edit that goes to disk. */
export function applyDeckEditToStoreSlides(
  get: EditorGet,
  setSlides: (slides: StoreSlide[]) => void,
  fileId: string,
  edit: DeckEdit,
): void {
  const own = inSlideOrder(slidesOfFile(get(), fileId))
  const stored = own.map((slide) => storeSlideToHeskSlide(slide, { stripRuntime: false }))
  const origins = new Map<DeckSlide, StoreSlide>(stored.map((slide, index) => [slide, own[index]!]))
  const slides = edit({ slides: stored })?.slides
  if (!slides) return
  const next = slides.map((slide, order) => {
    const origin = origins.get(slide)
    if (origin) return origin.order === order ? origin : { ...origin, order }
    return { ...heskSlideToStoreSlide(structuredClone(slide) as HeskSlide, fileId, 'presentation'), order }
  })
  const all = get().slides
  const at = all.findIndex((slide) => slide.fileId === fileId)
  const others = all.filter((slide) => slide.fileId !== fileId)
  saveState.withoutMarks(() => setSlides(others.toSpliced(at, 0, ...next)))
  // Made anew from these slides when the file is opened again.
  forgetCollabDocument(fileId)
}
export const setStoreSlides = (slides: StoreSlide[]): void => useEditorStore.setState({ slides })

/** The largest picture or clip of the slide's first look that has one. */
function findMediaLayer(slide: HeskSlide): Layer | undefined {
  const variants = [slide.variants[getPrimaryKey(slide)], ...Object.values(slide.variants)]
  const media = variants
    .map((variant) => (variant?.layers ?? []).filter((layer) => !layer.text && getLayerMediaSource(layer)))
    .find(({ length }) => length)
  return media?.toSorted((a, b) => b.width * b.height - a.width * a.height)[0]
}

function pairKeys(
  source: HeskSlide,
  keys: readonly string[],
  target: HeskSlide | undefined,
): [from: string, to: string][] {
  const shared = keys.filter((key) => !target || target.variants[key])
  if (shared.length || !target) return shared.map((key) => [key, key])
  const [from, to] = [keys.find((key) => key === getPrimaryKey(source)) ?? keys[0], getPrimaryKey(target)]
  return from && target.variants[to] ? [[from, to]] : []
}

/** Takes a slide's picture or clip to a new slide after it, or onto another one. Null when nothing changes. */
export function moveMediaLayerToSlide(
  file: HeskFile,
  sourceSlideId: string,
  request: { newSlideId: string } | { slideId: string },
): HeskFile | null {
  const source = file.slides.find(({ id }) => id === sourceSlideId)
  const media = source && findMediaLayer(source)
  const target = 'slideId' in request ? file.slides.find(({ id }) => id === request.slideId) : undefined
  if (!source || !media || ('slideId' in request && (!target || target === source))) return null
  const keys = Object.keys(source.variants).filter((key) =>
    source.variants[key]!.layers.some(({ id }) => id === media.id),
  )
  const pairs = pairKeys(source, keys, target)
  if (!pairs.length) return null
  const left = { ...source, variants: { ...source.variants } }
  const variants = { ...target?.variants }
  for (const [from, to] of pairs) {
    const variant = source.variants[from]!
    const ids = idsWithDescendants(variant.layers, media.id)
    const moving = variant.layers.filter(({ id }) => ids.has(id))
    left.variants[from] = { ...variant, layers: variant.layers.filter(({ id }) => !ids.has(id)) }
    const host = target?.variants[to]
    const onTop = (layer: Layer) =>
      layer.id === media.id ? { ...layer, zIndex: zIndexAbove(host!.layers, tierOf(layer)) } : layer
    variants[to] = host ? { ...host, layers: [...host.layers, ...moving.map(onTop)] } : { ...variant, layers: moving }
  }
  if (!('newSlideId' in request))
    return {
      ...file,
      slides: file.slides.map((slide) =>
        slide === source ? left : slide === target ? { ...target, variants } : slide,
      ),
    }
  const { primaryLanguage, primaryFormatId } = source
  const made = {
    id: request.newSlideId,
    name: media.name || 'Media',
    order: 0,
    designRole: 'image',
    primaryLanguage,
    primaryFormatId,
    variants,
  }
  const slides = file.slides.flatMap((slide): HeskSlide[] => (slide === source ? [left, made] : [slide]))
  return { ...file, slides: slides.map((slide, order) => (slide.order === order ? slide : { ...slide, order })) }
}
