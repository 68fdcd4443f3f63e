import PlayCircleOutlined from '@mui/icons-material/PlayCircleOutlined'
import QueueMusic from '@mui/icons-material/QueueMusic'
import Box from '@mui/material/Box'
import type { CalendarEvent } from '../../services/calendar/events.ts'

export const Dot = ({ color }: { color: string | undefined }) => (
  <Box component="span" sx={{ width: 8, height: 8, m: '3px', flexShrink: 0, borderRadius: '50%', bgcolor: color }} />
)

/** What kind of thing an event is, in its calendar's colour. */
export function EventMark({ event, color }: { event: CalendarEvent; color: string | undefined }) {
  const look = { fontSize: 14, color }
  if (event.sourceKind === 'schedule') return <PlayCircleOutlined titleAccess="Scheduled playback" sx={look} />
  if (event.sourceKind === 'pco-plan') return <QueueMusic titleAccess="Planning Center plan" sx={look} />
  return <Dot color={color} />
}
