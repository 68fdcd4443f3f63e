import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import type { SvgIconComponent } from '@mui/icons-material'
import { useId, type ReactNode } from 'react'

interface Props {
  title: string
  Icon: SvgIconComponent
  maxWidth?: 'xs' | 'sm' | 'md'
  /** Then it can't be closed. */
  isBusy: boolean
  onClose: () => void
  /** Above the buttons, always in sight. */
  status?: ReactNode
  actions: ReactNode
  children: ReactNode
}
export function ExportDialogFrame(props: Props) {
  const { title, Icon, maxWidth = 'sm', isBusy, onClose, status, actions, children } = props
  const titleId = useId()
  const close = () => !isBusy && onClose()
  return (
    <Dialog open fullWidth maxWidth={maxWidth} onClose={close} aria-labelledby={titleId}>
      <Box sx={{ display: 'flex', alignItems: 'center', gap: 1, pl: 3, pr: 1.5, pt: 1.5, pb: 1 }}>
        <Icon aria-hidden sx={{ fontSize: 20, color: 'text.secondary' }} />
        <DialogTitle id={titleId} noWrap sx={{ flex: 1, p: 0, fontSize: 17 }}>
          {title}
        </DialogTitle>
        <IconButton aria-label="Close" size="small" disabled={isBusy} onClick={close}>
          <Close fontSize="small" />
        </IconButton>
      </Box>
      <DialogContent sx={{ py: 1 }}>
        <Box inert={isBusy} sx={{ display: 'grid', gap: 2.25, opacity: isBusy ? 0.5 : 1 }}>
          {children}
        </Box>
      </DialogContent>
      {status && <Box sx={{ px: 3, pt: 1.5 }}>{status}</Box>}
      <DialogActions sx={{ px: 3, py: 1.75 }}>{actions}</DialogActions>
    </Dialog>
  )
}

/** A heading over a group of controls. */
export function Section({ title, children }: { title: string; children: ReactNode }) {
  const id = useId()
  return (
    <Box role="group" aria-labelledby={id} sx={{ display: 'grid', gap: 1 }}>
      <Box component="h3" id={id} sx={{ m: 0, fontSize: 12, fontWeight: 600, color: 'text.secondary' }}>
        {title}
      </Box>
      {children}
    </Box>
  )
}
