import Button from '@mui/material/Button'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { runCommand } from '../../ui/commands/registry.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { EventMark, useCalendar } from '../../playlists/calendar/index.ts'
import { addDays, dayKeyOf, localTime } from '../../services/calendar/dates.ts'
import { calendarEventToEventFields, groupByDay, type CalendarEvent } from '../../services/calendar/events.ts'
import { formatEventDateText, formatEventTimeText } from '../../services/calendar/eventTexts.ts'
import { useEveryHour } from './useEveryHour.ts'
import { WidgetBody, WidgetNote, WidgetRow } from './widgetParts.tsx'

const shownDays = 14
const openCalendar = () => void runCommand('calendar')

function comingDays() {
  const start = localTime(dayKeyOf(new Date()))!
  const days = Array.from({ length: shownDays }, (_, index) => addDays(start, index))
  return { days, range: { start, end: addDays(start, shownDays) } }
}

function EventRow({ event, color }: { event: CalendarEvent; color: string | undefined }) {
  const { plan } = event
  const fields = calendarEventToEventFields(event)
  const open = () =>
    plan
      ? useEditorStore.getState().openPlaylistOverlay({ planId: plan.id, serviceTypeId: plan.serviceTypeId })
      : openCalendar()
  return (
    <WidgetRow
      picture={<EventMark event={event} color={color} />}
      title={event.name}
      text={[formatEventDateText(fields), formatEventTimeText(fields)].filter(Boolean).join(' · ')}
      onClick={() => void open()}
    />
  )
}

/** What comes in the next two weeks, from every calendar that is switched on. */
export function CalendarWidget() {
  const [{ days, range }, setDays] = useState(comingDays)
  useEveryHour(() => {
    const next = comingDays()
    if (+next.range.start !== +range.start) setDays(next)
  })
  const { sources, results, isLoading } = useCalendar(range)
  const byDay = groupByDay(
    results.flatMap((result) => result.events),
    days,
  )
  const events = [...new Set([...byDay.values()].flat())]
  const failed = results.filter(({ error }) => error).map(({ source }) => source.label)
  return (
    <WidgetBody
      title="Calendar"
      tools={
        <Button size="small" onClick={openCalendar}>
          Open calendar
        </Button>
      }
    >
      {failed.length > 0 && (
        <Typography variant="caption" color="warning" sx={{ px: 1 }}>
          {`Could not load ${failed.join(', ')}.`}
        </Typography>
      )}
      {events.map((event) => (
        <EventRow key={event.instanceId} event={event} color={sources.find(({ id }) => id === event.sourceId)?.color} />
      ))}
      {!events.length && !failed.length && (
        <WidgetNote>{isLoading ? 'Loading…' : 'Nothing in the next two weeks.'}</WidgetNote>
      )}
    </WidgetBody>
  )
}
