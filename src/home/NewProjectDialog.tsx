import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import { readLocal, writeLocal } from '../services/app/localValues.ts'
import { pickFolder } from '../services/app/pickFolder.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../ui/dialogs/buttons.tsx'

const folderKey = 'hesk-editor-new-project-folder'
const shortLabel = (folder: string) => folder.split(/[\\/]/).findLast(Boolean) ?? folder

interface LocationProps {
  /** Null: the workspace. */
  folder: string | null
  choose: (folder: string | null) => void
  disabled: boolean
}
function Location({ folder, choose, disabled }: LocationProps) {
  const [remembered, setRemembered] = useState(() => readLocal<string>(folderKey))
  const pickAnother = async () => {
    const picked = await pickFolder({ from: remembered })
    if (!picked) return
    writeLocal(folderKey, picked)
    setRemembered(picked)
    choose(picked)
  }
  return (
    <Box sx={{ mt: 2.5 }}>
      <Typography component="h3" sx={{ mb: 1, fontSize: 13, color: 'text.secondary' }}>
        Location
      </Typography>
      <Box sx={{ display: 'flex', flexWrap: 'wrap', gap: 1 }}>
        <ToggleButtonGroup
          exclusive
          size="small"
          value={folder ?? ''}
          disabled={disabled}
          aria-label="Location"
          onChange={(_event, next: string | null) => next !== null && choose(next || null)}
        >
          <ToggleButton value="">Workspace</ToggleButton>
          {remembered && (
            <ToggleButton value={remembered} title={remembered} sx={{ textTransform: 'none' }}>
              {shortLabel(remembered)}
            </ToggleButton>
          )}
        </ToggleButtonGroup>
        <Button color="inherit" disabled={disabled} onClick={() => void pickAnother()}>
          Choose folder…
        </Button>
      </Box>
    </Box>
  )
}

interface Props {
  open: boolean
  onClose: () => void
  /** Without a folder it goes into the workspace. */
  onCreateProject: (name: string, folder?: string) => void
  isCreating?: boolean
}
/** A name and a place for a new project. */
export function NewProjectDialog({ open, onClose, onCreateProject, isCreating = false }: Props) {
  const [name, setName] = useState('')
  const [folder, setFolder] = useState<string | null>(null)
  const [problem, setProblem] = useState('')
  const wanted = name.trim()
  const cancel = () => {
    if (isCreating) return
    setName('')
    setProblem('')
    setFolder(null)
    onClose()
  }
  const create = () => {
    if (isCreating) return
    const found = !wanted
      ? 'Please enter a project name'
      : wanted.length < 2
        ? 'Project name must be at least 2 characters'
        : ''
    setProblem(found)
    if (!found) onCreateProject(wanted, folder ?? undefined)
  }
  return (
    <DialogFrame
      open={open}
      title="New Project"
      onClose={cancel}
      onSubmit={create}
      actions={
        <SubmitButtons onCancel={cancel} isBusy={isCreating} disabled={!wanted || isCreating}>
          {isCreating ? 'Creating...' : 'Create Project'}
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        fullWidth
        label="Project Name"
        placeholder="e.g., Easter Series 2026"
        value={name}
        disabled={isCreating}
        error={Boolean(problem)}
        helperText={problem}
        slotProps={{ inputLabel: { shrink: true } }}
        sx={{ mt: 1 }}
        onChange={(event) => {
          setName(event.target.value)
          setProblem('')
        }}
      />
      <Location folder={folder} choose={setFolder} disabled={isCreating} />
      {folder && (
        <Typography sx={{ mt: 1.5, fontSize: 13, overflowWrap: 'anywhere' }}>
          {`Lands in ${folder}/${wanted || '…'} and joins your shared projects.`}
        </Typography>
      )}
    </DialogFrame>
  )
}
