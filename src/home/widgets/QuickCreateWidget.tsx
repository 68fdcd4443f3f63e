import CalendarMonthOutlined from '@mui/icons-material/CalendarMonthOutlined'
import CampaignOutlined from '@mui/icons-material/CampaignOutlined'
import CollectionsOutlined from '@mui/icons-material/CollectionsOutlined'
import CreateNewFolderOutlined from '@mui/icons-material/CreateNewFolderOutlined'
import EventOutlined from '@mui/icons-material/EventOutlined'
import ForumOutlined from '@mui/icons-material/ForumOutlined'
import InsertDriveFileOutlined from '@mui/icons-material/InsertDriveFileOutlined'
import MenuBookOutlined from '@mui/icons-material/MenuBookOutlined'
import MovieOutlined from '@mui/icons-material/MovieOutlined'
import MusicNoteOutlined from '@mui/icons-material/MusicNoteOutlined'
import NoteAddOutlined from '@mui/icons-material/NoteAddOutlined'
import PollOutlined from '@mui/icons-material/PollOutlined'
import QuizOutlined from '@mui/icons-material/QuizOutlined'
import SportsEsportsOutlined from '@mui/icons-material/SportsEsportsOutlined'
import TimerOutlined from '@mui/icons-material/TimerOutlined'
import PaletteOutlined from '@mui/icons-material/PaletteOutlined'
import QueueMusic from '@mui/icons-material/QueueMusic'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Typography from '@mui/material/Typography'
import { findCommand, runCommand } from '../../ui/commands/registry.ts'
import type { WidgetConfig } from '../../hooks/home/layoutTree.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { focusLook, WidgetBody, type WidgetProps } from './widgetParts.tsx'

/** Each runs a command. Slides from a few details first, then files and projects. */
const cards = (
  [
    ['song', 'quick-create:lyrics', MusicNoteOutlined, 'Song', 'Lyrics or chords'],
    ['scripture', 'quick-create:scripture', MenuBookOutlined, 'Scripture', 'Find a passage'],
    ['announcement', 'quick-create:announcement', CampaignOutlined, 'Announcement', 'News for all'],
    ['event', 'quick-create:event', EventOutlined, 'Event', 'When and where'],
    ['reading', 'quick-create:call-and-response', ForumOutlined, 'Reading', 'Call and response'],
    ['poll', 'quick-create:poll', PollOutlined, 'Poll', 'Ask the room'],
    ['trivia', 'quick-create:trivia', QuizOutlined, 'Quiz', 'Play for points'],
    ['game', 'quick-create:game', SportsEsportsOutlined, 'Game', 'Played on phones'],
    ['countdown', 'quick-create:countdown', TimerOutlined, 'Countdown', 'Until it begins'],
    ['playlist', 'new-playlist:hesk', QueueMusic, 'Service', 'As a playlist'],
    ['video', 'new-video', MovieOutlined, 'Video', 'Cut clips together'],
    ['file', 'new-file', NoteAddOutlined, 'New file', 'Design it yourself'],
    ['project', 'new-project', CreateNewFolderOutlined, 'New project', 'A series or a day'],
    ['brand-kit', 'brand-kit', PaletteOutlined, 'Brand kit', 'Logo and colors'],
    ['open-file', 'open-file', InsertDriveFileOutlined, 'Open a file', 'One sent to you'],
    ['packs', 'browse-packs', CollectionsOutlined, 'Browse packs', 'Ready designs'],
    ['calendar', 'calendar', CalendarMonthOutlined, 'Calendar', 'What comes when'],
  ] as const
).map(([id, command, Icon, label, text]) => ({ id: id as string, command, Icon, label, text }))

/** Without settings: all that are offered. */
export function useQuickCreateCards({ cards: chosen }: WidgetConfig = {}) {
  const isTimelineOn = useEditorStore((state) => state.timelineEditModeEnabled)
  return cards
    .filter(({ id, command }) => findCommand(command) && (id !== 'video' || isTimelineOn))
    .filter(({ id }) => !Array.isArray(chosen) || chosen.includes(id))
}

const gridLook = {
  flex: 1,
  display: 'grid',
  // Eight in a row, as long as their words fit.
  gridTemplateColumns: 'repeat(auto-fill, minmax(max(112px, 100% / 8 - 8px), 1fr))',
  gridAutoRows: 'minmax(68px, 1fr)',
  gap: 1,
  px: 1,
}
const cardLook = {
  flexDirection: 'column',
  px: 0.5,
  bgcolor: 'var(--bg-paper)',
  border: '1px solid var(--border-default)',
  borderRadius: 'var(--radius-lg)',
  '&:hover': { bgcolor: 'var(--bg-elevated)', borderColor: 'var(--border-strong)' },
  ...focusLook,
}

export function QuickCreateWidget({ config }: WidgetProps) {
  return (
    <WidgetBody title="Quick Create">
      <Box sx={gridLook}>
        {useQuickCreateCards(config).map(({ id, command, Icon, label, text }) => (
          <ButtonBase
            key={id}
            aria-label={label}
            aria-description={text}
            onClick={() => void runCommand(command)}
            sx={cardLook}
          >
            <Icon sx={{ fontSize: 'clamp(22px, 3.6vh, 34px)', mb: '0.4vh', color: 'var(--accent-main)' }} />
            <Typography
              variant="h6"
              component="span"
              noWrap
              sx={{ maxWidth: '100%', fontSize: 'clamp(12px, 1.18vw, 14px)' }}
            >
              {label}
            </Typography>
            <Typography variant="caption" noWrap color="textSecondary" sx={{ maxWidth: '100%' }}>
              {text}
            </Typography>
          </ButtonBase>
        ))}
      </Box>
    </WidgetBody>
  )
}
