import Box from '@mui/material/Box'
import { DialogFrame, type DialogFrameProps } from '../../ui/dialogs/DialogFrame.tsx'

/** While the work runs its options rest. */
export function ExportDialogFrame({ children, ...frame }: DialogFrameProps & { isBusy: boolean }) {
  return (
    <DialogFrame maxWidth="sm" {...frame}>
      <Box inert={frame.isBusy} sx={{ display: 'grid', gap: 2.25, opacity: frame.isBusy ? 0.5 : 1 }}>
        {children}
      </Box>
    </DialogFrame>
  )
}
