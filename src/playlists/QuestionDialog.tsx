import Box from '@mui/material/Box'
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
  /** Buttons that stand apart, at the left. */
  aside?: ReactNode
  cancelLabel?: string
  /** Its work is under way: it can't be left. */
  isBusy?: boolean
  isWide?: boolean
  onCancel: () => void
  children: ReactNode
}

export function QuestionDialog(props: Props) {
  const { title, confirm, aside, cancelLabel = 'Cancel', isBusy = false, isWide = false, onCancel, children } = props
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
        <Box sx={{ flex: 1, ml: -1 }}>{aside}</Box>
        <Button color="inherit" disabled={isBusy} onClick={onCancel}>
          {cancelLabel}
        </Button>
        {confirm}
      </DialogActions>
    </Dialog>
  )
}
