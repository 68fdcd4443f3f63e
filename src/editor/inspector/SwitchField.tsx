import FormControlLabel from '@mui/material/FormControlLabel'
import Switch from '@mui/material/Switch'

interface Props {
  label: string
  isOn: boolean
  onChange: (isOn: boolean) => void
}

export const SwitchField = ({ label, isOn, onChange }: Props) => (
  <FormControlLabel
    label={label}
    labelPlacement="start"
    sx={{ display: 'flex', justifyContent: 'space-between', m: 0, height: 28 }}
    control={<Switch size="small" checked={isOn} onChange={(_event, isNowOn) => onChange(isNowOn)} />}
  />
)
