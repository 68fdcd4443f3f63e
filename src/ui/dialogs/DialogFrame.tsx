import type { SvgIconComponent } from '@mui/icons-material'
import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Dialog, { type DialogProps } from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import type { SxProps } from '@mui/material/styles'
import { useId, type ReactNode, type SubmitEvent } from 'react'

type Passed = Omit<DialogProps, 'open' | 'title' | 'onClose' | 'onSubmit' | 'children' | 'slotProps' | 'maxWidth'>
export interface DialogFrameProps extends Passed {
  /** Left out, it is open for as long as it is mounted. */
  open?: boolean
  title: ReactNode
  subtitle?: ReactNode
  Icon?: SvgIconComponent
  /** Between the title and the cross: a search field, tabs. */
  beside?: ReactNode
  /** The cross, Escape and a click beside the dialog. Null: it ends only through its own buttons. */
  onClose: (() => void) | null
  /** Then it can't be closed. */
  isBusy?: boolean
  /** A click beside the dialog leaves it open: for what would lose typed words. */
  ignoresBackdrop?: boolean
  maxWidth?: DialogProps['maxWidth']
  /** Makes it a form: Enter in a field and a `MainButton` of the type "submit" call this. */
  onSubmit?: () => unknown
  /** Below the title, always in sight. */
  top?: ReactNode
  /** Above the buttons, always in sight. */
  status?: ReactNode
  /** From left to right, the `MainButton` last. */
  actions?: ReactNode
  /** A size of its own. */
  paperSx?: SxProps
  /** For the part that scrolls. */
  contentSx?: SxProps
  /** The children fill all below the title, and bring their own `DialogContent` and `DialogActions`. */
  isBare?: boolean
  children?: ReactNode
}

const head = { display: 'flex', alignItems: 'center', gap: 1.5, flex: 'none', minHeight: 56, pl: 3, pr: 1.5 }
const besideTitle = { flex: 1, minWidth: 0, display: 'flex', alignItems: 'center', justifyContent: 'end', gap: 1 }

type HeadProps = Pick<DialogFrameProps, 'title' | 'subtitle' | 'Icon' | 'beside' | 'onClose' | 'isBusy'>
function Head({ titleId, title, subtitle, Icon, beside, onClose, isBusy }: HeadProps & { titleId: string }) {
  return (
    <Box sx={head}>
      {Icon && <Icon aria-hidden sx={{ fontSize: 20, color: 'text.secondary' }} />}
      <Box sx={{ flex: beside ? 'none' : 1, minWidth: 0, py: 1.5, overflowWrap: 'anywhere' }}>
        <DialogTitle id={titleId} sx={{ p: 0, fontSize: 17 }}>
          {title}
        </DialogTitle>
        {subtitle && <Box sx={{ fontSize: 13, color: 'text.secondary' }}>{subtitle}</Box>}
      </Box>
      {beside && <Box sx={besideTitle}>{beside}</Box>}
      {onClose && (
        <IconButton aria-label="Close" size="small" disabled={isBusy} onClick={() => onClose()}>
          <Close fontSize="small" />
        </IconButton>
      )}
    </Box>
  )
}

/** What every dialog is made of. */
export function DialogFrame(props: DialogFrameProps) {
  const { title, subtitle, Icon, beside, onClose, isBusy, ignoresBackdrop, onSubmit, top, status, ...rest } = props
  const { actions, paperSx, contentSx, isBare, children, open = true, maxWidth = 'xs', ...passed } = rest
  const titleId = useId()
  const close = (_: object, reason: string) => {
    if (!isBusy && !(ignoresBackdrop && reason === 'backdropClick')) onClose?.()
  }
  const submit = (event: SubmitEvent) => {
    event.preventDefault()
    // React hands it on to the form of a dialog that this one was opened from.
    event.stopPropagation()
    if (!isBusy) void onSubmit?.()
  }
  const Body = onSubmit ? 'form' : 'div'
  return (
    <Dialog
      fullWidth
      {...{ open, maxWidth }}
      onClose={close}
      aria-labelledby={titleId}
      slotProps={{ paper: { sx: paperSx } }}
      {...passed}
    >
      <Body style={{ display: 'contents' }} onSubmit={onSubmit && submit}>
        <Head {...{ titleId, title, subtitle, Icon, beside, onClose, isBusy }} />
        {top && <Box sx={{ px: 3, pb: 1, display: 'grid', gap: 1.5 }}>{top}</Box>}
        {isBare ? (
          children
        ) : (
          <DialogContent sx={[!actions && { pb: 2.5 }, ...[contentSx].flat()] as SxProps}>{children}</DialogContent>
        )}
        {status && <Box sx={{ px: 3, pt: 1.5 }}>{status}</Box>}
        {actions && <DialogActions>{actions}</DialogActions>}
      </Body>
    </Dialog>
  )
}
