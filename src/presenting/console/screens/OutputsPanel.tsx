import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { useEffect } from 'react'
import { startOutputs } from '../outputs/outputReports.ts'
import { OutputsList } from './OutputsList.tsx'

/** The outputs from wherever the user is, not only where slides go on air. */
export function OutputsPanel({ onClose }: { onClose: () => void }) {
  useEffect(() => void startOutputs(), [])
  return (
    <Dialog open onClose={onClose} maxWidth="xs" fullWidth aria-labelledby="outputs-title">
      <DialogTitle id="outputs-title">Outputs</DialogTitle>
      <DialogContent>
        <OutputsList />
      </DialogContent>
      <DialogActions>
        <Button variant="outlined" onClick={onClose}>
          Done
        </Button>
      </DialogActions>
    </Dialog>
  )
}
