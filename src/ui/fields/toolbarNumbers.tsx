import ArrowDropDown from '@mui/icons-material/ArrowDropDown'
import ArrowDropUp from '@mui/icons-material/ArrowDropUp'
import Box from '@mui/material/Box'
import ButtonBase from '@mui/material/ButtonBase'
import Menu from '@mui/material/Menu'
import MenuItem from '@mui/material/MenuItem'
import { useEffect, useRef, useState, type PointerEvent, type ReactNode } from 'react'
import { FieldButton } from './FieldButton.tsx'
import { NumberField } from './NumberField.tsx'
import { decimalsOfStep, stepped } from './numbers.ts'

interface NumberInput {
  label: string
  value: number
  onChange: (value: number) => void
}

const repeatAfterMs = 400
const repeatEveryMs = 50

function StepArrow({ name, onStep, children }: { name: string; onStep: () => void; children: ReactNode }) {
  const latest = useRef(onStep)
  const timer = useRef(0)
  useEffect(() => {
    latest.current = onStep
  })
  const stop = () => clearTimeout(timer.current)
  useEffect(() => () => clearTimeout(timer.current), [])
  const step = (waitMs: number) => {
    latest.current()
    timer.current = window.setTimeout(() => step(repeatEveryMs), waitMs)
  }
  const press = (event: PointerEvent) => {
    if (event.button !== 0) return
    event.preventDefault()
    step(repeatAfterMs)
  }
  return (
    <ButtonBase
      aria-label={name}
      tabIndex={-1}
      onPointerDown={press}
      onPointerUp={stop}
      onPointerLeave={stop}
      sx={{ width: 16, height: 12, color: 'text.secondary', '& svg': { fontSize: 18 } }}
    >
      {children}
    </ButtonBase>
  )
}

interface StepperProps extends NumberInput {
  /** After each step and each typed number. */
  onChangeComplete?: () => void
  min?: number
  max?: number
  step?: number
  shortLabel?: ReactNode
  widthPx?: number
}
const arrowsLook = { '& .arrows': { opacity: 0 }, '&:hover .arrows, &:focus-within .arrows': { opacity: 1 } }

/** A small number of a bar, with arrows that go on while they are held. */
export function StepperNumberInput({ onChangeComplete, widthPx = 64, shortLabel = null, ...field }: StepperProps) {
  const { label, value, step = 1, onChange } = field
  const rules = { ...field, decimals: step < 1 ? 1 : 0 }
  const stepBy = (by: number) => () => {
    onChange(stepped(value, by, rules))
    onChangeComplete?.()
  }
  const arrows = (
    <Box className="arrows" sx={{ display: 'grid' }}>
      <StepArrow name={`Increase ${label}`} onStep={stepBy(step)}>
        <ArrowDropUp />
      </StepArrow>
      <StepArrow name={`Decrease ${label}`} onStep={stepBy(-step)}>
        <ArrowDropDown />
      </StepArrow>
    </Box>
  )
  return (
    <Box sx={{ ...arrowsLook, flexShrink: 0, width: widthPx }}>
      <NumberField
        {...rules}
        clamps
        shortLabel={shortLabel}
        onChange={(typed) => onChange(stepped(typed, 0, rules))}
        onCommit={onChangeComplete}
        trailing={arrows}
      />
    </Box>
  )
}

export const usualFontSizes = [12, 18, 24, 32, 40, 48, 56, 64, 72, 80, 96, 120, 144, 200]

interface SizeProps extends NumberInput {
  onCommit?: () => void
  options: readonly number[]
  /** What is dragged to change it. */
  shortLabel?: ReactNode
  max?: number
}

/** A whole number from 1 on, or one of the usual ones. */
export function SizeComboInput({ options, onChange, ...field }: SizeProps) {
  const [anchor, setAnchor] = useState<HTMLElement | null>(null)
  const choose = (size: number) => {
    setAnchor(null)
    onChange(size)
    field.onCommit?.()
  }
  const listButton = (
    <FieldButton name={`${field.label} list`} onClick={({ currentTarget }) => setAnchor(currentTarget)}>
      <ArrowDropDown />
    </FieldButton>
  )
  return (
    <>
      <NumberField {...field} min={1} onChange={(size) => onChange(Math.round(size))} trailing={listButton} />
      <Menu
        open={anchor !== null}
        anchorEl={anchor}
        transitionDuration={0}
        onClose={() => setAnchor(null)}
        // Choosing a size must not end the typing whose letters it is for.
        data-toolbar="floating"
        slotProps={{ list: { dense: true }, paper: { sx: { maxHeight: 300, minWidth: 72 } } }}
      >
        {options.map((size) => (
          <MenuItem key={size} selected={size === field.value} onClick={() => choose(size)}>
            {size}
          </MenuItem>
        ))}
      </Menu>
    </>
  )
}

interface ScrubProps extends NumberInput {
  onCommit?: () => void
  step?: number
  min?: number
  widthPx?: number
  icon: ReactNode
}

/** A number of a bar, changed by dragging on its icon. */
export const ScrubNumberInput = ({ icon, widthPx = 76, step = 1, ...field }: ScrubProps) => (
  <Box sx={{ flexShrink: 0, width: widthPx, '& svg': { display: 'block', fontSize: 18 } }}>
    <NumberField {...field} step={step} decimals={decimalsOfStep(step)} shortLabel={icon} />
  </Box>
)
