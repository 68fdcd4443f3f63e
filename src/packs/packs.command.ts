import { command } from '../ui/commands/command.ts'
import { projectFolder } from '../projects/projectFolder.ts'
import { hasHost } from '../services/app/hasHost.ts'
import { usePublisher } from './video/publisherState.ts'

export default [
  command({
    id: 'browse-packs',
    title: 'Browse Packs...',
    menuAfter: 'open-project-browser',
    run: ({ getState }) => getState().setEditorMode('packs'),
  }),
  command({
    id: 'submit',
    when: (state) => state.activeSlideId !== null && projectFolder().project !== null,
    run: ({ getState }) => getState().openSubmitModal(),
  }),
  command({ id: 'publish-video-pack', isThere: hasHost, run: () => usePublisher.setState({ isOpen: true }) }),
]
