import Replay from '@mui/icons-material/Replay'
import { useRef } from 'react'
import { FieldButton } from './FieldButton.tsx'
import { NumberField } from './NumberField.tsx'
import { decimalsOfStep, formatNumber } from './numbers.ts'

interface Props {
  label: string
  shortLabel?: string
  value: number
  defaultValue: number
  min: number
  max: number
  step?: number | undefined
  suffix?: string | undefined
  decimals?: number | undefined
  onChange: (value: number) => void
  /** Once at the end of an edit, with its last value. */
  onChangeCommitted?: (value: number) => void
}

type ResetProps = Pick<Props, 'label' | 'value' | 'defaultValue' | 'decimals' | 'suffix'> & { onReset: () => void }
export const ResetButton = ({ label, value, defaultValue, decimals, suffix = '', onReset }: ResetProps) => (
  <FieldButton
    name={`Reset ${label}`}
    title={`Reset to ${formatNumber(defaultValue, decimals)}${suffix}`}
    disabled={value === defaultValue}
    onClick={onReset}
  >
    <Replay />
  </FieldButton>
)

/** A number within bounds, with a way back to where it began. */
export function ResettableNumberField(props: Props) {
  const { label, value, defaultValue, min, max, step = 1, suffix = '', decimals = decimalsOfStep(step) } = props
  const pending = useRef<number | null>(null)
  const write = (next: number) => {
    pending.current = next
    props.onChange(next)
  }
  const commit = () => {
    props.onChangeCommitted?.(pending.current ?? value)
    pending.current = null
  }
  const reset = () => {
    write(defaultValue)
    commit()
  }
  return (
    <NumberField
      {...{ label, value, min, max, step, decimals }}
      {...(props.shortLabel && { shortLabel: props.shortLabel })}
      clamps
      endAdornment={suffix}
      onChange={write}
      onCommit={commit}
      trailing={<ResetButton {...{ label, value, defaultValue, decimals, suffix }} onReset={reset} />}
    />
  )
}
