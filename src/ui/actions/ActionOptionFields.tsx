import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import type { LayerTargets } from '../../hooks/editorStore/consoleRecords.ts'
import type { OptionField, OptionValues } from '../../services/providers/records.ts'
import { parseDurationText } from '../../services/timers/localTimer.ts'
import { LayerTargetsField } from './LayerTargetsField.tsx'

interface FieldProps {
  field: OptionField
  value: unknown
  onChange: (value: unknown) => void
}
const textOf = (value: unknown) => (typeof value === 'string' || typeof value === 'number' ? String(value) : '')
const shared = ({ label, tooltip }: OptionField) => ({ label, title: tooltip, size: 'small', fullWidth: true }) as const

function Dropdown({ field, value, onChange }: FieldProps) {
  const { choices = [], emptyText = 'Nothing to choose from' } = field
  const multiple = field.type === 'multidropdown'
  const chosen = [value].flat().flatMap((id) => choices.filter((choice) => String(choice.id) === textOf(id)))
  const places = chosen.map((choice) => choices.indexOf(choice))
  const isGone = !multiple && !chosen.length && textOf(value) !== ''
  const choose = (to: unknown) =>
    onChange(multiple ? (to as number[]).map((at) => choices[at]!.id) : choices[to as number]!.id)
  return (
    <TextField
      select
      {...shared(field)}
      value={multiple ? places : (places[0] ?? '')}
      error={isGone}
      helperText={isGone ? 'What was chosen is not there now.' : !choices.length && emptyText}
      onChange={({ target }) => choose(target.value)}
      slotProps={{ select: { multiple } }}
    >
      {choices.map(({ label }, at) => (
        <MenuItem key={at} value={at}>
          {label}
        </MenuItem>
      ))}
      {!choices.length && <MenuItem disabled>{emptyText}</MenuItem>}
    </TextField>
  )
}

function Typed({ field, value, onChange }: FieldProps) {
  const { type, min, max } = field
  const isNumber = type === 'number'
  const isUnreadable = type === 'duration' && textOf(value) !== '' && parseDurationText(textOf(value)) === null
  return (
    <TextField
      {...shared(field)}
      type={isNumber ? 'number' : type.startsWith('secret') ? 'password' : 'text'}
      value={textOf(value)}
      error={isUnreadable}
      {...(type === 'duration' && { helperText: 'Such as 5, 4:30 or 90s' })}
      onChange={({ target }) => onChange(isNumber && target.value !== '' ? Number(target.value) : target.value)}
      slotProps={{ htmlInput: { min, max, step: isNumber ? 'any' : undefined, autoComplete: 'off' } }}
    />
  )
}

/** As a number, in the way that modules keep colours. */
const ColorNumber = ({ field, value, onChange }: FieldProps) => (
  <TextField
    {...shared(field)}
    type="color"
    value={typeof value === 'string' ? value : `#${((Number(value) || 0) & 0xffffff).toString(16).padStart(6, '0')}`}
    onChange={({ target }) => onChange(typeof value === 'string' ? target.value : parseInt(target.value.slice(1), 16))}
  />
)

function Field(props: FieldProps) {
  const { field, value, onChange } = props
  switch (field.type) {
    case 'dropdown':
    case 'multidropdown':
      return <Dropdown {...props} />
    case 'checkbox':
      return (
        <FormControlLabel
          label={field.label}
          control={<Checkbox size="small" checked={value === true} onChange={(_, isOn) => onChange(isOn)} />}
        />
      )
    case 'static-text':
      return (
        <Box sx={{ gridColumn: '1 / -1', fontSize: 12, color: 'text.secondary' }}>
          {[field.label, field.value].filter(Boolean).join(': ')}
        </Box>
      )
    case 'colorpicker':
      return <ColorNumber {...props} />
    case 'layer-targets':
      return (
        <LayerTargetsField screens={field.choices ?? []} targets={(value ?? {}) as LayerTargets} onChange={onChange} />
      )
    default:
      return <Typed {...props} />
  }
}

export interface ActionOptionFieldsProps {
  fields: readonly OptionField[]
  values: OptionValues
  /** With all values. */
  onChange: (values: OptionValues) => void
}
/** The form of an action's options, or of a module's settings. */
export function ActionOptionFields({ fields, values, onChange }: ActionOptionFieldsProps) {
  const shown = { ...Object.fromEntries(fields.map((field) => [field.id, field.default])), ...values }
  return (
    <Box
      sx={{
        display: 'grid',
        gridTemplateColumns: 'repeat(auto-fit, minmax(170px, 1fr))',
        gap: 1.5,
        '&:empty': { display: 'none' },
      }}
    >
      {fields
        .filter(({ isVisible }) => isVisible?.(shown) ?? true)
        .map((field) => (
          <Field
            key={field.id}
            field={field}
            value={shown[field.id]}
            onChange={(value) => onChange({ ...values, [field.id]: value })}
          />
        ))}
    </Box>
  )
}
