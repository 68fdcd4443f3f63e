import DialogContentText from '@mui/material/DialogContentText'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'

const { getState } = useEditorStore
const consequence = 'Editing the words here would leave the slide showing the old text.'

/** Says why a slide's words can't be edited here, and offers to make it a plain design. */
export function RefuseEditDialog() {
  const prompt = useEditorStore((state) => state.refuseEditPrompt)
  if (!prompt) return null
  const { slideId, variantKey, slideName, note } = prompt
  const lacksTheme = prompt.reason === 'theme-missing'
  const dismiss = () => getState().dismissRefuseEditPrompt()
  const detach = () => {
    getState().detachVariantForEditing(slideId, variantKey)
    // Somebody else may have deleted the slide, or made it a design, while this was open.
    dismiss()
  }
  return (
    <DialogFrame
      title={
        lacksTheme ? "This slide's theme isn't in this library." : "This slide can't be re-flowed on this version."
      }
      maxWidth="sm"
      onClose={dismiss}
      actions={
        <>
          <QuietButton onClick={dismiss}>Cancel</QuietButton>
          <MainButton onClick={detach}>Edit this slide as a design instead</MainButton>
        </>
      }
    >
      <DialogContentText sx={{ fontWeight: 600 }}>{slideName}</DialogContentText>
      <DialogContentText>{note.endsWith('the old text.') ? note : `${note} ${consequence}`}</DialogContentText>
    </DialogFrame>
  )
}
