import { calendarEventToEventFields, type CalendarEvent, type EventFields } from '../../services/calendar/events.ts'
import { FullCalendarDialog } from './FullCalendarDialog.tsx'

export function CalendarEventPickerDialog({
  onPick,
  onClose,
}: {
  onPick: (event: EventFields) => void
  onClose: () => void
}) {
  const pick = (event: CalendarEvent) => {
    onClose()
    onPick(calendarEventToEventFields(event))
  }
  return <FullCalendarDialog isPicking onEventClick={pick} onClose={onClose} />
}
