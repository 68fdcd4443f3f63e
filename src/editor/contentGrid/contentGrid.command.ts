import { command } from '../../ui/commands/command.ts'

export default command({
  id: 'content-grid',
  title: 'Content Grid...',
  menuAfter: 'edit:find',
  when: ({ activeFileId, activeSlideId, editorMode }) =>
    activeFileId !== null && activeSlideId !== null && editorMode !== 'document',
  run({ getState }) {
    getState().saveCurrentLayersToVariant()
    getState().openContentGrid(getState().activeFileId!)
  },
})
