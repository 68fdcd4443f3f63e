import CalendarMonthOutlined from '@mui/icons-material/CalendarMonthOutlined'
import Button from '@mui/material/Button'
import { Suspense, useState } from 'react'
import { CalendarEventPickerDialog } from '../../playlists/index.ts'
import { eventSlideValues } from '../../services/calendar/eventTexts.ts'
import type { QuickCreateForm } from './useQuickCreateForm.ts'

/** Fills an event's details from one of the calendars. */
export function EventSource({ form }: { form: QuickCreateForm }) {
  const [isPicking, setPicking] = useState(false)
  return (
    <>
      <Button variant="outlined" startIcon={<CalendarMonthOutlined />} onClick={() => setPicking(true)}>
        Pick from the calendar…
      </Button>
      <Suspense fallback={null}>
        {isPicking && (
          <CalendarEventPickerDialog
            onPick={(event) => form.fill(eventSlideValues(event))}
            onClose={() => setPicking(false)}
          />
        )}
      </Suspense>
    </>
  )
}
