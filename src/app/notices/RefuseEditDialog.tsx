import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogContentText from '@mui/material/DialogContentText'
import DialogTitle from '@mui/material/DialogTitle'
import { useEditorStore } from '../../hooks/useEditorStore.ts'

const { getState } = useEditorStore
const consequence = 'Editing the words here would leave the slide showing the old text.'

/** Says why a slide's words can't be edited here, and offers to make it a plain design. */
export function RefuseEditDialog() {
  const prompt = useEditorStore((state) => state.refuseEditPrompt)
  if (!prompt) return null
  const { slideId, variantKey, slideName, note } = prompt
  const lacksTheme = prompt.reason === 'theme-missing'
  const dismiss = () => getState().dismissRefuseEditPrompt()
  return (
    <Dialog open fullWidth maxWidth="sm" onClose={dismiss} aria-labelledby="refuse-edit-title">
      <DialogTitle id="refuse-edit-title">
        {lacksTheme ? "This slide's theme isn't in this library." : "This slide can't be re-flowed on this version."}
      </DialogTitle>
      <DialogContent>
        <DialogContentText sx={{ fontWeight: 600 }}>{slideName}</DialogContentText>
        <DialogContentText>{note.endsWith('the old text.') ? note : `${note} ${consequence}`}</DialogContentText>
      </DialogContent>
      <DialogActions>
        <Button color="inherit" onClick={dismiss}>
          Cancel
        </Button>
        <Button onClick={() => getState().detachVariantForEditing(slideId, variantKey)}>
          Edit this slide as a design instead
        </Button>
      </DialogActions>
    </Dialog>
  )
}
