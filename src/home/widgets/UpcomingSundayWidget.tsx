import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import { useEffect } from 'react'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { errorText } from '../../services/app/errorText.ts'
import { toastService } from '../../services/app/toastService.ts'
import { calendarEventToEventFields, type CalendarEvent } from '../../services/calendar/events.ts'
import { formatEventDateText, formatEventTimeText } from '../../services/calendar/eventTexts.ts'
import { getPlanningCenter } from '../../services/planningCenter/index.ts'
import { refreshUpcomingPlans } from './upcomingPlans.ts'
import { useEveryHour } from './useEveryHour.ts'
import { WidgetBody, WidgetNote, WidgetRow } from './widgetParts.tsx'

const joined = (...parts: (string | undefined)[]) => parts.filter(Boolean).join(' · ')

async function connect(): Promise<void> {
  try {
    await getPlanningCenter().connect()
    await refreshUpcomingPlans({ force: true })
  } catch (error) {
    toastService.error(errorText(error, 'Could not connect to Planning Center'))
  }
}

function PlanRow({ event }: { event: CalendarEvent }) {
  const { plan, name } = event
  const fields = calendarEventToEventFields(event)
  const preview = () =>
    plan &&
    useEditorStore
      .getState()
      .openPlaylistOverlay({ planId: plan.id, serviceTypeId: plan.serviceTypeId, source: 'home' })
  return (
    <WidgetRow
      title={joined(formatEventDateText(fields) || name, formatEventTimeText(fields))}
      text={joined(plan?.serviceTypeName, plan?.seriesTitle) || name}
      tooltip="Preview this plan"
      onClick={() => void preview()}
    />
  )
}

function Plans() {
  const cache = useEditorStore((state) => state.homeCalendarCache)
  if (!cache)
    return (
      <WidgetNote>
        <CircularProgress size={18} aria-hidden />
        Loading…
      </WidgetNote>
    )
  if (!cache.pcoConnected)
    return (
      <WidgetNote>
        Connect Planning Center to see your next service.
        <Button size="small" variant="outlined" onClick={() => void connect()}>
          Connect Planning Center
        </Button>
      </WidgetNote>
    )
  if (!cache.plans.length) return <WidgetNote>{cache.error ?? 'No upcoming plans scheduled.'}</WidgetNote>
  return cache.plans.map((event) => <PlanRow key={event.instanceId} event={event} />)
}

export function UpcomingSundayWidget() {
  useEffect(() => void refreshUpcomingPlans(), [])
  useEveryHour(() => void refreshUpcomingPlans())
  return (
    <WidgetBody title="Upcoming Sunday">
      <Plans />
    </WidgetBody>
  )
}
