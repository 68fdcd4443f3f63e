import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { createLayerTree } from '../../../layers/layerTree.ts'
import { command, isOnCanvas } from '../../../ui/commands/command.ts'
import { pastePicture } from './pastePicture.ts'

const hasSelection = (state: EditorState) => isOnCanvas(state) && state.selectedLayerIds.length > 0

export default [
  command({
    id: 'cut',
    inText: 'cut',
    when: hasSelection,
    // A press on the canvas chooses a group without what it holds.
    run: ({ getState }) => {
      const { layers, selectedLayerIds } = getState()
      const below = createLayerTree(layers).descendantsOf(selectedLayerIds)
      getState().cutLayers([...selectedLayerIds, ...below.map(({ id }) => id)])
    },
  }),
  command({ id: 'copy', inText: 'copy', when: hasSelection, run: ({ getState }) => getState().copyLayers() }),
  command({
    id: 'paste',
    inText: 'paste',
    when: (state) => isOnCanvas(state) && state.activeSlideId !== null,
    run: ({ getState }) => (getState().clipboard.length ? getState().pasteLayers() : pastePicture(getState)),
  }),
  command({
    id: 'duplicate',
    title: 'Duplicate',
    keys: 'Mod+D',
    menuAfter: 'paste',
    when: hasSelection,
    run: ({ getState }) => getState().duplicateLayers(),
  }),
]
