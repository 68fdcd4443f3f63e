import Alert from '@mui/material/Alert'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useState } from 'react'
import type { PlaceableMedia } from '../../services/projectFolder/assets/placeableMedia.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { openNamedProject } from '../files/workspaceProjects.ts'
import { DialogFrame } from '../../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../../ui/dialogs/buttons.tsx'
import type { CloudMedia } from './CloudMediaButton.tsx'
import type { NewContentLocation } from './createPresentationFromMedia.ts'

const CloudMediaButton = lazy(() => import('./CloudMediaButton.tsx'))

type Place = 'library' | 'currentProject' | 'otherProject'
interface Named {
  id: string
  name: string
}

/** The workspace's projects beside the library and the open one. */
function useOtherProjects(open: Named | null): Named[] {
  useLibraryRevision()
  return getLibraryService()
    .listProjects()
    .filter(({ id, role }) => role !== 'library' && id !== open?.id)
}

interface LocationProps {
  open: Named | null
  others: readonly Named[]
  place: Place
  setPlace: (place: Place) => void
  otherId: string
  setOtherId: (id: string) => void
  disabled: boolean
}
const LocationFields = ({ open, others, place, setPlace, otherId, setOtherId, disabled }: LocationProps) => (
  <>
    <TextField
      select
      label="Save to"
      value={place}
      disabled={disabled}
      onChange={(event) => setPlace(event.target.value as Place)}
    >
      <MenuItem value="library">Library</MenuItem>
      {open && <MenuItem value="currentProject">{`Project: ${open.name}`}</MenuItem>}
      <MenuItem value="otherProject">Choose another project…</MenuItem>
    </TextField>
    {place === 'otherProject' && (
      <TextField
        select
        label="Project"
        value={otherId}
        disabled={disabled || !others.length}
        onChange={(event) => setOtherId(event.target.value)}
      >
        {others.map(({ id, name }) => (
          <MenuItem key={id} value={id}>
            {name}
          </MenuItem>
        ))}
      </TextField>
    )}
  </>
)

interface Props {
  defaultName: string
  onClose: () => void
  /** Creates it, and says here how that went. */
  onConfirm: (name: string, location: NewContentLocation, cloudMedia: PlaceableMedia[]) => void
  /** More pictures and clips may be added from Dropbox or Google Drive. */
  offersCloud?: boolean
  isCreating?: boolean
  error?: string | null
}
/** A name and a place for a presentation that is made from pictures and clips. Mount it anew for each. */
export function NewPresentationDialog(props: Props) {
  const { defaultName, onClose, onConfirm, offersCloud, isCreating = false, error } = props
  const [cloud, setCloud] = useState<CloudMedia>({ medias: [], isDownloading: false })
  const [name, setName] = useState(defaultName)
  const [place, setPlace] = useState<Place>('library')
  const [otherId, setOtherId] = useState('')
  const [open] = useState(openNamedProject)
  const others = useOtherProjects(open)
  const other = others.find(({ id }) => id === otherId)
  const isReady =
    name.trim() !== '' && !isCreating && !cloud.isDownloading && (place !== 'otherProject' || other !== undefined)
  const project = place === 'currentProject' ? open : place === 'otherProject' ? (other ?? null) : null
  const where = place === 'library' ? 'Library' : (project?.name ?? 'a project')
  const confirm = () => {
    if (isReady)
      onConfirm(name.trim(), project ? { kind: 'project', projectId: project.id } : { kind: 'library' }, cloud.medias)
  }
  return (
    <DialogFrame
      title="New Presentation"
      isBusy={isCreating}
      onClose={onClose}
      onSubmit={confirm}
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <SubmitButtons onCancel={onClose} isBusy={isCreating} disabled={!isReady}>
          {isCreating ? 'Creating…' : 'Create'}
        </SubmitButtons>
      }
    >
      <TextField
        autoFocus
        label="Presentation Name"
        value={name}
        disabled={isCreating}
        onFocus={(event) => event.target.select()}
        onChange={(event) => setName(event.target.value)}
      />
      <LocationFields {...{ open, others, place, setPlace, otherId, setOtherId }} disabled={isCreating} />
      <Typography variant="body2" sx={{ color: 'text.secondary', overflowWrap: 'anywhere' }}>
        {`Saved to ${where} › ${name.trim() || 'Untitled'}.hesk`}
      </Typography>
      {error && <Alert severity="error">{error}</Alert>}
      <Suspense fallback={null}>
        {offersCloud && <CloudMediaButton {...cloud} disabled={isCreating} onChange={setCloud} />}
      </Suspense>
    </DialogFrame>
  )
}
