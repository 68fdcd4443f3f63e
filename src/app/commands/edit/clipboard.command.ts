import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { createLayerTree } from '../../../layers/layerTree.ts'
import { command, isOnCanvas } from '../../../ui/commands/command.ts'
import { pastePicture, readPictureMark } from './pastePicture.ts'

const hasSelection = (state: EditorState) => isOnCanvas(state) && state.selectedLayerIds.length > 0

/** What another program had copied before the layers were. Whatever it copies later is meant by the next "paste". */
let pictureBefore: Promise<string | null> = Promise.resolve(null)
let hasLeftSince = false
globalThis.addEventListener?.('blur', () => {
  hasLeftSince = true
})
function noteCopy(): void {
  hasLeftSince = false
  pictureBefore = readPictureMark()
}

async function paste(getState: () => EditorState): Promise<void> {
  if (!getState().clipboard.length) return pastePicture(getState)
  if (!hasLeftSince) return getState().pasteLayers()
  const [now, before] = await Promise.all([readPictureMark(), pictureBefore])
  if (now && now !== before) return pastePicture(getState)
  getState().pasteLayers()
}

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
      noteCopy()
    },
  }),
  command({
    id: 'copy',
    inText: 'copy',
    when: hasSelection,
    run: ({ getState }) => {
      getState().copyLayers()
      noteCopy()
    },
  }),
  command({
    id: 'paste',
    inText: 'paste',
    when: (state) => isOnCanvas(state) && state.activeSlideId !== null,
    run: ({ getState }) => paste(getState),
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
