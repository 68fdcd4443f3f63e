import { ownControlPage } from '../hooks/editorStore/controlPagesSlice.ts'
import { command } from '../ui/commands/command.ts'

export default command({
  id: 'control-edit-layout',
  when: (state) => state.editorMode === 'control',
  disabledReason: (state) =>
    ownControlPage(state) ? null : 'Add a page of your own first: the console has a fixed layout.',
  // Asking twice must not throw the changes away.
  run: ({ getState }) => getState().ctrlLayoutDraft ?? getState().ctrlToggleEditLayout(),
})
