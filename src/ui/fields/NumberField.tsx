import Box from '@mui/material/Box'
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { fieldLook, inputLook, labelLook } from './fieldLook.ts'
import {
  formatNumber,
  modifiedStep,
  readFinished,
  readNumber,
  readWhileTyping,
  stepped,
  type NumberRules,
} from './numbers.ts'
import { releaseFocus } from './releaseFocus.ts'
import { useDragScrub } from './useDragScrub.ts'

export interface NumberFieldProps extends NumberRules {
  label: string
  value: number
  /** Each new value, also while somebody types or drags. */
  onChange: (value: number) => void
  /** Once at the end of an edit that changed something. */
  onCommit?: (() => void) | undefined
  endAdornment?: string | undefined
  /** A number beyond the bounds becomes the bound. Else it is refused. */
  clamps?: boolean
  /** Without a box around it, as above a slider. */
  isPlain?: boolean
  /** A button at its end. */
  trailing?: ReactNode
  disabled?: boolean
  /** Where a shorter word than the field's name, or an icon, has to do. */
  shortLabel?: ReactNode
}

/** The words in the field while it has the focus; afterwards it shows the value again, whoever changed it. */
function useNumberEdit(props: NumberFieldProps) {
  const { value, decimals, onChange, onCommit } = props
  const [typed, setTyped] = useState<string | null>(null)
  const edit = useRef({ isOwed: false, isDone: false, before: value, text: '' })
  const settle = () => {
    if (!edit.current.isOwed) return
    edit.current.isOwed = false
    onCommit?.()
  }
  // Another layer may take the field's place while it has the focus.
  const settleAtEnd = useEffectEvent(settle)
  useEffect(() => () => settleAtEnd(), [])
  const write = (next: number) => {
    edit.current.isOwed = true
    onChange(next)
  }
  const restore = (to: number) => {
    edit.current.isOwed = false
    if (to !== value) onChange(to)
  }
  return {
    shown: typed ?? formatNumber(value, decimals),
    current: () => (typed === null ? value : (readNumber(typed) ?? value)),
    focus: () => {
      const text = formatNumber(value, decimals)
      edit.current = { isOwed: edit.current.isOwed, isDone: false, before: value, text }
      setTyped(text)
    },
    type: (text: string) => {
      setTyped(text)
      const next = readWhileTyping(text, props)
      if (next !== null) write(next)
    },
    step: (next: number) => {
      if (typed !== null) setTyped(formatNumber(next, decimals))
      write(next)
    },
    settle,
    restore,
    finish: () => {
      if (edit.current.isDone || typed === null) return
      edit.current.isDone = true
      setTyped(null)
      // A value between two shown numbers stays as it is when somebody only passes through.
      if (typed === edit.current.text && !edit.current.isOwed) return
      const next = readFinished(typed, props, props.clamps)
      if (next === null) return restore(edit.current.before)
      const isWritten = edit.current.isOwed && next === readWhileTyping(typed, props)
      if (!isWritten && next !== value) write(next)
      settle()
    },
    abandon: () => {
      edit.current.isDone = true
      setTyped(null)
      restore(edit.current.before)
    },
  }
}

function useKeys(edit: ReturnType<typeof useNumberEdit>, rules: NumberRules) {
  return {
    onKeyDown: (event: KeyboardEvent<HTMLInputElement>) => {
      const { key, currentTarget: field } = event
      if (key === 'Enter') edit.finish()
      else if (key === 'Escape') edit.abandon()
      if (key === 'Enter' || key === 'Escape') {
        // The key ends the edit, not the dialog around it.
        event.stopPropagation()
        return releaseFocus(field)
      }
      if (key !== 'ArrowUp' && key !== 'ArrowDown') return
      event.preventDefault()
      const by = modifiedStep(rules, event) * (key === 'ArrowUp' ? 1 : -1)
      const next = stepped(edit.current(), by, rules)
      if (next !== edit.current()) edit.step(next)
    },
    onKeyUp: ({ key }: KeyboardEvent) => {
      if (key === 'ArrowUp' || key === 'ArrowDown') edit.settle()
    },
  }
}

const scrubLook = { cursor: 'ew-resize', touchAction: 'none', py: 0.75, my: -0.75 } as const

const plainLook = {
  height: 22,
  px: 0,
  bgcolor: 'transparent',
  border: 0,
  '&:focus-within input': { color: 'var(--accent-main)' },
}
const longLabelLook = { flexShrink: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis' }

/** A number that is typed, stepped with the arrow keys, or changed by dragging on its label. */
export function NumberField(props: NumberFieldProps) {
  const { label, shortLabel = label, endAdornment, disabled = false, min, max, decimals } = props
  const edit = useNumberEdit(props)
  const keys = useKeys(edit, props)
  const field = useRef<HTMLInputElement>(null)
  const scrub = useDragScrub({
    ...props,
    getStartValue: edit.current,
    emitStep: edit.step,
    onScrubEnd: edit.settle,
    onCancel: edit.restore,
    onClick: () => field.current?.focus(),
  })
  const handle = disabled ? {} : { onPointerDown: scrub }
  return (
    <Box
      component="label"
      title={label}
      sx={{ ...fieldLook, ...(props.isPlain && plainLook), ...(!!props.trailing && { pr: 0.25 }) }}
    >
      {shortLabel !== null && (
        <Box component="span" {...handle} sx={{ ...labelLook, ...longLabelLook, ...(!disabled && scrubLook) }}>
          {shortLabel}
        </Box>
      )}
      <Box
        component="input"
        ref={field}
        type="text"
        inputMode="decimal"
        role="spinbutton"
        autoComplete="off"
        aria-label={label}
        aria-valuenow={Number(formatNumber(props.value, decimals))}
        aria-valuemin={min}
        aria-valuemax={max}
        disabled={disabled}
        value={edit.shown}
        onFocus={({ currentTarget }) => {
          edit.focus()
          const { value } = currentTarget
          // What was typed meanwhile must not be typed over.
          requestAnimationFrame(() => currentTarget.value === value && currentTarget.select())
        }}
        onChange={({ currentTarget }) => edit.type(currentTarget.value)}
        onBlur={edit.finish}
        {...keys}
        sx={{ ...inputLook, minWidth: '3ch', textAlign: 'right', fontVariantNumeric: 'tabular-nums' }}
      />
      {endAdornment && (
        <Box component="span" aria-hidden {...handle} sx={{ ...labelLook, ml: -0.5, ...(!disabled && scrubLook) }}>
          {endAdornment}
        </Box>
      )}
      {props.trailing}
    </Box>
  )
}
