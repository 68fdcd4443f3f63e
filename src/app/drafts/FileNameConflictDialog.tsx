import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { resolveFileNameConflict, useFileNameConflict } from './fileNameConflict.ts'

export function FileNameConflictDialog() {
  const { pending } = useFileNameConflict()
  if (!pending) return null
  const { filename, suggestedRename } = pending
  const cancel = () => resolveFileNameConflict({ action: 'cancel' })
  return (
    <Dialog open onClose={cancel} maxWidth="xs" fullWidth aria-labelledby="name-conflict-title">
      <DialogTitle id="name-conflict-title" sx={{ overflowWrap: 'anywhere' }}>
        A file named “{filename}” already exists
      </DialogTitle>
      <DialogContent sx={{ overflowWrap: 'anywhere' }}>Replace it, or keep both as “{suggestedRename}”?</DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={cancel}>
          Cancel
        </Button>
        <Button
          autoFocus
          variant="outlined"
          onClick={() => resolveFileNameConflict({ action: 'add-new-copy', filename: suggestedRename })}
        >
          Add New Copy
        </Button>
        <Button variant="contained" color="warning" onClick={() => resolveFileNameConflict({ action: 'replace' })}>
          Replace
        </Button>
      </DialogActions>
    </Dialog>
  )
}
