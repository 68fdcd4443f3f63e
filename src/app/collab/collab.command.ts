import { isLiveCollabEnabled } from '../../services/collabDocument/liveCollab.ts'
import { command } from '../../ui/commands/command.ts'
import { collabPanel } from './collabPanel.ts'

export default command({
  id: 'co-editing',
  title: 'Co-Editing…',
  menuAfter: 'open-live-preview',
  whileTyping: true,
  isThere: () => Boolean(globalThis.desktopAPI?.collab) && isLiveCollabEnabled(),
  run: () => collabPanel.toggle(),
})
