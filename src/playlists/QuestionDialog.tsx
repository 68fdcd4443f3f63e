import Box from '@mui/material/Box'
import { type ReactNode } from 'react'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { QuietButton } from '../ui/dialogs/buttons.tsx'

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
  return (
    <DialogFrame
      title={title}
      maxWidth={isWide ? 'sm' : 'xs'}
      isBusy={isBusy}
      onClose={onCancel}
      contentSx={{ display: 'grid', gap: 2, gridAutoRows: 'max-content' }}
      actions={
        <>
          <Box sx={{ flex: 1, ml: -1 }}>{aside}</Box>
          <QuietButton disabled={isBusy} onClick={onCancel}>
            {cancelLabel}
          </QuietButton>
          {confirm}
        </>
      }
    >
      {children}
    </DialogFrame>
  )
}
