import Button from '@mui/material/Button'
import Checkbox from '@mui/material/Checkbox'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogContentText from '@mui/material/DialogContentText'
import DialogTitle from '@mui/material/DialogTitle'
import FormControlLabel from '@mui/material/FormControlLabel'
import { useEffect, useRef, useState } from 'react'
import { confirmService, confirmSuppressions, type ConfirmRequest } from '../../services/app/confirmService.ts'

/** Shows the questions that any code asks. A newer question answers the one before it with no. */
export function GlobalConfirmDialog() {
  const [request, setRequest] = useState<ConfirmRequest | null>(null)
  const [isOpen, setOpen] = useState(false)
  const [isTicked, setTicked] = useState(false)
  const current = useRef<ConfirmRequest | null>(null)
  useEffect(() => {
    const end = confirmService.subscribe((asked) => {
      current.current?.resolve(false)
      current.current = asked
      setRequest(asked)
      setTicked(false)
      setOpen(true)
    })
    return () => {
      end()
      current.current?.resolve(false)
      current.current = null
    }
  }, [])
  const answer = (isConfirmed: boolean) => {
    const key = request?.options.dontShowAgainKey
    if (isConfirmed && isTicked && key) confirmSuppressions.setSuppressed(key)
    current.current?.resolve(isConfirmed)
    current.current = null
    setOpen(false)
  }
  if (!request) return null
  const {
    title = '',
    body = '',
    confirmLabel,
    cancelLabel,
    confirmColor,
    isCancelFocused,
    dontShowAgainKey,
  } = request.options
  const label = request.options.dontShowAgainLabel ?? "Don't show this again"
  return (
    <Dialog
      open={isOpen}
      fullWidth
      maxWidth="xs"
      onClose={() => answer(false)}
      aria-labelledby="confirm-title"
      aria-describedby="confirm-body"
    >
      <DialogTitle id="confirm-title">{title}</DialogTitle>
      <DialogContent>
        <DialogContentText id="confirm-body" sx={{ whiteSpace: 'pre-line' }}>
          {body}
        </DialogContentText>
      </DialogContent>
      <DialogActions>
        {dontShowAgainKey && (
          <FormControlLabel
            sx={{ mr: 'auto' }}
            label={label}
            control={<Checkbox size="small" checked={isTicked} onChange={(event) => setTicked(event.target.checked)} />}
          />
        )}
        <Button autoFocus={isCancelFocused} color="inherit" onClick={() => answer(false)}>
          {cancelLabel ?? 'Cancel'}
        </Button>
        <Button
          variant="outlined"
          autoFocus={!isCancelFocused}
          color={confirmColor ?? 'primary'}
          onClick={() => answer(true)}
        >
          {confirmLabel ?? 'Confirm'}
        </Button>
      </DialogActions>
    </Dialog>
  )
}
