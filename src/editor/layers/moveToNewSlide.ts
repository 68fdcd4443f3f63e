import { getActiveCanvasSize } from '../../hooks/editorStore/canvasSize.ts'
import { withFileMutation } from '../../hooks/editorStore/withFileMutation.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { Layer } from '../../layers/layer.ts'
import { createLayerTree, listOutermost } from '../../layers/layerTree.ts'
import { placesKeptIn } from './keepPlace.ts'

const { getState } = useEditorStore

/** What lay in a frame that stays behind keeps its place on the slide. */
function withoutHolders(layers: readonly Layer[], moved: readonly Layer[]): Layer[] {
  const roots = listOutermost(
    createLayerTree(layers),
    moved.map(({ id }) => id),
  ).map(({ id }) => id)
  const places = new Map(placesKeptIn(layers, roots, undefined).map(({ id, changes }) => [id, changes]))
  return moved.map(({ parentId, ...layer }) => ({
    ...layer,
    ...(parentId && !roots.includes(layer.id) && { parentId }),
    ...places.get(layer.id),
  }))
}

/** Takes the chosen layers, with everything in them, off this slide and puts them on a new one, which opens. */
export function moveLayersToNewSlide(): void {
  const state = getState()
  const { layers, selectedLayerIds, activeSlideId, activeFileId } = state
  const below = createLayerTree(layers).descendantsOf(selectedLayerIds)
  const moved = layers.filter((layer) => selectedLayerIds.includes(layer.id) || below.includes(layer))
  const variantKey = state.getCurrentVariantKey()
  if (!activeSlideId || !variantKey || !moved.length) return
  const canvasSize = getActiveCanvasSize(state)
  const { fileType } = state.slides.find(({ id }) => id === activeSlideId)!
  withFileMutation(getState, activeFileId, 'Move to new slide', () => {
    state.setLayers(layers.filter((layer) => !moved.includes(layer)))
    state.createSlide({
      variants: { [variantKey]: { layers: withoutHolders(layers, moved), canvasSize } },
      ...(activeFileId && { fileId: activeFileId }),
      ...(fileType && { fileType }),
    })
    getState().deselectAll()
  })
}
