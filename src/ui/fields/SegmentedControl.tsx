import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'

export interface SegmentOption<Value> {
  value: Value
  label: string
  title?: string
}
interface Props<Value extends string | number> {
  /** What is chosen here, for people who can't see the row. */
  label: string
  value: Value | undefined
  options: readonly SegmentOption<Value>[]
  /** Also for the option that is chosen already. */
  onChange: (value: Value) => void
  disabled?: boolean
  /** "small" is as high as the fields of a panel. */
  size?: 'small' | 'medium'
}

const looks = {
  small: { height: 28, px: 0.5, fontSize: 'var(--font-size-sm)' },
  medium: { py: 0.5, fontSize: 13 },
}

/** One of a few, side by side. */
export function SegmentedControl<Value extends string | number>(props: Props<Value>) {
  const { label, value, options, onChange, disabled = false, size = 'small' } = props
  return (
    <ToggleButtonGroup exclusive fullWidth size="small" value={value} disabled={disabled} aria-label={label}>
      {options.map((option) => (
        <ToggleButton
          key={option.value}
          value={option.value}
          title={option.title}
          onClick={() => onChange(option.value)}
          sx={{ ...looks[size], minWidth: 0, textTransform: 'none', whiteSpace: 'nowrap' }}
        >
          {option.label}
        </ToggleButton>
      ))}
    </ToggleButtonGroup>
  )
}

/** The options of a table of labels by value, in its order. */
export const segmentsOf = <Value extends string>(labels: Record<Value, string>): SegmentOption<Value>[] =>
  (Object.entries(labels) as [Value, string][]).map(([value, label]) => ({ value, label }))
