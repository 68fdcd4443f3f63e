import Box from '@mui/material/Box'
import { useEffect, useRef } from 'react'

interface Props {
  name: string
  isEditing: boolean
  onEdit: (isEditing: boolean) => void
  onRename?: ((name: string) => void) | undefined
}

/** A slide's name; a double click turns it into a field. */
export function SlideName({ name, isEditing, onEdit, onRename }: Props) {
  const field = useRef<HTMLInputElement>(null)
  useEffect(() => {
    if (isEditing) field.current!.select()
  }, [isEditing])
  const commit = () => {
    const text = field.current?.value.trim()
    onEdit(false)
    if (text && text !== name) onRename?.(text)
  }
  if (!isEditing)
    return (
      <Box
        component="span"
        title={name}
        onDoubleClick={(event) => {
          if (!onRename) return
          event.stopPropagation()
          onEdit(true)
        }}
        sx={{ flex: 1, minWidth: 0, overflow: 'hidden', textOverflow: 'ellipsis', whiteSpace: 'nowrap' }}
      >
        {name}
      </Box>
    )
  return (
    <Box
      component="input"
      ref={field}
      // eslint-disable-next-line jsx-a11y/no-autofocus
      autoFocus
      aria-label="Slide name"
      defaultValue={name}
      onBlur={commit}
      onClick={(event) => event.stopPropagation()}
      onKeyDown={(event) => {
        event.stopPropagation()
        if (event.key === 'Enter') commit()
        if (event.key === 'Escape') onEdit(false)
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
