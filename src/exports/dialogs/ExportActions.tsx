import CircularProgress from '@mui/material/CircularProgress'
import type { SvgIconComponent } from '@mui/icons-material'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

interface Props {
  label: string
  busyLabel: string
  Icon: SvgIconComponent
  isBusy: boolean
  canExport: boolean
  onExport: () => void
  /** While it runs, this ends the export; null where it can't be ended. */
  onCancel: (() => void) | null
  cancelLabel?: string
  /** For a wait without a progress bar. Where the processor draws the window, a turning wheel slows the export down. */
  spins?: boolean
}
export function ExportActions(props: Props) {
  const { label, busyLabel, Icon, isBusy, canExport, onExport, onCancel, cancelLabel = 'Cancel', spins = false } = props
  const isSpinning = isBusy && spins
  return (
    <>
      <QuietButton disabled={!onCancel} onClick={() => onCancel?.()}>
        {cancelLabel}
      </QuietButton>
      <MainButton disabled={isBusy || !canExport} onClick={onExport} sx={{ gap: 1 }}>
        {isSpinning ? <CircularProgress aria-hidden size={16} color="inherit" /> : <Icon sx={{ fontSize: 18 }} />}
        {isBusy ? busyLabel : label}
      </MainButton>
    </>
  )
}
