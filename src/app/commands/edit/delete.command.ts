import { confirmCascadeDelete } from '../../../hooks/confirmCascadeDelete.ts'
import { command, isOnCanvas } from '../../../ui/commands/command.ts'

export default command({
  id: 'delete',
  keys: ['Delete', 'Backspace'],
  inText: 'delete',
  when: (state) => isOnCanvas(state) && state.selectedLayerIds.length > 0,
  run: ({ getState }) => {
    const { selectedLayerIds, layers } = getState()
    return confirmCascadeDelete(selectedLayerIds, layers, (ids) => getState().deleteLayers(ids))
  },
})
