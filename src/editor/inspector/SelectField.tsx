import Box from '@mui/material/Box'
import { useRef } from 'react'
import { fieldLook, inputLook, labelLook } from './fieldLook.ts'

interface Props<Value extends string> {
  label: string
  value: Value
  options: readonly (readonly [value: Value, label: string])[]
  /** Stands first and can't be chosen; shown while the value is none of the options. */
  placeholder?: string
  onChange: (value: Value) => void
}

const selectLook = {
  ...inputLook,
  textAlign: 'right',
  textOverflow: 'ellipsis',
  cursor: 'pointer',
  '& option': { bgcolor: 'var(--bg-elevated)' },
} as const

/** One of a list. */
export function SelectField<Value extends string>({ label, value, options, placeholder, onChange }: Props<Value>) {
  const isListed = options.some(([one]) => one === value)
  const isByPointer = useRef(false)
  return (
    <Box component="label" title={label} sx={fieldLook}>
      <Box component="span" sx={labelLook}>
        {label}
      </Box>
      <Box
        component="select"
        aria-label={label}
        value={isListed ? value : ''}
        onPointerDown={() => (isByPointer.current = true)}
        onBlur={() => (isByPointer.current = false)}
        onChange={({ currentTarget }) => {
          onChange(currentTarget.value as Value)
          // With the focus it would keep the editor's keys, undo among them.
          if (isByPointer.current) currentTarget.blur()
        }}
        sx={selectLook}
      >
        {(placeholder || !isListed) && (
          <option disabled value="">
            {placeholder ?? value}
          </option>
        )}
        {options.map(([one, text]) => (
          <option key={one} value={one}>
            {text}
          </option>
        ))}
      </Box>
    </Box>
  )
}
