import Box from '@mui/material/Box'
import { useEffect, useRef } from 'react'

interface Props {
  label: string
  name: string
  onRename: (name: string) => void
  /** Whether or not there is a new name. */
  onEnd: () => void
}

/** Takes the place of a name in a list while the person changes it. */
export function NameField({ label, name, onRename, onEnd }: Props) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    field.current!.focus()
    field.current!.select()
  }, [])
  const commit = () => {
    const text = field.current?.value.trim()
    onEnd()
    if (text && text !== name) onRename(text)
  }
  return (
    <Box
      component="input"
      ref={field}
      aria-label={label}
      defaultValue={name}
      onBlur={commit}
      onClick={(event) => event.stopPropagation()}
      onDoubleClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') onEnd()
      }}
      sx={{
        flex: 1,
        minWidth: 0,
        px: 0.5,
        font: 'inherit',
        color: 'text.primary',
        bgcolor: 'var(--bg-elevated)',
        border: '1px solid var(--accent-main)',
        borderRadius: 'var(--radius-sm)',
        outline: 0,
      }}
    />
  )
}
