import Checkbox from '@mui/material/Checkbox'
import DialogContentText from '@mui/material/DialogContentText'
import FormControlLabel from '@mui/material/FormControlLabel'
import { useEffect, useRef, useState } from 'react'
import { confirmService, confirmSuppressions, type ConfirmRequest } from '../../services/app/confirmService.ts'
import { DialogFrame } from '../dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../dialogs/buttons.tsx'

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
    <DialogFrame
      open={isOpen}
      title={title}
      onClose={() => answer(false)}
      aria-describedby="confirm-body"
      actions={
        <>
          {dontShowAgainKey && (
            <FormControlLabel
              sx={{ mr: 'auto' }}
              label={label}
              control={
                <Checkbox size="small" checked={isTicked} onChange={(event) => setTicked(event.target.checked)} />
              }
            />
          )}
          <QuietButton autoFocus={isCancelFocused} onClick={() => answer(false)}>
            {cancelLabel ?? 'Cancel'}
          </QuietButton>
          <MainButton
            isDestructive={confirmColor === 'error'}
            autoFocus={!isCancelFocused}
            onClick={() => answer(true)}
          >
            {confirmLabel ?? 'Confirm'}
          </MainButton>
        </>
      }
    >
      <DialogContentText id="confirm-body" sx={{ whiteSpace: 'pre-line' }}>
        {body}
      </DialogContentText>
    </DialogFrame>
  )
}
