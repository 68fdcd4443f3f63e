import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Snackbar from '@mui/material/Snackbar'
import { useState } from 'react'

interface Props {
  text: string
  onClose: () => void
  /** `run` reports its own failure. */
  action?: { label: string; busyLabel: string; run: () => Promise<void> } | undefined
}

/** Stays at the bottom left until it is closed or settled. */
export function WarningNotice({ text, onClose, action }: Props) {
  const [isBusy, setBusy] = useState(false)
  const run = () => {
    setBusy(true)
    void action!.run().finally(() => setBusy(false))
  }
  return (
    <Snackbar open anchorOrigin={{ vertical: 'bottom', horizontal: 'left' }}>
      <Alert severity="warning" variant="filled" onClose={onClose} sx={{ alignItems: 'center', maxWidth: 560 }}>
        {text}
        {action && (
          <Button color="inherit" size="small" sx={{ ml: 2 }} disabled={isBusy} onClick={run}>
            {isBusy ? action.busyLabel : action.label}
          </Button>
        )}
      </Alert>
    </Snackbar>
  )
}
