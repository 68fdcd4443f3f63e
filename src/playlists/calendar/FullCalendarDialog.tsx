import ChevronLeft from '@mui/icons-material/ChevronLeft'
import ChevronRight from '@mui/icons-material/ChevronRight'
import Alert from '@mui/material/Alert'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useMemo, useState, type ReactNode } from 'react'
import { addDays, dayKeyOf, weeksOf } from '../../services/calendar/dates.ts'
import { groupByDay, type CalendarEvent } from '../../services/calendar/events.ts'
import type { CalendarSourceResult } from '../../services/calendar/sources.ts'
import { connectGoogleDrive } from '../../services/google/index.ts'
import { getPlanningCenter } from '../../services/planningCenter/index.ts'
import { IconAction } from '../parts.tsx'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { CalendarEventRow } from './CalendarEventRow.tsx'
import { CalendarMonthGrid } from './CalendarMonthGrid.tsx'
import { useCalendar } from './useCalendar.ts'

export type Calendar = ReturnType<typeof useCalendar> & {
  /** Where something new is put: the selected day, else today. */
  day: string
}
interface Props {
  isPicking?: boolean
  onEventClick: (event: CalendarEvent) => void
  onClose: () => void
  /** More buttons for its title row, with whatever they open. */
  renderTools?: (calendar: Calendar) => ReactNode
}

function useMonth() {
  const [{ offset, selectedDay }, setPlace] = useState({ offset: 0, selectedDay: null as string | null })
  const [today] = useState(() => new Date())
  const shown = useMemo(() => {
    const first = new Date(today.getFullYear(), today.getMonth() + offset, 1)
    const days = weeksOf(first.getFullYear(), first.getMonth()).flat()
    return { first, days, range: { start: days[0]!, end: addDays(days.at(-1)!, 1) } }
  }, [today, offset])
  return {
    ...shown,
    today: dayKeyOf(today),
    selectedDay,
    selectDay: (day: string | null) => setPlace({ offset, selectedDay: day }),
    /** Null: back to today's. */
    turn: (months: number | null) => setPlace({ offset: months === null ? 0 : offset + months, selectedDay: null }),
  }
}

function Failure({
  result: { source, error, needsReconnect },
  reload,
}: {
  result: CalendarSourceResult
  reload: () => void
}) {
  const reconnect = () => (source.kind === 'google' ? connectGoogleDrive() : getPlanningCenter().connect())
  const onReconnect = () => void reconnect().then(reload, reload)
  const action = (
    <>
      {needsReconnect && (
        <Button size="small" color="inherit" onClick={onReconnect}>
          Reconnect
        </Button>
      )}
      <Button size="small" color="inherit" onClick={reload}>
        Retry
      </Button>
    </>
  )
  return (
    <Alert severity="warning" action={action} sx={{ mb: 1, py: 0, flexShrink: 0 }}>
      <b>{source.label}:</b> {error}
    </Alert>
  )
}

const MonthSwitch = ({ first, turn }: ReturnType<typeof useMonth>) => (
  <>
    <IconAction label="Previous month" Icon={ChevronLeft} onClick={() => turn(-1)} />
    <Typography variant="h6" component="div" aria-live="polite" sx={{ minWidth: 130, textAlign: 'center' }}>
      {first.toLocaleDateString('en-US', { month: 'long', year: 'numeric' })}
    </Typography>
    <IconAction label="Next month" Icon={ChevronRight} onClick={() => turn(1)} />
    <Button color="inherit" onClick={() => turn(null)}>
      Today
    </Button>
  </>
)

/** The events of all calendars, month by month. */
export function FullCalendarDialog({ isPicking = false, onEventClick, onClose, renderTools }: Props) {
  const month = useMonth()
  const { days, today, selectedDay } = month
  const calendar = useCalendar(month.range)
  const { results } = calendar
  const events = results.flatMap((result) => result.events)
  const eventsByDay = groupByDay(events, days)
  const colorOf = ({ sourceId }: CalendarEvent) => calendar.sources.find(({ id }) => id === sourceId)?.color
  return (
    <DialogFrame
      title="Calendar"
      beside={
        <>
          <MonthSwitch {...month} />
          <Box sx={{ flex: 1, display: 'flex' }}>
            {calendar.isLoading && <CircularProgress aria-label="Loading" size={16} />}
          </Box>
          {renderTools?.({ ...calendar, day: selectedDay ?? today })}
        </>
      }
      paperSx={{ height: 780, m: 2, maxHeight: 'calc(100% - 32px)', width: 'calc(100% - 32px)' }}
      contentSx={{ display: 'flex', flexDirection: 'column', pt: 0 }}
      maxWidth="lg"
      onClose={onClose}
    >
      {results.map(
        (result) => result.error && <Failure key={result.source.id} result={result} reload={calendar.reload} />,
      )}
      <CalendarMonthGrid
        {...{ days, today, eventsByDay, selectedDay, colorOf, onEventClick }}
        cursorMonth={month.first.getMonth()}
        onSelectDay={month.selectDay}
      />
      <Box
        role="list"
        aria-label="Events of the day"
        sx={{ flexShrink: 0, maxHeight: '30%', overflowY: 'auto', '&:not(:empty)': { mt: 1 } }}
      >
        {eventsByDay.get(selectedDay ?? '')?.map((event) => (
          <CalendarEventRow
            key={event.instanceId}
            {...{ event, isPicking }}
            color={colorOf(event)}
            onClick={() => onEventClick(event)}
          />
        ))}
      </Box>
    </DialogFrame>
  )
}
