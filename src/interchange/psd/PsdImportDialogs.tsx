import { fileNameForName } from '../../services/projectFolder/fileNames.ts'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'
import { handleImportPSDBatch } from './importPsds.ts'
import { psdBaseName } from './readPsd.ts'

interface NameProps {
  defaultName: string
  psdCount: number
  onCommit: (name: string) => void
  onCancel: () => void
}
function PsdPackNameDialog({ defaultName, psdCount, onCommit, onCancel }: NameProps) {
  const [typed, setTyped] = useState(defaultName)
  const name = typed.trim()
  const submit = () => {
    if (name) onCommit(name)
  }
  return (
    <DialogFrame
      title="Name this PSD pack"
      onClose={onCancel}
      onSubmit={submit}
      actions={
        <SubmitButtons onCancel={onCancel} disabled={!name}>
          Import
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        fullWidth
        margin="dense"
        label={`File name for ${psdCount} PSDs`}
        value={typed}
        helperText={name ? `Will save as ${fileNameForName(name)}` : 'Required'}
        onFocus={({ target }) => target.select()}
        onChange={({ target }) => setTyped(target.value)}
      />
    </DialogFrame>
  )
}

export function PsdImportDialogs({ files, onClose }: { files: readonly File[]; onClose: () => void }) {
  const start = (name: string) => {
    onClose()
    void handleImportPSDBatch(files, name)
  }
  const defaultName = psdBaseName(files[0]!.name)
  return <PsdPackNameDialog defaultName={defaultName} psdCount={files.length} onCommit={start} onCancel={onClose} />
}
