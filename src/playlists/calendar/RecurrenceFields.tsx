import MenuItem from '@mui/material/MenuItem'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import { recurrenceUnits, weekdayNames, type RecurrenceForm } from '../../services/calendar/recurrenceForm.ts'
import { Field, FieldRow } from './formParts.tsx'

interface Props {
  form: RecurrenceForm
  startDay: string
  onChange: (form: RecurrenceForm) => void
}
/** 0 while the field is empty. */
const wholeNumber = (text: string) => Math.max(0, Math.min(999, Math.floor(Number(text)) || 0))

function Ending({ form, startDay, onChange }: Props) {
  const { ends } = form
  const setEnds = (next: RecurrenceForm['ends']) => onChange({ ...form, ends: next })
  const choose = (type: string) =>
    setEnds(type === 'count' ? { type, count: 10 } : type === 'until' ? { type, date: startDay } : { type: 'never' })
  return (
    <>
      <Field select label="Ends" value={ends.type} onText={choose}>
        <MenuItem value="never">Never</MenuItem>
        <MenuItem value="count">After</MenuItem>
        <MenuItem value="until">On</MenuItem>
      </Field>
      {ends.type === 'count' && (
        <Field
          type="number"
          label="Times"
          value={ends.count || ''}
          onText={(text) => setEnds({ ...ends, count: wholeNumber(text) })}
        />
      )}
      {ends.type === 'until' && (
        <Field
          type="date"
          label="Last day"
          value={ends.date}
          onText={(date) => setEnds({ ...ends, date })}
          sx={{ '&&': { flex: 1.5 } }}
        />
      )}
    </>
  )
}

export function RecurrenceFields(props: Props) {
  const { form, onChange } = props
  const { freq, interval, byDay } = form
  return (
    <>
      <FieldRow>
        <Field
          select
          label="Repeats"
          value={freq}
          onText={(next) => onChange({ ...form, freq: next as RecurrenceForm['freq'] })}
        >
          <MenuItem value="once">One time</MenuItem>
          <MenuItem value="daily">Daily</MenuItem>
          <MenuItem value="weekly">Weekly</MenuItem>
          <MenuItem value="monthly">Monthly</MenuItem>
        </Field>
        {freq !== 'once' && (
          <>
            <Field
              type="number"
              label={`Every … ${recurrenceUnits[freq]}`}
              value={interval || ''}
              onText={(text) => onChange({ ...form, interval: wholeNumber(text) })}
            />
            <Ending {...props} />
          </>
        )}
      </FieldRow>
      {freq === 'weekly' && (
        <ToggleButtonGroup
          fullWidth
          size="small"
          color="primary"
          aria-label="On these days"
          value={byDay}
          onChange={(_event, days: number[]) => onChange({ ...form, byDay: days })}
        >
          {weekdayNames.map((name, day) => (
            <ToggleButton key={name} value={day} sx={{ py: 0.5 }}>
              {name}
            </ToggleButton>
          ))}
        </ToggleButtonGroup>
      )}
    </>
  )
}
