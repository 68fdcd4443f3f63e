import OpenInNew from '@mui/icons-material/OpenInNew'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import { normalizeWebsiteUrl } from '../../../bridge/webAddresses.ts'
import { openQuickCreateWizard } from '../../editor/quickCreate/index.ts'
import { openWebAddress } from '../../services/app/openWebAddress.ts'
import { calendarEventToEventFields, type CalendarEvent } from '../../services/calendar/events.ts'
import { eventSlideValues, formatEventTimeText } from '../../services/calendar/eventTexts.ts'
import { Badge, IconAction } from '../parts.tsx'
import { playlistDialogs } from '../playlistDialogs.ts'
import { EventMark } from './EventMark.tsx'

export function describeWhenAndWhere(event: CalendarEvent): string {
  const time = formatEventTimeText(calendarEventToEventFields(event)) || (event.allDay && 'All day')
  return [time, event.location].filter(Boolean).join(' · ')
}

export function CreateGraphicButton({ event }: { event: CalendarEvent }) {
  const onCreateGraphic = () => {
    playlistDialogs.close()
    openQuickCreateWizard({
      type: 'event',
      into: 'new-file',
      values: eventSlideValues(calendarEventToEventFields(event)),
    })
  }
  return (
    <Button size="small" onClick={onCreateGraphic}>
      Create graphic
    </Button>
  )
}

interface Props {
  event: CalendarEvent
  color: string | undefined
  isPicking: boolean
  onClick: () => void
}
export function CalendarEventRow({ event, color, isPicking, onClick }: Props) {
  const page = normalizeWebsiteUrl(event.churchCenterUrl ?? event.htmlLink ?? '')
  const onImportPlaylist = () => {
    const preselect = { planId: event.plan?.id, date: calendarEventToEventFields(event).startDate }
    playlistDialogs.open({ kind: 'import', preselect })
  }
  return (
    <Box role="listitem" sx={{ display: 'flex', alignItems: 'center', gap: 0.5, whiteSpace: 'nowrap' }}>
      <ListItemButton
        dense
        {...(isPicking || event.sourceKind !== 'pco' ? { onClick } : { disabled: true, style: { opacity: 1 } })}
        sx={{ gap: 1, px: 1, py: 0, minWidth: 0, borderRadius: 'var(--radius-md)' }}
      >
        <EventMark event={event} color={color} />
        <ListItemText
          primary={event.name}
          secondary={describeWhenAndWhere(event)}
          slotProps={{ primary: { noWrap: true }, secondary: { noWrap: true } }}
        />
        {event.schedule?.targetLabels.map((label, index) => (
          <Badge key={index}>{label}</Badge>
        ))}
      </ListItemButton>
      {!isPicking && event.sourceKind.startsWith('pco') && (
        <Button size="small" onClick={onImportPlaylist}>
          Import as playlist
        </Button>
      )}
      {!isPicking && <CreateGraphicButton event={event} />}
      {page && <IconAction label="Open in the browser" Icon={OpenInNew} onClick={() => openWebAddress(page)} />}
    </Box>
  )
}
