import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import TextField from '@mui/material/TextField'
import { useState, type SubmitEvent } from 'react'

interface Props {
  title?: string
  label?: string
  submitLabel?: string
  defaultValue?: string
  onClose: () => void
  onSubmit: (name: string) => unknown
}
export function ThemeNameDialog({ title = 'New Theme', label = 'Theme name', onClose, onSubmit, ...texts }: Props) {
  const { submitLabel = 'Create', defaultValue = '' } = texts
  const [name, setName] = useState(defaultValue)
  const [isBusy, setBusy] = useState(false)
  const submit = async (event: SubmitEvent) => {
    event.preventDefault()
    // Inside another dialog's form it would send that one too.
    event.stopPropagation()
    if (!name.trim() || isBusy) return
    setBusy(true)
    try {
      await onSubmit(name.trim())
      onClose()
    } catch {
      setBusy(false)
    }
  }
  return (
    <Dialog open onClose={() => !isBusy && onClose()} maxWidth="xs" fullWidth aria-labelledby="theme-name-title">
      <form onSubmit={(event) => void submit(event)}>
        <DialogTitle id="theme-name-title">{title}</DialogTitle>
        <DialogContent>
          <TextField
            autoFocus
            fullWidth
            label={label}
            value={name}
            disabled={isBusy}
            onFocus={(event) => event.target.select()}
            onChange={(event) => setName(event.target.value)}
            slotProps={{ htmlInput: { maxLength: 100 }, inputLabel: { shrink: true } }}
            sx={{ mt: 1 }}
          />
        </DialogContent>
        <DialogActions>
          <Button color="inherit" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!name.trim() || isBusy}>
            {isBusy ? 'Working…' : submitLabel}
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
