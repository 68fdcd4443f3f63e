import TextField from '@mui/material/TextField'
import { useState } from 'react'

interface Props {
  label: string
  value: string
  placeholder?: string
  onCommit: (value: string) => void
}
/** Counts when the person presses Enter or leaves it; Escape brings the last text back. */
export function CommitTextField({ label, value, placeholder, onCommit }: Props) {
  const [draft, setDraft] = useState<string | null>(null)
  const commit = () => {
    if (draft !== null && draft !== value) onCommit(draft)
    setDraft(null)
  }
  return (
    <TextField
      fullWidth
      value={draft ?? value}
      placeholder={placeholder}
      slotProps={{ htmlInput: { 'aria-label': label } }}
      onChange={({ target }) => setDraft(target.value)}
      onBlur={commit}
      onKeyDown={(event) => {
        if (event.key === 'Enter') commit()
        if (event.key !== 'Escape' || draft === null) return
        // Else it would also close the dialog.
        event.stopPropagation()
        setDraft(null)
      }}
    />
  )
}
