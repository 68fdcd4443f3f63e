import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { command, isOnCanvas } from '../../../ui/commands/command.ts'
import { pastePicture } from './pastePicture.ts'

const hasSelection = (state: EditorState) => isOnCanvas(state) && state.selectedLayerIds.length > 0

export default [
  command({ id: 'cut', inText: 'cut', when: hasSelection, run: ({ getState }) => getState().cutLayers() }),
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
