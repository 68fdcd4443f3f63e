import LinearProgress from '@mui/material/LinearProgress'
import Typography from '@mui/material/Typography'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { useImportProgress } from './importProgress.ts'

export function ImportProgressOverlay() {
  const { step } = useImportProgress()
  if (!step) return null
  return (
    <DialogFrame title="Importing" onClose={null} contentSx={{ display: 'grid', gap: 1.5 }}>
      <LinearProgress aria-label="Import progress" variant="determinate" value={step.percentage} />
      <Typography role="status" variant="body2" noWrap sx={{ color: 'text.secondary' }}>
        {step.message}
      </Typography>
    </DialogFrame>
  )
}
