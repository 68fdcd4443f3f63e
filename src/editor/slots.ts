import type { EventFields } from '../services/calendar/events.ts'
import { slot } from '../ui/slot.ts'

/** Loads when it is first shown: put it in a `Suspense`. */
export const CalendarEventPickerSlot = slot<{ onPick: (event: EventFields) => void; onClose: () => void }>(
  'the calendar',
)
/** The workspace's forms for people's phones. It loads when it is first shown, too. */
export const PhoneFormsSlot = slot<{ isNarrow?: boolean }>('the forms')
