import { command } from '../command.ts'

export default [
  command({ id: 'undo', inText: 'undo', run: ({ getState }) => getState().undo() }),
  command({ id: 'redo', keys: ['Mod+Shift+Z', 'Mod+Y'], inText: 'redo', run: ({ getState }) => getState().redo() }),
]
