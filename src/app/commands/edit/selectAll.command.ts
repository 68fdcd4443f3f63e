import { command, isOnCanvas } from '../../../ui/commands/command.ts'

export default command({
  id: 'select-all',
  inText: 'selectAll',
  when: (state) => isOnCanvas(state) && state.layers.length > 0,
  run: ({ getState }) => getState().selectAllLayers(),
})
