import InputBase from '@mui/material/InputBase'
import { useRef, type KeyboardEvent } from 'react'

interface Props {
  label: string
  initial: string
  /** Null when the person gave up. */
  onDone: (text: string | null) => void
}

/** Takes a text's place for one edit: Enter and leaving it end that, Escape takes it back. */
export function InlineField({ label, initial, onDone }: Props) {
  const isCancelled = useRef(false)
  const onKeyDown = (event: KeyboardEvent<HTMLElement>) => {
    if (event.key !== 'Enter' && event.key !== 'Escape') return
    // The dialog around it would close, and the button that comes back would take the key.
    event.stopPropagation()
    event.preventDefault()
    isCancelled.current = event.key === 'Escape'
    event.currentTarget.closest<HTMLElement>('[role=listitem]')?.focus()
  }
  return (
    <InputBase
      autoFocus
      fullWidth
      defaultValue={initial}
      inputProps={{ 'aria-label': label, onKeyDown }}
      onFocus={({ target }) => target.select()}
      onBlur={({ target }) => onDone(isCancelled.current ? null : target.value)}
      onClick={(event) => event.stopPropagation()}
      sx={{
        font: 'inherit',
        bgcolor: 'var(--bg-default)',
        outline: '1px solid var(--accent-main)',
        borderRadius: 'var(--radius-sm)',
        '& input': { px: 0.5, py: 0.25 },
      }}
    />
  )
}
