import { command } from '../../ui/commands/command.ts'
import { openQuickCreateWizard } from './quickCreateState.ts'

const kinds = {
  lyrics: 'Song',
  scripture: 'Scripture',
  announcement: 'Announcement',
  event: 'Event',
  'call-and-response': 'Call and Response',
  countdown: 'Countdown',
  scoreboard: 'Scoreboard',
  poll: 'Poll',
  trivia: 'Trivia Quiz',
  game: 'Crowd Game',
}

export default Object.entries(kinds).map(([type, label]) =>
  command({
    id: `quick-create:${type}`,
    title: `${label}...`,
    menuAfter: 'new-file:video',
    startsGroup: type === 'lyrics',
    run: () => openQuickCreateWizard({ type, into: 'new-file' }),
  }),
)
