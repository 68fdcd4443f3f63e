import FormControlLabel from '@mui/material/FormControlLabel'
import Switch from '@mui/material/Switch'

interface Props {
  label: string
  /** Where the label says the state and not what is switched. */
  name?: string
  title?: string
  checked: boolean
  disabled?: boolean
  onChange: (isOn: boolean) => void
}

export const InspectorCheckbox = ({ label, name, title, checked, disabled, onChange }: Props) => (
  <FormControlLabel
    label={label}
    title={title}
    disabled={disabled}
    labelPlacement="start"
    sx={{
      display: 'flex',
      justifyContent: 'space-between',
      m: 0,
      minHeight: 28,
      '& .MuiFormControlLabel-label': { fontSize: 'var(--font-size-sm)' },
    }}
    control={
      <Switch
        size="small"
        checked={checked}
        {...(name && { slotProps: { input: { role: 'switch', 'aria-label': name } } })}
        onChange={(_event, isNowOn) => onChange(isNowOn)}
      />
    }
  />
)
