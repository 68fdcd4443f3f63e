import Box from '@mui/material/Box'
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { normalizeHexColor } from '../../model/layerLists.ts'
import { Hint } from './fieldLayout.tsx'
import { fieldLook, inputLook, labelLook } from './fieldLook.ts'
import { releaseFocus } from './releaseFocus.ts'

export interface CommitTextFieldProps {
  value: string
  onChange: (text: string) => void
  /** Once at the end of an edit that changed something. */
  onCommit?: (() => void) | undefined
  label: string
  /** Off where the field's name can be seen beside it. */
  showsLabel?: boolean
  placeholder?: string
  /** For colours: each one that is typed whole is written at once, as "#rrggbb"; nothing else ever is. */
  commitOnValidHex?: boolean
  /** Every key is written at once. */
  liveWrite?: boolean
  /** Enter then begins a new line, and only leaving the field ends the edit. */
  multiline?: boolean
  /** The least number of lines that are shown. */
  rows?: number
  /** A line under the field. */
  helperText?: string
  endAdornment?: ReactNode
  disabled?: boolean
  /** As numbers stand. */
  isRightAligned?: boolean
}

function useTextEdit({ value, onChange, onCommit, commitOnValidHex, liveWrite }: CommitTextFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  const isOwed = useRef(false)
  const write = (text: string) => {
    isOwed.current = true
    if (text !== value) onChange(text)
  }
  const finish = () => {
    const text = commitOnValidHex ? normalizeHexColor(typed) : typed
    setTyped(null)
    if (typeof text === 'string' && text !== value) write(text)
    if (isOwed.current) onCommit?.()
    isOwed.current = false
  }
  // Another layer may take the field's place while it has the focus.
  const finishAtEnd = useEffectEvent(() => {
    if (typed !== null) finish()
  })
  useEffect(() => () => finishAtEnd(), [])
  return {
    typed,
    finish: () => typed !== null && finish(),
    abandon: () => {
      setTyped(null)
      // What was written while it was typed stays, and must not become a part of the next step.
      if (isOwed.current) onCommit?.()
      isOwed.current = false
    },
    begin: () => setTyped(value),
    type: (text: string) => {
      setTyped(text)
      const live = commitOnValidHex ? normalizeHexColor(text) : liveWrite && text
      if (typeof live === 'string' && live !== value) write(live)
    },
  }
}

/** A text that is written when Enter is pressed or the field is left. Escape takes back what was typed. */
export function CommitTextField(props: CommitTextFieldProps) {
  const { value, label, showsLabel = true, placeholder, endAdornment, disabled = false, isRightAligned = false } = props
  const { multiline = false, rows = 2, helperText } = props
  const edit = useTextEdit(props)
  const isDone = useRef(false)
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation()
    if (event.key !== 'Escape' && (event.key !== 'Enter' || multiline)) return
    if (event.key === 'Enter') edit.finish()
    else edit.abandon()
    isDone.current = true
    releaseFocus(event.currentTarget)
  }
  const linesLook = { fieldSizing: 'content', resize: 'none', width: 'auto', height: 'auto', minHeight: `${rows}lh` }
  const field = (
    <Box
      component="label"
      title={label}
      sx={{ ...fieldLook, ...(multiline && { display: 'grid', gap: 0.25, height: 'auto', py: 0.75 }) }}
    >
      {showsLabel && (
        <Box component="span" sx={labelLook}>
          {label}
        </Box>
      )}
      <Box
        component={(multiline ? 'textarea' : 'input') as 'input'}
        aria-label={label}
        autoComplete="off"
        spellCheck={false}
        placeholder={placeholder}
        disabled={disabled}
        value={edit.typed ?? value}
        onFocus={() => {
          isDone.current = false
          edit.begin()
        }}
        onChange={({ currentTarget }) => edit.type(currentTarget.value)}
        onBlur={() => !isDone.current && edit.finish()}
        onKeyDown={onKeyDown}
        sx={{ ...inputLook, ...(multiline && linesLook), ...(isRightAligned && { textAlign: 'right' }) }}
      />
      {endAdornment}
    </Box>
  )
  if (!helperText) return field
  return (
    <Box sx={{ display: 'grid', gap: 0.25 }}>
      {field}
      <Hint>{helperText}</Hint>
    </Box>
  )
}
