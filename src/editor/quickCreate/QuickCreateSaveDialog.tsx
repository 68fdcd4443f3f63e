import Alert from '@mui/material/Alert'
import TextField from '@mui/material/TextField'
import { useState } from 'react'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'
import { SaveLocationPicker } from '../../ui/fields/SaveLocationPicker.tsx'
import { openSaveProject, type QuickCreateLocation } from './createFromQuickCreate.ts'

interface Props {
  initialName: string
  isLibraryFirstContent: boolean
  onClose: () => void
  onCreate: (name: string, location: QuickCreateLocation) => Promise<void>
}
type Kind = QuickCreateLocation['kind']
const isName = (text: string) => text.trim().length >= 2

export function QuickCreateSaveDialog({ initialName, isLibraryFirstContent, onClose, onCreate }: Props) {
  const [openProject] = useState(openSaveProject)
  const [name, setName] = useState(initialName)
  const [kind, setKind] = useState<Kind>(isLibraryFirstContent ? 'library' : openProject ? 'project' : 'newProject')
  /** Null while it follows the file's name. */
  const [projectName, setProjectName] = useState<string | null>(null)
  const [{ isCreating = false, error }, setProgress] = useState<{ isCreating?: boolean; error?: string }>({})
  const isReady = !isCreating && isName(name) && (kind !== 'newProject' || isName(projectName ?? name))
  const create = () => {
    if (!isReady) return
    setProgress({ isCreating: true })
    const location = kind === 'newProject' ? { kind, name: (projectName ?? name).trim() } : { kind }
    onCreate(name.trim(), location).catch((failure: unknown) => setProgress({ error: (failure as Error).message }))
  }
  return (
    <DialogFrame
      title="Save"
      isBusy={isCreating}
      onClose={onClose}
      onSubmit={create}
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <SubmitButtons onCancel={onClose} isBusy={isCreating} disabled={!isReady}>
          {isCreating ? 'Creating...' : 'Create'}
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        label="Name"
        value={name}
        disabled={isCreating}
        onFocus={(event) => event.target.select()}
        onChange={(event) => {
          setName(event.target.value)
          setProgress({})
        }}
      />
      <SaveLocationPicker
        locationKind={kind}
        onLocationKindChange={setKind}
        openProject={openProject}
        newProjectName={projectName ?? name}
        onNewProjectNameChange={setProjectName}
        disabled={isCreating}
      />
      {error && <Alert severity="error">{error}</Alert>}
    </DialogFrame>
  )
}
