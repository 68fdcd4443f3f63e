import type { Point } from '../../fills/fill.ts'
import { nextZIndex } from '../../layers/factories.ts'
import { getLayerMediaSource } from '../../layers/layerMedia.ts'
import type { Layer } from '../../layers/layer.ts'
import type { Size } from '../../layers/mask.ts'
import {
  createBackgroundLayer,
  createMediaLayer,
  findBackgroundLayer,
  replaceLayerMedia,
  replaceMaskTextureSources,
  replaceMediaSources,
  withBackgroundLayer,
  withLayerOnTop,
  type SourceReplacement,
  type TextureUpgrade,
} from '../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { normalizeFormatId } from '../../model/canvasFormats.ts'
import { getVariantKey } from '../../model/variantKeys.ts'
import { getVariantLayers, withVariantLayers } from '../../model/variantLayers.ts'
import { findVariantKey, placeKey } from '../../model/variantPlaces.ts'
import { activePlace, getActiveCanvasSize } from './canvasSize.ts'
import { endLayerStep } from './layerSlice.ts'
import { writeSlides } from './slideWrites.ts'
import type { EditorGet, EditorSet, SliceCreator } from './state.ts'
import { withFileMutation } from './withFileMutation.ts'
import { diffLayerPatch, writeLayers, writeLayersQuietly } from './write.ts'

export interface MediaPlacement {
  media: PlaceableMedia
  naturalSize?: Size
  /** Where its middle shall lie; the slide's own middle when absent. */
  center?: Point
}
/** Pictures and videos on slides, the open one or another. */
export interface MediaActions {
  setSlideBackground(slideId: string, background: PlaceableMedia | { kind: 'gradient' }): void
  addForegroundMediaLayer(slideId: string, media: PlaceableMedia): void
  /** Each as large as it is, as far as the slide has room; one step for all. */
  placeMediaLayers(slideId: string, placements: readonly MediaPlacement[]): void
  /** Shows other media in the first layer that shows any. */
  swapSlidePicture(slideId: string, media: PlaceableMedia): void
  /** The same medium from another address. */
  upgradeSlideMediaSrc(slideId: string, fromSrc: string, toSrc: string): void
  applyMediaSrcUpgrades(replacements: SourceReplacement[]): void
  applyMaskTextureUpgrades(upgrades: TextureUpgrade[]): void
  /** One new slide for each medium, at the end of the file or before a slide. */
  insertSlidesWithMedia(place: { insertBeforeSlideId?: string } | null, media: readonly PlaceableMedia[]): string[]
}

interface OtherSlideEdit {
  /** Names the step for undo. */
  label: string
  change: (layers: Layer[], canvasSize: Size) => Layer[]
}
/** In the variant that the open format and language name, else the first. */
function changeOtherSlide(get: EditorGet, slideId: string, { label, change }: OtherSlideEdit): void {
  const slide = get().slides.find((one) => one.id === slideId)
  const key = slide && (findVariantKey(slide, placeKey(activePlace(get()))) ?? Object.keys(slide.variants)[0])
  if (!slide || !key) return
  const before = getVariantLayers(slide, key)
  const layers = change(before, slide.variants[key]!.canvasSize ?? getActiveCanvasSize(get()))
  if (layers === before) return
  withFileMutation(get, slide.fileId, label, () =>
    get().updateVariant(slideId, key, { layers, thumbnailDirty: true }, { clearStaleReformatStamp: true }),
  )
}

function setSlideBackground(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  paint: PlaceableMedia | { kind: 'gradient' },
): void {
  const create = (canvasSize: Size) => createBackgroundLayer({ ...paint, canvasSize })
  if (slideId !== get().activeSlideId) {
    const change = (layers: Layer[], size: Size) => withBackgroundLayer(layers, create(size))
    changeOtherSlide(get, slideId, { label: 'Set background', change })
    return
  }
  const background = create(getActiveCanvasSize(get()))
  const old = findBackgroundLayer(get().layers)
  if (old) {
    const { id: _id, zIndex: _depth, ...fields } = background
    // A picture's record must not outlive it below a video.
    get().updateLayer(old.id, { image: undefined, ...fields } as Partial<Layer>)
  } else writeLayers(set, get, { kind: 'insert', layer: background, index: 0 })
  endLayerStep(get, true)
}

