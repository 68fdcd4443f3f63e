import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'

export type SaveLocationKind = 'library' | 'project' | 'newProject'
interface Props {
  locationKind: SaveLocationKind
  onLocationKindChange: (kind: SaveLocationKind) => void
  openProject: { name: string } | null | undefined
  newProjectName: string
  onNewProjectNameChange: (name: string) => void
  disabled?: boolean
}

export const SaveLocationPicker = ({
  locationKind,
  onLocationKindChange,
  openProject,
  newProjectName,
  onNewProjectNameChange,
  disabled = false,
}: Props) => (
  <>
    <TextField
      select
      label="Save to"
      value={locationKind}
      disabled={disabled}
      onChange={(event) => onLocationKindChange(event.target.value as SaveLocationKind)}
    >
      <MenuItem value="library">Library</MenuItem>
      {openProject && <MenuItem value="project">{`Project: ${openProject.name}`}</MenuItem>}
      <MenuItem value="newProject">New project</MenuItem>
    </TextField>
    {locationKind === 'newProject' && (
      <TextField
        label="New project name"
        value={newProjectName}
        disabled={disabled}
        onChange={(event) => onNewProjectNameChange(event.target.value)}
      />
    )}
  </>
)
