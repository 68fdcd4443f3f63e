import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { parseVariantKey, type VariantKeyParts } from '../../model/variantKeys.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { activePlace } from './canvasSize.ts'
import { mirrorFileLists, type FileLists } from './fileLists.ts'
import { slidesOfActiveFile, writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, EditorState } from './state.ts'
import { withFileMutation } from './withFileMutation.ts'
import { enterVariant } from './workingCopy.ts'

export interface VariantRemoval {
  /** Names the step for undo. */
  label: string
  /** Else every slide of the open file. */
  slideId?: string
  isGone: (place: VariantKeyParts) => boolean
  /** Where to go from a place that goes. */
  successorOf: (place: VariantKeyParts) => VariantKeyParts
  /** What a variant looks like at its successor's place. */
  relay?: (variant: StoreVariant, layers: Layer[]) => Partial<StoreVariant>
  lists?: Partial<FileLists>
  /** What else changes in a slide. */
  alsoChange?: (slide: StoreSlide) => StoreSlide
}

const placesOf = (slide: StoreSlide) =>
  Object.keys(slide.variants).flatMap((key) => {
    const place = parseVariantKey(key)
    return place ? [{ key, place }] : []
  })

/** Copies where nothing would be left, of a slide or of its words in one language, and of what is open. */
function withRefuges(slide: StoreSlide, removal: VariantRemoval, open: VariantKeyParts | null): StoreSlide {
  const places = placesOf(slide)
  const kept = places.filter(({ place }) => !removal.isGone(place))
  const openKey = open && findVariantKey(slide, placeKey(open))
  let next = slide
  for (const { key, place } of places.filter((one) => !kept.includes(one))) {
    const successor = removal.successorOf(place)
    const staysInLanguage = successor.languageCode === place.languageCode
    const hasOthers = kept.some((one) => !staysInLanguage || one.place.languageCode === place.languageCode)
    const isNeeded = key === openKey || !hasOthers
    if (!isNeeded || findVariantKey(next, placeKey(successor))) continue
    const layers = structuredClone(getVariantLayers(slide, key)) as Layer[]
    const variant = { ...slide.variants[key]!, layers, ...successor, createdAt: Date.now(), thumbnailDirty: true }
    const made: StoreVariant = { ...variant, ...removal.relay?.(variant, layers) }
    const withVariant = { ...next, variants: { ...next.variants, [placeKey(successor)]: made } }
    next = withVariantLayers(withVariant, placeKey(successor), made.layers)
  }
  return next
}

function withoutGone(slide: StoreSlide, { isGone, alsoChange }: VariantRemoval): StoreSlide {
  const gone = placesOf(slide).filter(({ place }) => isGone(place))
  const keys = new Set(gone.map(({ key }) => key))
  const variants = Object.fromEntries(Object.entries(slide.variants).filter(([key]) => !keys.has(key)))
  const next = keys.size ? { ...slide, variants } : slide
  return alsoChange?.(next) ?? next
}

const changedBy = (slides: readonly StoreSlide[], change: (slide: StoreSlide) => StoreSlide) =>
  slides.flatMap((slide) => {
    const next = change(slide)
    return next === slide ? [] : [next]
  })

/** First to a place that stays, without saving into the one that goes. */
function leaveGonePlace(set: EditorSet, get: EditorGet, { isGone, successorOf }: VariantRemoval): void {
  const { activeSlideId: slideId } = get()
  const place = activePlace(get())
  if (!isGone(place)) return
  const next = successorOf(place)
  if (slideId) enterVariant(set, get, { slideId, ...next }, { setAddress: true })
  else set({ activeLanguageCode: next.languageCode, activeFormatId: next.formatId, activeSnapshotId_v2: 'main' })
}

/** Takes variants out of slides, as one step that undo takes back. No slide loses its last one. */
export function removeVariants(set: EditorSet, get: EditorGet, removal: VariantRemoval): void {
  const { slideId, lists } = removal
  const concerned = (state: EditorState) =>
    slideId ? state.slides.filter((slide) => slide.id === slideId) : slidesOfActiveFile(state)
  const isAnyGone = concerned(get()).some((slide) => placesOf(slide).some(({ place }) => removal.isGone(place)))
  if (!isAnyGone && !lists) return
  get().saveCurrentLayersToVariant()
  const fileId = slideId ? concerned(get())[0]?.fileId : get().activeFileId
  withFileMutation(get, fileId, removal.label, () => {
    const { activeSlideId } = get()
    const openPlace = activePlace(get())
    const refuges = changedBy(concerned(get()), (slide) =>
      withRefuges(slide, removal, slide.id === activeSlideId ? openPlace : null),
    )
    if (refuges.length) writeSlides(set, get, refuges)
    if (!slideId || slideId === activeSlideId) leaveGonePlace(set, get, removal)
    const changed = changedBy(concerned(get()), (slide) => withoutGone(slide, removal))
    if (!changed.length && !lists) return
    writeSlides(set, get, changed, lists)
    if (lists) mirrorFileLists(get)
    if (removal.alsoChange && changed.some((slide) => slide.id === activeSlideId)) get().reloadWorkingCopy()
  })
  get().triggerAutoSave()
}