function addForegroundMedia(get: EditorGet, slideId: string, media: PlaceableMedia): void {
  const create = (canvasSize: Size) => createMediaLayer({ media, canvasSize })
  if (slideId === get().activeSlideId) get().addLayer(create(getActiveCanvasSize(get())))
  else
    changeOtherSlide(get, slideId, {
      label: 'Add media',
      change: (layers, canvasSize) => withLayerOnTop(layers, create(canvasSize)),
    })
}

/** Shown whole: what is dropped near an edge moves in. */
function createPlacedLayer({ media, naturalSize, center }: MediaPlacement, canvasSize: Size, zIndex: number): Layer {
  const layer = createMediaLayer({ media, canvasSize, ...(naturalSize && { naturalSize }) })
  const { width, height } = layer
  const within = (start: number, room: number) => Math.round(Math.min(Math.max(start, 0), room))
  const place = center && {
    x: within(center.x - width / 2, canvasSize.width - width),
    y: within(center.y - height / 2, canvasSize.height - height),
  }
  const bounds = media.kind === 'image' && { originalBounds: { width, height }, cropOrigin: { x: 0, y: 0 } }
  return { ...layer, ...place, ...bounds, zIndex }
}
function placeMediaLayers(
  set: EditorSet,
  get: EditorGet,
  slideId: string,
  placements: readonly MediaPlacement[],
): void {
  if (!placements.length) return
  const create = (layers: readonly Layer[], canvasSize: Size) => {
    const first = nextZIndex(layers)
    return placements.map((placement, index) => createPlacedLayer(placement, canvasSize, first + index))
  }
  if (slideId !== get().activeSlideId) {
    const change = (layers: Layer[], canvasSize: Size) => [...layers, ...create(layers, canvasSize)]
    changeOtherSlide(get, slideId, { label: 'Add media', change })
    return
  }
  const added = create(get().layers, getActiveCanvasSize(get()))
  const changes = added.map((layer) => ({ kind: 'insert' as const, layer }))
  writeLayers(set, get, changes, { selectedLayerIds: added.map(({ id }) => id) })
  endLayerStep(get, true)
}

function swapSlidePicture(get: EditorGet, slideId: string, media: PlaceableMedia): void {
  const swap = (layers: readonly Layer[]) => {
    const target = layers.find((layer) => getLayerMediaSource(layer))
    const patch = target && diffLayerPatch(target, replaceLayerMedia(target, media))
    return patch && Object.keys(patch).length ? { target, patch } : null
  }
  if (slideId === get().activeSlideId) {
    const found = swap(get().layers)
    if (!found) return
    get().updateLayer(found.target.id, found.patch)
    endLayerStep(get, true)
    return
  }
  const change = (layers: Layer[]) => {
    const found = swap(layers)
    return found ? layers.map((one) => (one === found.target ? { ...one, ...found.patch } : one)) : layers
  }
  changeOtherSlide(get, slideId, { label: 'Change picture', change })
}

function upgradeOpenSlide(set: EditorSet, get: EditorGet, upgrade: (layers: Layer[]) => Layer[]): boolean {
  const { layers } = get()
  const next = upgrade(layers)
  if (next === layers) return false
  writeLayersQuietly(set, get, next)
  get().markCurrentThumbnailDirty()
  return true
}

/** In every variant: another format or language may be open by the time that the medium has come. */
function upgradeSlide(set: EditorSet, get: EditorGet, slideId: string, upgrade: (layers: Layer[]) => Layer[]): void {
  const slide = get().slides.find((one) => one.id === slideId)
  if (!slide) return
  const isOpen = slideId === get().activeSlideId
  const openKey = isOpen ? findVariantKey(slide, placeKey(activePlace(get()))) : null
  for (const key of Object.keys(slide.variants)) {
    const before = getVariantLayers(slide, key)
    const layers = key === openKey ? before : upgrade(before)
    if (layers !== before) get().updateVariant(slideId, key, { layers, thumbnailDirty: true })
  }
  if (isOpen) upgradeOpenSlide(set, get, upgrade)
}

