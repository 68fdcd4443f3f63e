import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { useId, type ReactNode } from 'react'

interface Props {
  title: string
  /** The button that goes ahead. */
  confirm: ReactNode
  /** Its work is under way: it can't be left. */
  isBusy?: boolean
  isWide?: boolean
  onCancel: () => void
  children: ReactNode
}

export function QuestionDialog({ title, confirm, isBusy = false, isWide = false, onCancel, children }: Props) {
  const titleId = useId()
  return (
    <Dialog
      open
      fullWidth
      maxWidth={isWide ? 'sm' : 'xs'}
      onClose={() => !isBusy && onCancel()}
      aria-labelledby={titleId}
    >
      <DialogTitle id={titleId}>{title}</DialogTitle>
      <DialogContent sx={{ display: 'grid', gap: 2, gridAutoRows: 'max-content', '&&': { pt: 1 } }}>
        {children}
      </DialogContent>
      <DialogActions>
        <Button color="inherit" disabled={isBusy} onClick={onCancel}>
          Cancel
        </Button>
        {confirm}
      </DialogActions>
    </Dialog>
  )
}
