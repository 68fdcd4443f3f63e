import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { SubmitButtons } from './buttons.tsx'
import { DialogFrame } from './DialogFrame.tsx'

interface Props {
  title: string
  label: string
  submitLabel?: string
  defaultValue?: string
  onClose: () => void
  /** When it fails the dialog stays, with the name in it; the caller tells why. */
  onSubmit: (name: string) => unknown
}
/** Asks for one name. */
export function NameDialog({ title, label, submitLabel = 'Create', defaultValue = '', onClose, onSubmit }: Props) {
  const [name, setName] = useState(defaultValue)
  const [isBusy, setBusy] = useState(false)
  const submit = async () => {
    if (!name.trim()) return
    setBusy(true)
    try {
      await onSubmit(name.trim())
      onClose()
    } catch {
      setBusy(false)
    }
  }
  return (
    <DialogFrame
      title={title}
      isBusy={isBusy}
      onClose={onClose}
      onSubmit={submit}
      actions={
        <SubmitButtons onCancel={onClose} isBusy={isBusy} disabled={!name.trim() || isBusy}>
          {isBusy ? 'Working…' : submitLabel}
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        fullWidth
        label={label}
        value={name}
        disabled={isBusy}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
        slotProps={{ htmlInput: { maxLength: 100 }, inputLabel: { shrink: true } }}
      />
    </DialogFrame>
  )
}
