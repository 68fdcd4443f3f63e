import { command } from '../../app/index.ts'

export default command({
  id: 'content-grid',
  title: 'Content Grid...',
  menuAfter: 'select-all',
  startsGroup: true,
  when: ({ activeFileId, activeSlideId, editorMode }) =>
    activeFileId !== null && activeSlideId !== null && editorMode !== 'document',
  run({ getState }) {
    getState().saveCurrentLayersToVariant()
    getState().openContentGrid(getState().activeFileId!)
  },
})
