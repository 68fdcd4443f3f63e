import { command } from '../ui/commands/command.ts'

export default command({
  id: 'home:edit-layout',
  run({ getState }) {
    getState().setEditorMode('home')
    // Asking twice must not throw the changes away.
    if (!getState().homeEditingLayout) getState().homeToggleEditLayout()
  },
})
