import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { MainButton, QuietButton } from '../../ui/dialogs/buttons.tsx'
import { resolveFileNameConflict, useFileNameConflict } from './fileNameConflict.ts'

export function FileNameConflictDialog() {
  const { pending } = useFileNameConflict()
  if (!pending) return null
  const { filename, suggestedRename } = pending
  const cancel = () => resolveFileNameConflict({ action: 'cancel' })
  return (
    <DialogFrame
      title={<>A file named “{filename}” already exists</>}
      onClose={cancel}
      contentSx={{ overflowWrap: 'anywhere' }}
      actions={
        <>
          <QuietButton onClick={cancel}>Cancel</QuietButton>
          <QuietButton
            autoFocus
            onClick={() => resolveFileNameConflict({ action: 'add-new-copy', filename: suggestedRename })}
          >
            Add New Copy
          </QuietButton>
          <MainButton onClick={() => resolveFileNameConflict({ action: 'replace' })}>Replace</MainButton>
        </>
      }
    >
      Replace it, or keep both as “{suggestedRename}”?
    </DialogFrame>
  )
}
