import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Checkbox from '@mui/material/Checkbox'
import FormControlLabel from '@mui/material/FormControlLabel'
import IconButton from '@mui/material/IconButton'
import MenuItem from '@mui/material/MenuItem'
import Select from '@mui/material/Select'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { formFieldTypes, takesOptions, type FormField } from '../../../services/forms/formsService.ts'

interface TextLineProps {
  /** Its placeholder, and its name. */
  name: string
  value: string
  onChange: (text: string) => void
  autoFocus?: boolean
}
export const TextLine = ({ name, value, onChange, autoFocus = false }: TextLineProps) => (
  <TextField
    fullWidth
    autoFocus={autoFocus}
    placeholder={name}
    value={value}
    onChange={({ target }) => onChange(target.value)}
    slotProps={{ htmlInput: { 'aria-label': name } }}
  />
)

interface Props {
  field: FormField
  onChange: (changes: Partial<FormField>) => void
  onRemove: () => void
}

/** Keeps the text as it is typed: made anew from the list, it would lose the comma before the next option. */
function OptionsLine({ field, onChange }: Omit<Props, 'onRemove'>) {
  const [typed, setTyped] = useState(field.options?.join(', ') ?? '')
  const change = (text: string) => {
    setTyped(text)
    onChange({ options: text.split(',').flatMap((option) => option.trim() || []) })
  }
  return (
    <Box sx={{ order: 1, flexBasis: '100%' }}>
      <TextLine name="Options, comma separated" value={typed} onChange={change} />
    </Box>
  )
}

export const FormFieldLine = ({ field, onChange, onRemove }: Props) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', alignItems: 'center', gap: 1 }}>
    <Select
      sx={{ width: 132 }}
      size="small"
      value={field.type}
      onChange={({ target }) => onChange({ type: target.value })}
      inputProps={{ 'aria-label': 'Field type' }}
    >
      {Object.entries(formFieldTypes).map(([type, label]) => (
        <MenuItem key={type} value={type}>
          {label}
        </MenuItem>
      ))}
    </Select>
    <Box sx={{ flex: '1 1 120px' }}>
      <TextLine name="Field label" value={field.label} onChange={(label) => onChange({ label })} />
    </Box>
    {takesOptions(field.type) && <OptionsLine field={field} onChange={onChange} />}
    <FormControlLabel
      label="Req"
      sx={{ m: 0 }}
      control={
        <Checkbox
          size="small"
          checked={field.required === true}
          onChange={(_event, required) => onChange({ required })}
          slotProps={{ input: { 'aria-label': 'Required' } }}
        />
      }
    />
    <IconButton aria-label="Remove field" size="small" onClick={onRemove}>
      <Close fontSize="small" />
    </IconButton>
  </Box>
)
