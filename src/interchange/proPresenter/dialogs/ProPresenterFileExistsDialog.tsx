import { DialogFrame } from '../../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../../ui/dialogs/buttons.tsx'

interface Props {
  filename: string
  onCancel: () => void
  onSaveAsNew: () => void
  onOverwrite: () => void
}
export function ProPresenterFileExistsDialog({ filename, onCancel, onSaveAsNew, onOverwrite }: Props) {
  return (
    <DialogFrame
      title="File Already Exists"
      onClose={onCancel}
      contentSx={{ overflowWrap: 'anywhere' }}
      actions={
        <>
          <QuietButton onClick={onCancel}>Cancel</QuietButton>
          <QuietButton onClick={onSaveAsNew}>Save as New</QuietButton>
          <MainButton onClick={onOverwrite}>Overwrite</MainButton>
        </>
      }
    >
      <b>{filename}</b> already exists in your ProPresenter library.
    </DialogFrame>
  )
}
