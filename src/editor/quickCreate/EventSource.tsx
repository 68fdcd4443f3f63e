import CalendarMonthOutlined from '@mui/icons-material/CalendarMonthOutlined'
import Button from '@mui/material/Button'
import { Suspense, useState } from 'react'
import { CalendarEventPickerSlot } from '../slots.ts'
import { eventSlideValues } from '../../services/calendar/eventTexts.ts'
import { PlanningCenterImportHeader } from './PlanningCenterImportHeader.tsx'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

/** Fills an event's details from one of the calendars. */
export function EventSource({ form }: { form: QuickCreateForm }) {
  const [isPicking, setPicking] = useState(false)
  return (
    <>
      <Button variant="outlined" startIcon={<CalendarMonthOutlined />} onClick={() => setPicking(true)}>
        Pick from the calendar…
      </Button>
      <PlanningCenterImportHeader hint="Connect Planning Center to pull events from your calendar — or type the details below." />
      <Suspense fallback={null}>
        {isPicking && (
          <CalendarEventPickerSlot
            onPick={(event) => form.fillFromSource(eventSlideValues(event))}
            onClose={() => setPicking(false)}
          />
        )}
      </Suspense>
    </>
  )
}
