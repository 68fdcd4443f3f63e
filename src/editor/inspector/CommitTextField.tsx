import Box from '@mui/material/Box'
import { useEffect, useEffectEvent, useRef, useState, type KeyboardEvent, type ReactNode } from 'react'
import { normalizeHexColor } from '../../services/projectFolder/model/layerLists.ts'
import { fieldLook, inputLook, labelLook } from './fieldLook.ts'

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
  endAdornment?: ReactNode
  disabled?: boolean
  /** As numbers stand. */
  isRightAligned?: boolean
}

function useTextEdit({ value, onChange, onCommit, commitOnValidHex }: CommitTextFieldProps) {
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
    abandon: () => setTyped(null),
    begin: () => setTyped(value),
    type: (text: string) => {
      setTyped(text)
      const color = commitOnValidHex ? normalizeHexColor(text) : undefined
      if (color && color !== value) write(color)
    },
  }
}

/** A text that is written when Enter is pressed or the field is left. Escape takes back what was typed. */
export function CommitTextField(props: CommitTextFieldProps) {
  const { value, label, showsLabel = true, placeholder, endAdornment, disabled = false, isRightAligned = false } = props
  const edit = useTextEdit(props)
  const isDone = useRef(false)
  const onKeyDown = (event: KeyboardEvent<HTMLInputElement>) => {
    event.stopPropagation()
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    if (event.key === 'Enter') edit.finish()
    else edit.abandon()
    isDone.current = true
    const dialog = event.currentTarget.closest<HTMLElement>('[role=dialog]')
    event.currentTarget.blur()
    // Without the focus the window around the field would miss the next Escape.
    dialog?.focus()
  }
  return (
    <Box component="label" title={label} sx={fieldLook}>
      {showsLabel && (
        <Box component="span" sx={labelLook}>
          {label}
        </Box>
      )}
      <Box
        component="input"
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
        sx={{ ...inputLook, ...(isRightAligned && { textAlign: 'right' }) }}
      />
      {endAdornment}
    </Box>
  )
}
