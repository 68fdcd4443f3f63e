import { command, isOnCanvas, type Command } from '../../../ui/commands/command.ts'
import type { EditorState } from '../../../hooks/editorStore/state.ts'
import { findImageBearingSlot } from '../../../layers/imagePlacement.ts'
import type { Layer } from '../../../layers/layer.ts'
import { alignSelectedLayers } from '../align.ts'

const hasSelection = (state: EditorState) => isOnCanvas(state) && state.selectedLayerIds.length > 0
const firstChosen = (state: EditorState) => state.layers.find(({ id }) => id === state.selectedLayerIds[0])

const onSelection = (id: string, title: string, change: (state: EditorState) => void, keys?: string): Command =>
  command({
    id,
    title,
    menuAfter: 'edit:arrange',
    ...(keys && { keys }),
    when: hasSelection,
    run: ({ getState }) => change(getState()),
  })

/** Each chosen layer by itself: they keep their order where they pass the same neighbours. */
const each = (name: 'bringForward' | 'sendBackward' | 'bringToFront' | 'sendToBack') => (state: EditorState) => {
  const stack = state.layers
    .filter(({ id }) => state.selectedLayerIds.includes(id))
    .toSorted((a, b) => a.zIndex - b.zIndex)
  // Else the first to move would be overtaken by the next.
  const order = name === 'bringForward' || name === 'sendToBack' ? stack.toReversed() : stack
  for (const { id } of order) state[name](id)
}

/** Of a layer that shows a picture. */
const pictureModes = [
  {
    id: 'crop-picture',
    title: 'Crop Picture',
    enter: (state: EditorState, { id }: Layer) => state.enterActiveMode('crop', id),
  },
  {
    id: 'place-picture',
    title: 'Move Picture inside Its Box',
    enter(state: EditorState, layer: Layer) {
      const slot = findImageBearingSlot(layer)
      if (slot?.kind !== 'fills') return void state.enterFillEditModeLegacy(layer.id)
      state.enterFillEditMode(layer.id, slot.index, layer[slot.bag]!.fills![slot.index]!.id)
    },
  },
]

export default [
  onSelection('bring-to-front', 'Bring to Front', each('bringToFront'), 'Mod+Shift+]'),
  onSelection('bring-forward', 'Bring Forward', each('bringForward'), 'Mod+]'),
  onSelection('send-backward', 'Send Backward', each('sendBackward'), 'Mod+['),
  onSelection('send-to-back', 'Send to Back', each('sendToBack'), 'Mod+Shift+['),
  onSelection('flip-horizontal', 'Flip Horizontal', (state) => state.flipLayers('horizontal'), 'Mod+Shift+H'),
  // Its keys also paste a slide: the canvas tells the two apart.
  onSelection('flip-vertical', 'Flip Vertical', (state) => state.flipLayers('vertical')),
  // Several at once have a bar of their own.
  ...(['center', 'middle'] as const).map((edge) =>
    command({
      id: `align-${edge}`,
      title: edge === 'center' ? 'Align Center' : 'Align Middle',
      menuAfter: 'edit:arrange',
      when: (state) => isOnCanvas(state) && state.selectedLayerIds.length === 1,
      run: () => alignSelectedLayers(edge),
    }),
  ),
  command({
    id: 'group',
    title: 'Group',
    keys: 'Mod+G',
    menuAfter: 'edit:layers',
    when: (state) => isOnCanvas(state) && state.selectedLayerIds.length > 1,
    run: ({ getState }) => getState().groupLayers(),
  }),
  command({
    id: 'ungroup',
    title: 'Ungroup',
    keys: 'Mod+Shift+G',
    menuAfter: 'edit:layers',
    when: (state) => isOnCanvas(state) && firstChosen(state)?.type === 'group',
    run: ({ getState }) => getState().ungroupLayers(getState().selectedLayerIds[0]!),
  }),
  ...pictureModes.map(({ id, title, enter }) =>
    command({
      id,
      title,
      menuAfter: 'edit:picture',
      when: (state) => {
        const layer = isOnCanvas(state) ? firstChosen(state) : undefined
        return layer !== undefined && !layer.locked && findImageBearingSlot(layer) !== null
      },
      run: ({ getState }) => enter(getState(), firstChosen(getState())!),
    }),
  ),
  command({
    id: 'lock',
    title: 'Lock',
    menuAfter: 'edit:layers',
    when: hasSelection,
    run: ({ getState }) => {
      const state = getState()
      // Several at once may not touch the lock.
      for (const id of state.selectedLayerIds) state.updateLayer(id, { locked: true })
      state.pushHistory(true)
      state.deselectAll()
    },
  }),
]
