import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import type { SvgIconComponent } from '@mui/icons-material'

interface Props {
  label: string
  busyLabel: string
  Icon: SvgIconComponent
  isBusy: boolean
  canExport: boolean
  onExport: () => void
  /** While it runs, this ends the export; null where it can't be ended. */
  onCancel: (() => void) | null
}
export const ExportActions = ({ label, busyLabel, Icon, isBusy, canExport, onExport, onCancel }: Props) => (
  <>
    <Button color="inherit" disabled={!onCancel} onClick={() => onCancel?.()}>
      Cancel
    </Button>
    <Button variant="outlined" disabled={isBusy || !canExport} onClick={onExport} sx={{ gap: 1 }}>
      {isBusy ? <CircularProgress aria-hidden size={16} color="inherit" /> : <Icon aria-hidden sx={{ fontSize: 18 }} />}
      {isBusy ? busyLabel : label}
    </Button>
  </>
)
