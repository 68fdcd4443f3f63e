import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { confirmService } from '../../services/app/confirmService.ts'
import { calendarEventToEventFields, type CalendarEvent, type EventFields } from '../../services/calendar/events.ts'
import { formatEventDateText } from '../../services/calendar/eventTexts.ts'
import {
  createGoogleEvent,
  deleteGoogleEvent,
  spanOfForm,
  updateGoogleEvent,
} from '../../services/calendar/googleCalendar.ts'
import { withSource } from '../../services/calendar/sources.ts'
import { QuestionDialog } from '../QuestionDialog.tsx'
import { MainButton } from '../../ui/dialogs/buttons.tsx'
import { CreateGraphicButton, describeWhenAndWhere } from './CalendarEventRow.tsx'
import { Field, FieldRow, useDialogWork } from './formParts.tsx'
import type { Calendar } from './FullCalendarDialog.tsx'
import { GoogleConnection } from './GoogleConnection.tsx'
import { sourceOfCalendar, useGoogleCalendars } from './useGoogleCalendars.ts'

/** Of an event that can't be changed from here. */
export function EventDetails({ event, onClose }: { event: CalendarEvent; onClose: () => void }) {
  const fields = calendarEventToEventFields(event)
  const facts = [formatEventDateText(fields), describeWhenAndWhere(event), event.recurrenceDescription]
  return (
    <QuestionDialog
      title={event.name}
      cancelLabel="Close"
      confirm={<CreateGraphicButton event={event} />}
      onCancel={onClose}
    >
      <Typography color="textSecondary">{facts.filter(Boolean).join(' · ')}</Typography>
      {fields.description && (
        <Typography sx={{ whiteSpace: 'pre-line', overflowWrap: 'anywhere' }}>{fields.description}</Typography>
      )}
    </QuestionDialog>
  )
}

function EventForm({ form, onChange }: { form: EventFields; onChange: (form: EventFields) => void }) {
  const bind = (name: Exclude<keyof EventFields, 'allDay'>) => ({
    value: form[name],
    onText: (text: string) => onChange({ ...form, [name]: text }),
  })
  const moveStart = (startDate: string) =>
    onChange({ ...form, startDate, ...(form.endDate === form.startDate && { endDate: startDate }) })
  const isBackwards = form.startDate !== '' && !spanOfForm(form)
  return (
    <>
      <FieldRow>
        <Field autoFocus label="Name" {...bind('name')} />
        <FormControlLabel
          label="All day"
          checked={form.allDay}
          onChange={(_event, allDay) => onChange({ ...form, allDay })}
          control={<Checkbox size="small" />}
        />
      </FieldRow>
      <FieldRow>
        <Field type="date" label="Starts" value={form.startDate} onText={moveStart} />
        {!form.allDay && <Field type="time" label="Start time" {...bind('startTime')} />}
      </FieldRow>
      <FieldRow>
        <Field
          type="date"
          label="Ends"
          error={isBackwards}
          helperText={isBackwards && 'It ends before it starts.'}
          {...bind('endDate')}
        />
        {!form.allDay && <Field type="time" label="End time" {...bind('endTime')} />}
      </FieldRow>
      <Field label="Location" {...bind('location')} />
      <Field label="Description" multiline minRows={2} {...bind('description')} />
    </>
  )
}

const confirmDelete = ({ name, recurrenceDescription: repeats }: CalendarEvent) =>
  confirmService.confirm({
    title: repeats ? 'Delete this entire series?' : 'Delete this event?',
    body: repeats
      ? `"${name}" repeats — deleting it removes every occurrence from Google Calendar.`
      : `Delete "${name}" from Google Calendar? This can't be undone.`,
    confirmLabel: 'Delete',
    confirmColor: 'error',
  })

/** The description stays as Google has it: made plain, it would lose its links when it is saved. */
const formOf = (event: CalendarEvent | undefined, day: string): EventFields =>
  event
    ? { ...calendarEventToEventFields(event), description: event.description }
    : { name: '', allDay: false, startDate: day, startTime: '10:00', endDate: day, endTime: '11:00' }

interface Props {
  /** Without one: a new event on `day`. */
  event: CalendarEvent | undefined
  day: string
  calendar: Calendar
  onClose: () => void
}
export function GoogleEventDialog({ event, day, calendar, onClose }: Props) {
  const [form, setForm] = useState(() => formOf(event, day))
  const google = useGoogleCalendars()
  const writable = google.calendars?.filter(({ accessRole }) => accessRole === 'owner' || accessRole === 'writer') ?? []
  const [calendarId, setCalendarId] = useState<string>()
  const target = writable.find(({ id, primary }) => (calendarId ? id === calendarId : primary))
  const { isBusy, problem, run } = useDialogWork(() => {
    calendar.reload()
    onClose()
  })
  const save = async () => {
    if (event) return updateGoogleEvent(event, form)
    if (!target) throw new Error('Choose a calendar to add this to.')
    await createGoogleEvent(target.id, form)
    calendar.changeSources((sources) => withSource(sources, sourceOfCalendar(target)))
  }
  const remove = async (gone: CalendarEvent) =>
    (await confirmDelete(gone)) && run(() => deleteGoogleEvent(gone), 'Could not delete this event.')
  const confirm = (
    <MainButton
      loading={isBusy}
      disabled={!form.name.trim() || !spanOfForm(form)}
      onClick={() => void run(save, 'Could not save this event.')}
    >
      Save
    </MainButton>
  )
  const aside = event && (
    <>
      <Button color="error" disabled={isBusy} onClick={() => void remove(event)}>
        Delete
      </Button>
      <CreateGraphicButton event={event} />
    </>
  )
  return (
    <QuestionDialog
      isWide
      title={event ? 'Edit event' : 'New event'}
      {...{ confirm, aside, isBusy }}
      onCancel={onClose}
    >
      <GoogleConnection {...google} />
      {problem && <Alert severity="error">{problem}</Alert>}
      {!event && writable.length > 0 && (
        <Field select label="Calendar" value={target?.id} onText={setCalendarId}>
          {writable.map(({ id, summary }) => (
            <MenuItem key={id} value={id}>
              {summary}
            </MenuItem>
          ))}
        </Field>
      )}
      <EventForm form={form} onChange={setForm} />
      {event?.recurrenceDescription && (
        <Typography color="textSecondary">This event repeats. Saving changes this one only.</Typography>
      )}
    </QuestionDialog>
  )
}
