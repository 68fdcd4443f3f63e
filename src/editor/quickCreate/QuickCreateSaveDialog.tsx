import Alert from '@mui/material/Alert'
import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import { useState, type SubmitEvent } from 'react'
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
  const create = (event: SubmitEvent) => {
    event.preventDefault()
    if (!isReady) return
    setProgress({ isCreating: true })
    const location = kind === 'newProject' ? { kind, name: (projectName ?? name).trim() } : { kind }
    onCreate(name.trim(), location).catch((failure: unknown) => setProgress({ error: (failure as Error).message }))
  }
  return (
    <Dialog open onClose={() => !isCreating && onClose()} maxWidth="xs" fullWidth aria-labelledby="quick-create-save">
      <form onSubmit={create}>
        <DialogTitle id="quick-create-save">Save</DialogTitle>
        <DialogContent sx={{ display: 'grid', gap: 2, '&&': { pt: 1 } }}>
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
          <TextField
            select
            label="Save to"
            value={kind}
            disabled={isCreating}
            onChange={(event) => setKind(event.target.value as Kind)}
          >
            <MenuItem value="library">Library</MenuItem>
            {openProject && <MenuItem value="project">{`Project: ${openProject.name}`}</MenuItem>}
            <MenuItem value="newProject">New project</MenuItem>
          </TextField>
          {kind === 'newProject' && (
            <TextField
              label="New project name"
              value={projectName ?? name}
              disabled={isCreating}
              onChange={(event) => setProjectName(event.target.value)}
            />
          )}
          {error && <Alert severity="error">{error}</Alert>}
        </DialogContent>
        <DialogActions>
          <Button color="inherit" disabled={isCreating} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!isReady}>
            {isCreating ? 'Creating...' : 'Create'}
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
