import Close from '@mui/icons-material/Close'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import IconButton from '@mui/material/IconButton'
import TextField from '@mui/material/TextField'
import ToggleButton from '@mui/material/ToggleButton'
import ToggleButtonGroup from '@mui/material/ToggleButtonGroup'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import { readLocal, writeLocal } from '../services/app/localValues.ts'
import { pickFolder } from '../services/app/pickFolder.ts'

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
  const create = (event: SubmitEvent) => {
    event.preventDefault()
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
    <Dialog open={open} onClose={cancel} maxWidth="xs" fullWidth aria-labelledby="new-project-title">
      <form onSubmit={create}>
        <DialogTitle id="new-project-title" sx={{ pr: 6 }}>
          New Project
        </DialogTitle>
        <IconButton
          aria-label="Close"
          disabled={isCreating}
          onClick={cancel}
          sx={{ position: 'absolute', right: 12, top: 12 }}
        >
          <Close fontSize="small" />
        </IconButton>
        <DialogContent>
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
        </DialogContent>
        <DialogActions>
          <Button color="inherit" disabled={isCreating} onClick={cancel}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!wanted || isCreating}>
            {isCreating ? 'Creating...' : 'Create Project'}
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
