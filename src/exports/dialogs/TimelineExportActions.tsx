import Button from '@mui/material/Button'
import Tooltip from '@mui/material/Tooltip'
import { QuietButton } from '../../ui/dialogs/buttons.tsx'

interface Props {
  isBusy: boolean
  canExport: boolean
  onExport: () => void
  onCancel: () => void
  onClose: () => void
}
export function TimelineExportActions({ isBusy, canExport, onExport, onCancel, onClose }: Props) {
  if (isBusy) return <QuietButton onClick={onCancel}>Cancel export</QuietButton>
  return (
    <>
      <QuietButton onClick={onClose}>Close</QuietButton>
      <Tooltip title="Needs cloud storage — coming with cloud accounts" describeChild>
        <span>
          <QuietButton disabled>Save to cloud</QuietButton>
        </span>
      </Tooltip>
      <Button variant="outlined" disabled={!canExport} onClick={onExport}>
        Save to this computer…
      </Button>
    </>
  )
}
