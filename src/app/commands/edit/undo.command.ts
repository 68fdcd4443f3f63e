import { command } from '../../../ui/commands/command.ts'

export default [
  command({
    id: 'undo',
    inText: 'undo',
    when: (state) => !state.playlistOverlay && state.canUndo(),
    run: ({ getState }) => getState().undo(),
  }),
  command({
    id: 'redo',
    keys: ['Mod+Shift+Z', 'Mod+Y'],
    inText: 'redo',
    when: (state) => !state.playlistOverlay && state.canRedo(),
    run: ({ getState }) => getState().redo(),
  }),
]
