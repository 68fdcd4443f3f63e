import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Snackbar from '@mui/material/Snackbar'
import { useEffect, useRef, useState } from 'react'
import { toastService, type ToastMessage } from '../../services/app/toastService.ts'

const defaultMs = 4000

/** Shows the latest note; the one before it goes. */
export function ToastHost() {
  const [open, setOpen] = useState(false)
  const [shown, setShown] = useState<{ note: ToastMessage; number: number } | null>(null)
  const pressed = useRef<ToastMessage>(null)
  useEffect(
    () =>
      toastService.subscribe((note) => {
        setShown((before) => ({ note, number: (before?.number ?? 0) + 1 }))
        setOpen(true)
      }),
    [],
  )
  if (!shown) return null
  const { note, number } = shown
  const { message, severity, duration, action } = note
  const close = () => setOpen(false)
  const act = () => {
    // While it fades, a double click would undo a second step.
    if (pressed.current === note) return
    pressed.current = note
    // First: the action may post a note of its own.
    close()
    action?.onClick()
  }
  return (
    <Snackbar
      // A new note starts its own time.
      key={number}
      open={open}
      autoHideDuration={duration ?? defaultMs}
      anchorOrigin={{ vertical: 'bottom', horizontal: 'center' }}
      onClose={(_event, reason) => reason !== 'clickaway' && close()}
    >
      <Alert
        severity={severity}
        variant="filled"
        sx={{ width: '100%', alignItems: 'center', whiteSpace: 'pre-line' }}
        onClose={close}
        {...(action && {
          action: (
            <Button color="inherit" size="small" onClick={act}>
              {action.label}
            </Button>
          ),
        })}
      >
        {message}
      </Alert>
    </Snackbar>
  )
}
