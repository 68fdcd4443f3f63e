import { command, isOnCanvas } from '../command.ts'

export default command({
  id: 'select-all',
  inText: 'selectAll',
  when: (state) => isOnCanvas(state) && state.layers.length > 0,
  run: ({ getState }) => getState().selectAllLayers(),
})
