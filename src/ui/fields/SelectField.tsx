import Box from '@mui/material/Box'
import { useRef } from 'react'
import { fieldLook, inputLook, labelLook } from './fieldLook.ts'
import { releaseFocus } from './releaseFocus.ts'

export type SelectOption<Value> = readonly [value: Value, label: string, group?: string]
interface Props<Value extends string | number> {
  label: string
  value: Value
  /** Those of one group stand together, under its name. */
  options: readonly SelectOption<Value>[]
  /** Those of the options that can't be chosen now. */
  refused?: readonly Value[]
  /** Off where the list says by itself what it is. */
  showsLabel?: boolean
  title?: string
  /** Stands first and can't be chosen; shown while the value is none of the options. */
  placeholder?: string
  disabled?: boolean
  onChange: (value: Value) => void
}

const selectLook = {
  ...inputLook,
  textAlign: 'right',
  textOverflow: 'ellipsis',
  cursor: 'pointer',
  '& option, & optgroup': { bgcolor: 'var(--bg-elevated)' },
} as const

/** One of a list. */
export function SelectField<Value extends string | number>(props: Props<Value>) {
  const { label, title = label, showsLabel = true, value, options, placeholder, onChange } = props
  const optionsIn = (group?: string) =>
    options
      .filter((option) => option[2] === group)
      .map(([one, text]) => (
        <option key={one} value={one} disabled={props.refused?.includes(one)}>
          {text}
        </option>
      ))
  const isListed = options.some(([one]) => one === value)
  // Beside an option without a value, the browser would choose the placeholder for it.
  const hasEmptyOption = options.some(([one]) => one === '')
  const isByPointer = useRef(false)
  return (
    <Box component="label" title={title} sx={fieldLook}>
      {showsLabel && (
        <Box component="span" sx={labelLook}>
          {label}
        </Box>
      )}
      <Box
        component="select"
        aria-label={label}
        disabled={props.disabled}
        value={isListed ? value : ''}
        onPointerDown={() => (isByPointer.current = true)}
        onBlur={() => (isByPointer.current = false)}
        onChange={({ currentTarget }) => {
          onChange(options.find(([one]) => String(one) === currentTarget.value)![0])
          if (isByPointer.current) releaseFocus(currentTarget)
        }}
        sx={{ ...selectLook, ...(!showsLabel && { textAlign: 'left' }) }}
      >
        {(!isListed || (placeholder && !hasEmptyOption)) && (
          <option disabled value="">
            {placeholder ?? value}
          </option>
        )}
        {optionsIn()}
        {Array.from(new Set(options.flatMap(([, , group]) => group ?? [])), (group) => (
          <optgroup key={group} label={group}>
            {optionsIn(group)}
          </optgroup>
        ))}
      </Box>
    </Box>
  )
}

/** The options of a table of labels by value, in its order. */
export const optionsOf = <Value extends string>(labels: Record<Value, string>) =>
  Object.entries(labels) as [Value, string][]
