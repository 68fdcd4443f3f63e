import Box from '@mui/material/Box'
import Slider from '@mui/material/Slider'
import { useRef, type CSSProperties, type ReactNode } from 'react'
import { ResetButton } from './ResettableNumberField.tsx'
import { NumberField } from './NumberField.tsx'
import { decimalsOfStep } from './numbers.ts'
import { releaseFocus } from './releaseFocus.ts'

interface Props {
  label: string
  value: number
  min: number
  max: number
  step?: number | undefined
  /** Those of the step when absent. */
  decimals?: number | undefined
  unit?: string | undefined
  /** Where a double-click takes the value. */
  defaultValue?: number | undefined
  /** Also a button that does so. */
  showsReset?: boolean
  /** A further button beside the number. */
  action?: ReactNode
  /** A look of its own for the track, such as a ramp of hues. */
  customRail?: CSSProperties
  disabled?: boolean
  onChange: (value: number) => void
  /** At the end of a drag, a press on the track, a typed number or a reset. */
  onCommit?: (() => void) | undefined
}

const sliderLook = { width: 'auto', mx: 0.75, mt: -0.25, py: '8px !important' }
/** The thumb's own pointer target is so large that it would cover the number above it. */
const thumbLook = { '& .MuiSlider-thumb::after': { width: 16, height: 16 } }

/** A number that is dragged along a track, or typed where it is shown. */
export function LabeledSlider(props: Props) {
  const { label, value, min, max, step = 1, decimals = decimalsOfStep(step), unit, defaultValue, customRail } = props
  const { disabled = false, onChange, onCommit } = props
  const isByPointer = useRef(false)
  const release = () => {
    onCommit?.()
    if (isByPointer.current) releaseFocus(document.activeElement as HTMLElement)
    isByPointer.current = false
  }
  const reset = () => {
    if (defaultValue === undefined || disabled) return
    onChange(defaultValue)
    onCommit?.()
  }
  const resetButton = props.showsReset && defaultValue !== undefined && (
    <ResetButton {...{ label, value, defaultValue, decimals }} suffix={unit} onReset={reset} />
  )
  const trailing = (resetButton || props.action) && (
    <Box sx={{ display: 'flex', mx: -0.5 }}>
      {props.action}
      {resetButton}
    </Box>
  )
  const shared = { value, min, max, step, disabled }
  return (
    <Box sx={{ display: 'grid', gridTemplateColumns: 'minmax(0, 1fr)' }}>
      <NumberField
        {...shared}
        {...{ label, decimals, trailing, onChange, onCommit }}
        isPlain
        clamps
        endAdornment={unit}
      />
      <Slider
        {...shared}
        size="small"
        aria-label={`${label} slider`}
        track={customRail ? false : 'normal'}
        slotProps={{ rail: { style: customRail && { opacity: 1, height: 4, ...customRail } } }}
        onPointerDown={() => (isByPointer.current = true)}
        onChange={(_event, next) => onChange(next)}
        onChangeCommitted={release}
        onDoubleClick={reset}
        sx={{ ...sliderLook, ...thumbLook }}
      />
    </Box>
  )
}

type PercentProps = Omit<Props, 'min' | 'max' | 'unit'> & { min?: number; max?: number }

/** For a fraction: `value`, `defaultValue` and what is written are fractions, the bounds and the step percent. */
export const PercentSlider = ({ value, defaultValue, onChange, min = 0, max = 100, ...slider }: PercentProps) => (
  <LabeledSlider
    {...{ min, max, ...slider }}
    unit="%"
    value={Math.round(value * 100)}
    defaultValue={defaultValue === undefined ? undefined : defaultValue * 100}
    onChange={(percent) => onChange(Math.round(percent) / 100)}
  />
)