/** In every variant of every slide. The open one is newest on the canvas and is saved from there. */
function upgradeEverywhere(set: EditorSet, get: EditorGet, upgrade: (layers: Layer[]) => Layer[]): void {
  const { slides, activeSlideId } = get()
  const changed = slides.flatMap((slide) => {
    const openKey = slide.id === activeSlideId ? findVariantKey(slide, placeKey(activePlace(get()))) : null
    const next = Object.keys(slide.variants).reduce((current, key) => {
      const layers = key === openKey ? null : getVariantLayers(current, key)
      const upgraded = layers && upgrade(layers)
      return upgraded && upgraded !== layers ? withVariantLayers(current, key, upgraded) : current
    }, slide)
    return next === slide ? [] : [next]
  })
  if (changed.length) writeSlides(set, get, changed)
  const isOpenChanged = upgradeOpenSlide(set, get, upgrade)
  if (changed.length || isOpenChanged) get().triggerAutoSave()
}

function insertSlidesWithMedia(get: EditorGet, before: string | undefined, media: readonly PlaceableMedia[]): string[] {
  if (!media.length) return []
  const { activeLanguageCode, activeFormatId, activeFileId } = get()
  const canvasSize = getActiveCanvasSize(get())
  const key = getVariantKey(activeLanguageCode, normalizeFormatId(activeFormatId), 'main')
  return withFileMutation(get, activeFileId, media.length > 1 ? 'Add slides' : 'Add slide', () =>
    media.map((medium, index) =>
      get().createSlide({
        ...(medium.name && { name: medium.name.replace(/\.[a-z0-9]{2,5}$/i, '') }),
        variants: { [key]: { canvasSize, layers: [createBackgroundLayer({ ...medium, canvasSize })] } },
        ...(before && { insertBeforeSlideId: before }),
        setActive: index === 0,
      }),
    ),
  )
}

/** A pack's medium stands there as its preview until the real one has come. */
function fetchIfPending(slideId: string, media: PlaceableMedia | { kind: 'gradient' }): void {
  if ('remotePending' in media && media.remotePending)
    void import('../media/remoteClipHydration.ts').then(({ hydrateRemoteClip }) => hydrateRemoteClip(media, slideId))
}

export const createMediaSlice: SliceCreator<MediaActions> = (set, get) => ({
  setSlideBackground(slideId, media) {
    setSlideBackground(set, get, slideId, media)
    fetchIfPending(slideId, media)
  },
  addForegroundMediaLayer(slideId, media) {
    addForegroundMedia(get, slideId, media)
    fetchIfPending(slideId, media)
  },
  placeMediaLayers(slideId, placements) {
    placeMediaLayers(set, get, slideId, placements)
    for (const { media } of placements) fetchIfPending(slideId, media)
  },
  swapSlidePicture(slideId, media) {
    swapSlidePicture(get, slideId, media)
    fetchIfPending(slideId, media)
  },
  upgradeSlideMediaSrc: (slideId, fromSrc, toSrc) =>
    upgradeSlide(set, get, slideId, (layers) => replaceMediaSources(layers, [{ fromSrc, toSrc }])),
  applyMediaSrcUpgrades: (replacements) =>
    upgradeEverywhere(set, get, (layers) => replaceMediaSources(layers, replacements)),
  applyMaskTextureUpgrades: (upgrades) =>
    upgradeEverywhere(set, get, (layers) => replaceMaskTextureSources(layers, upgrades).layers),
  insertSlidesWithMedia(place, media) {
    const slideIds = insertSlidesWithMedia(get, place?.insertBeforeSlideId, media)
    slideIds.forEach((slideId, index) => fetchIfPending(slideId, media[index]!))
    return slideIds
  },
})
