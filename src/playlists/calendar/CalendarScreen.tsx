import Button from '@mui/material/Button'
import { useState } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import type { CalendarEvent } from '../../services/calendar/events.ts'
import type { Schedule } from '../../services/calendar/schedules.ts'
import { loadScheduleRegistry } from '../../services/calendar/scheduleStore.ts'
import { CalendarSourcesPopover } from './CalendarSourcesPopover.tsx'
import { EventDetails, GoogleEventDialog } from './EventDialogs.tsx'
import { FullCalendarDialog, type Calendar } from './FullCalendarDialog.tsx'
import { ScheduleDialog } from './ScheduleDialog.tsx'

/** Without its record: a new one. */
type Opened =
  | { kind: 'event'; event?: CalendarEvent }
  | { kind: 'schedule'; schedule?: Schedule }
  | { kind: 'sources'; anchor: HTMLElement }

function OpenedOver({ opened, calendar, onClose }: { opened: Opened; calendar: Calendar; onClose: () => void }) {
  const { day } = calendar
  if (opened.kind === 'sources')
    return <CalendarSourcesPopover anchor={opened.anchor} {...calendar} onClose={onClose} />
  if (opened.kind === 'schedule') return <ScheduleDialog schedule={opened.schedule} day={day} onClose={onClose} />
  const { event } = opened
  if (event && event.sourceKind !== 'google') return <EventDetails event={event} onClose={onClose} />
  return <GoogleEventDialog {...{ event, day, calendar, onClose }} />
}

/** The calendar with all that can be done from it. */
export function CalendarScreen({ onClose }: { onClose: () => void }) {
  const [opened, open] = useState<Opened | null>(null)
  const onNewSchedule = () => open({ kind: 'schedule' })
  const onOpenPlanPreview = (plan: NonNullable<CalendarEvent['plan']>) => {
    onClose()
    return useEditorStore.getState().openPlaylistOverlay({ planId: plan.id, serviceTypeId: plan.serviceTypeId })
  }
  const openEvent = async (event: CalendarEvent) => {
    const { plan, schedule: row } = event
    if (plan) return onOpenPlanPreview(plan)
    const schedule = row && (await loadScheduleRegistry()).find(({ id }) => id === row.scheduleId)
    open(schedule ? { kind: 'schedule', schedule } : { kind: 'event', event })
  }
  const renderTools = (calendar: Calendar) => (
    <>
      <Button onClick={() => open({ kind: 'event' })}>New event</Button>
      <Button onClick={onNewSchedule}>Schedule playback</Button>
      <Button onClick={({ currentTarget }) => open({ kind: 'sources', anchor: currentTarget })}>
        Calendar sources
      </Button>
      {opened && <OpenedOver opened={opened} calendar={calendar} onClose={() => open(null)} />}
    </>
  )
  return (
    <FullCalendarDialog onEventClick={(event) => void openEvent(event)} onClose={onClose} renderTools={renderTools} />
  )
}
