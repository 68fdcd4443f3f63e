import type { Layer } from '../../layers/layer.ts'
import type { StoreSlide, StoreVariant } from '../../model/records.ts'
import { withVariantLayers } from '../../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { activePlace, formatSize } from './canvasSize.ts'
import { lookOf } from './formatVariants.ts'
import { writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { removeVariants } from './variantRemoval.ts'
import { withFileMutation } from './withFileMutation.ts'

/** Alternatives of the open slide, inside its language and format. "main" is always there. */
export interface SnapshotActions {
  /** Copies what is on the canvas and goes on in the copy. Answers its id. */
  createSnapshotInVariant(name: string): string
  deleteSnapshotFromVariant(snapshotId: string): void
  renameSnapshotInVariant(snapshotId: string, name: string): void
}

const activeSlide = (get: EditorGet): StoreSlide | undefined =>
  get().slides.find((slide) => slide.id === get().activeSlideId)
const keyOf = (get: EditorGet, slide: StoreSlide, snapshotId: string) =>
  findVariantKey(slide, placeKey({ ...activePlace(get()), snapshotId }))

/** Names in other scripts leave no letters: a number keeps them apart. */
function snapshotIdFor(get: EditorGet, slide: StoreSlide, name: string): string {
  const id = name
    .toLowerCase()
    .replace(/\s+/g, '_')
    .replace(/[^a-z0-9_]/g, '')
  const isFree = (candidate: string) => {
    const key = keyOf(get, slide, candidate)
    return !key || slide.variants[key]!.snapshotName === name
  }
  let free = id
  for (let number = 2; !isFree(free); number++) free = `${id}_${number}`
  return free
}

function createSnapshot(set: EditorSet, get: EditorGet, name: string): string {
  get().saveCurrentLayersToVariant()
  const slide = activeSlide(get)
  if (!slide) return ''
  const snapshotId = snapshotIdFor(get, slide, name)
  const place = { ...activePlace(get()), snapshotId }
  const source = slide.variants[keyOf(get, slide, get().activeSnapshotId_v2) ?? '']
  const layers = structuredClone(get().layers) as Layer[]
  const variant: StoreVariant = {
    ...place,
    snapshotName: name,
    layers,
    canvasSize: { ...(source?.canvasSize ?? formatSize(get(), place.formatId)) },
    ...lookOf(source),
    createdAt: Date.now(),
  }
  const key = keyOf(get, slide, snapshotId) ?? placeKey(place)
  withFileMutation(get, get().activeFileId, 'Create snapshot', () => {
    const next = { ...slide, variants: { ...slide.variants, [key]: variant } }
    writeSlides(set, get, [withVariantLayers(next, key, layers)])
    get().loadVariantLayers(slide.id, place.languageCode, place.formatId, snapshotId)
  })
  get().triggerAutoSave()
  return snapshotId
}

function deleteSnapshot(set: EditorSet, get: EditorGet, snapshotId: string): void {
  const slide = activeSlide(get)
  const key = slide && keyOf(get, slide, snapshotId)
  if (snapshotId === 'main' || !key) return
  removeVariants(set, get, {
    label: 'Delete snapshot',
    slideId: slide.id,
    isGone: (place) => findVariantKey({ variants: { [key]: slide.variants[key]! } }, placeKey(place)) !== null,
    successorOf: (place) => ({ ...place, snapshotId: 'main' }),
    relay: () => ({ snapshotName: 'Main' }),
  })
}

export const createSnapshotSlice: SliceCreator<SnapshotActions> = (set, get) => ({
  createSnapshotInVariant: (name) => createSnapshot(set, get, name),
  deleteSnapshotFromVariant: (snapshotId) => deleteSnapshot(set, get, snapshotId),
  renameSnapshotInVariant: (snapshotId, snapshotName) => {
    const slide = activeSlide(get)
    const key = slide && keyOf(get, slide, snapshotId)
    if (key) get().updateVariant(slide.id, key, { snapshotName })
  },
})
