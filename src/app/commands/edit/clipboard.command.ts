import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { command, isOnCanvas } from '../command.ts'

const hasSelection = (state: EditorState) => isOnCanvas(state) && state.selectedLayerIds.length > 0

export default [
  command({ id: 'cut', inText: 'cut', when: hasSelection, run: ({ getState }) => getState().cutLayers() }),
  command({ id: 'copy', inText: 'copy', when: hasSelection, run: ({ getState }) => getState().copyLayers() }),
  command({
    id: 'paste',
    inText: 'paste',
    when: (state) => isOnCanvas(state) && state.clipboard.length > 0,
    run: ({ getState }) => getState().pasteLayers(),
  }),
]
