import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import { useEffect, type KeyboardEvent } from 'react'
import { counted } from '../../services/app/amountTexts.ts'
import { dayKeyOf } from '../../services/calendar/dates.ts'
import type { CalendarEvent } from '../../services/calendar/events.ts'
import { weekdayNames } from '../../services/calendar/recurrenceForm.ts'
import { Badge } from '../parts.tsx'
import { alone } from '../rows/cells.tsx'
import { EventMark } from './EventMark.tsx'

interface Props {
  days: Date[]
  /** From 0. */
  cursorMonth: number
  eventsByDay: ReadonlyMap<string, CalendarEvent[]>
  today: string
  selectedDay: string | null
  colorOf: (event: CalendarEvent) => string | undefined
  onSelectDay: (dayKey: string | null) => void
  onEventClick: (event: CalendarEvent) => void
}
const visiblePerDay = 4
const steps: Record<string, number> = { ArrowLeft: -1, ArrowRight: 1, ArrowUp: -7, ArrowDown: 7 }
const sevenColumns = { display: 'grid', gridTemplateColumns: 'repeat(7, minmax(0, 1fr))', gap: '1px' }

function EventChip({ event, colorOf, onEventClick }: Props & { event: CalendarEvent }) {
  const [target, ...more] = event.schedule?.targetLabels ?? []
  return (
    <ButtonBase
      // The keys reach a day's events in the list below the month.
      tabIndex={-1}
      title={event.name}
      aria-label={event.name}
      onClick={alone(() => onEventClick(event))}
      sx={{
        width: 1,
        justifyContent: 'flex-start',
        gap: 0.5,
        px: 0.25,
        overflow: 'hidden',
        font: 'inherit',
        whiteSpace: 'nowrap',
        borderRadius: 'var(--radius-sm)',
        '&:hover': { bgcolor: 'var(--bg-surface)' },
      }}
    >
      <EventMark event={event} color={colorOf(event)} />
      <Box
        component="span"
        sx={{ maxWidth: 'calc(100% - 18px)', flexShrink: 0, overflow: 'hidden', textOverflow: 'ellipsis' }}
      >
        {event.name}
      </Box>
      {target && <Badge>{more.length ? `${target} +${more.length}` : target}</Badge>}
    </ButtonBase>
  )
}

function Day({ day, ...props }: Props & { day: Date }) {
  const key = dayKeyOf(day)
  const events = props.eventsByDay.get(key) ?? []
  const isSelected = key === props.selectedDay
  const today = key === props.today && { color: '#ffffff', bgcolor: 'var(--accent-main)', fontWeight: 700 }
  return (
    <Box
      id={`calendar-day-${key}`}
      role="option"
      aria-selected={isSelected}
      aria-label={`${day.toLocaleDateString('en-US', { dateStyle: 'full' })}: ${events.length ? counted(events.length, 'event') : 'no events'}`}
      onClick={() => props.onSelectDay(isSelected || !events.length ? null : key)}
      sx={{
        p: 0.5,
        fontSize: 'var(--font-size-sm)',
        lineHeight: '18px',
        bgcolor: 'var(--bg-default)',
        // Not the cell itself: the lines between the days lie behind it, and would shine through.
        '& > *': { opacity: day.getMonth() === props.cursorMonth ? 1 : 0.55 },
        boxShadow: isSelected ? 'inset 0 0 0 2px var(--accent-main)' : 'none',
      }}
    >
      <Box sx={{ width: 'fit-content', px: 0.625, borderRadius: 9, color: 'text.secondary', ...today }}>
        {day.getDate()}
      </Box>
      {events.slice(0, visiblePerDay).map((event) => (
        <EventChip key={event.instanceId} {...props} event={event} />
      ))}
      {events.length > visiblePerDay && (
        <Box sx={{ px: 0.625, color: 'text.secondary' }}>+{events.length - visiblePerDay} more</Box>
      )}
    </Box>
  )
}

export function CalendarMonthGrid(props: Props) {
  const { days, selectedDay, onSelectDay } = props
  useEffect(() => {
    document.getElementById(`calendar-day-${selectedDay}`)?.scrollIntoView({ block: 'nearest' })
  }, [selectedDay])
  const onKeyDown = (event: KeyboardEvent) => {
    const step = steps[event.key]
    if (!step) return
    event.preventDefault()
    const next = days[Math.max(0, days.map(dayKeyOf).indexOf(selectedDay ?? '')) + step]
    if (next) onSelectDay(dayKeyOf(next))
  }
  return (
    <>
      <Box aria-hidden sx={{ ...sevenColumns, pb: 0.5, fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>
        {weekdayNames.map((name) => (
          <Box key={name} sx={{ px: 1 }}>
            {name}
          </Box>
        ))}
      </Box>
      <Box
        role="listbox"
        tabIndex={0}
        aria-label="Days"
        aria-activedescendant={selectedDay ? `calendar-day-${selectedDay}` : undefined}
        onKeyDown={onKeyDown}
        sx={{
          ...sevenColumns,
          flex: 1,
          minHeight: 0,
          overflowY: 'auto',
          gridAutoRows: 'minmax(min-content, auto)',
          bgcolor: 'var(--border-default)',
          border: '1px solid var(--border-default)',
          borderRadius: 'var(--radius-md)',
          '&:focus-visible': { outline: '2px solid var(--accent-main)' },
        }}
      >
        {days.map((day) => (
          <Day key={day.getTime()} {...props} day={day} />
        ))}
      </Box>
    </>
  )
}
