import type { ChangeEvent } from 'react'
import { getLayerFills } from '../../layers/fillLists.ts'
import type { Layer } from '../../layers/layer.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { AssetService } from '../../services/projectFolder/assets/AssetService.ts'
import { replaceLayerMedia } from '../../services/projectFolder/assets/mediaLayers.ts'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import {
  importDroppedMediaFile,
  resolveMediaForPlacement,
  type MediaDragItem,
} from '../../services/projectFolder/assets/readDroppedMedia.ts'
import { getCurrentProjectService } from '../../services/projectFolder/project/ProjectService.ts'
import { diffLayerPatch } from '../editorStore/write.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { hydrateRemoteClip } from './remoteClipHydration.ts'

/** "auto": into the selected layer where that shows media, else as a new layer. */
export type PlacementMode = 'auto' | 'layer' | 'background' | 'replace'
export type PlacementOutcome = 'none' | 'apply' | 'background' | 'layer'

const { getState } = useEditorStore

const showsMedia = (layer: Layer) =>
  layer.type === 'image' || getLayerFills(layer).some(({ type }) => type === 'image' || type === 'video')
/** The record of an image layer holds no clip. */
const takes = (layer: Layer, { kind }: PlaceableMedia) =>
  !layer.locked && (layer.type === 'image' ? kind === 'image' : ['shape', 'vector', 'text'].includes(layer.type))
const selectedLayers = () => getState().layers.filter(({ id }) => getState().selectedLayerIds.includes(id))

/** A layer that nobody named is called after the file that it shows. */
const named = (layer: Layer, { name }: PlaceableMedia) =>
  name && /\.\w{2,4}$/.test(layer.name) ? { ...layer, name } : layer

/** One step for undo. Answers the layers that changed. */
export function applyMediaToSelectedLayers(media: PlaceableMedia): string[] {
  const changes = selectedLayers()
    .filter((layer) => takes(layer, media))
    .map((layer) => ({ id: layer.id, patch: diffLayerPatch(layer, named(replaceLayerMedia(layer, media), media)) }))
    .filter(({ patch }) => Object.keys(patch).length > 0)
  for (const { id, patch } of changes) getState().updateLayer(id, patch)
  if (changes.length) getState().pushHistory()
  return changes.map(({ id }) => id)
}

/** False, with nothing done, unless one layer is selected that shows media; with `anyLayer`, unless one can show them. */
export function replaceSelectedMedia(slideId: string, media: PlaceableMedia, { anyLayer = false } = {}): boolean {
  const selected = getState().activeSlideId === slideId ? selectedLayers() : []
  const isMeant = anyLayer || (selected.length === 1 && showsMedia(selected[0]!))
  if (!isMeant || !selected.some((layer) => takes(layer, media))) return false
  applyMediaToSelectedLayers(media)
  void hydrateRemoteClip(media, slideId)
  return true
}

async function place(slideId: string, media: PlaceableMedia, mode: PlacementMode, assets: AssetService | null) {
  const naturalSize = media.assetHash && (await assets?.getAssetEntry(media.assetHash))?.dimensions
  if ((mode === 'replace' || mode === 'auto') && replaceSelectedMedia(slideId, media, { anyLayer: mode === 'replace' }))
    return 'apply'
  if (mode === 'background') getState().setSlideBackground(slideId, media)
  else getState().placeMediaLayers(slideId, [{ media, ...(naturalSize && { naturalSize }) }])
  return mode === 'background' ? 'background' : 'layer'
}

/** Puts an item of the program's own lists on the slide that is open now, and says what became of it. */
export async function addMediaToOpenSlide(
  item: MediaDragItem,
  mode: PlacementMode,
  assets: AssetService | null,
): Promise<PlacementOutcome> {
  const slideId = getState().activeSlideId
  const isThere = () => getState().slides.some(({ id }) => id === slideId)
  // Not before: it would be copied into the project for nothing.
  const media = isThere() ? await resolveMediaForPlacement(item, assets).catch(() => null) : null
  if (!slideId || !media || !isThere()) {
    toastService.error(
      isThere() ? `Couldn't load "${item.name || 'that media'}".` : 'Open a slide to add this media to.',
    )
    return 'none'
  }
  const outcome = await place(slideId, media, mode, assets)
  const name = media.name || 'Media'
  const said = {
    apply: `Replaced the selected layer with "${name}"`,
    background: `"${name}" is now the slide background`,
    layer: `Added "${name}" to the slide`,
  }
  toastService.success(said[outcome])
  return outcome
}

/** For a file field: the picture or clip becomes a slide that it fills. */
export async function addMediaFileAsSlide({ target }: Pick<ChangeEvent<HTMLInputElement>, 'target'>): Promise<void> {
  const file = target.files?.[0]
  if (!file) return
  // Else the same file could not be picked again.
  target.value = ''
  const media = await importDroppedMediaFile(file, getCurrentProjectService()?.assetService ?? null)
  if (!media) return
  const state = useEditorStore.getState()
  if (!state.slidesEnabled) state.enableSlidesSystem()
  state.insertSlidesWithMedia(null, [{ ...media, name: `Media - ${file.name}` }])
  toastService.success(`Added "${file.name}" as a new slide`)
}
