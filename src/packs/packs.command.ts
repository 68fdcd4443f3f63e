import { command } from '../app/index.ts'

export default [
  command({
    id: 'browse-packs',
    title: 'Browse Packs...',
    menuAfter: 'open-project-browser',
    run: ({ getState }) => getState().setEditorMode('packs'),
  }),
]
