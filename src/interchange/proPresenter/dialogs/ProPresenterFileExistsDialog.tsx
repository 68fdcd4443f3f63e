import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import { useId } from 'react'

interface Props {
  filename: string
  onCancel: () => void
  onSaveAsNew: () => void
  onOverwrite: () => void
}
export function ProPresenterFileExistsDialog({ filename, onCancel, onSaveAsNew, onOverwrite }: Props) {
  const titleId = useId()
  return (
    <Dialog open fullWidth maxWidth="xs" onClose={onCancel} aria-labelledby={titleId}>
      <DialogTitle id={titleId}>File Already Exists</DialogTitle>
      <DialogContent sx={{ overflowWrap: 'anywhere' }}>
        <b>{filename}</b> already exists in your ProPresenter library.
      </DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={onCancel}>
          Cancel
        </Button>
        <Button variant="outlined" onClick={onSaveAsNew}>
          Save as New
        </Button>
        <Button variant="contained" onClick={onOverwrite}>
          Overwrite
        </Button>
      </DialogActions>
    </Dialog>
  )
}
