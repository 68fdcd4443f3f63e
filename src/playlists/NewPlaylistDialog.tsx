import Button from '@mui/material/Button'
import Dialog from '@mui/material/Dialog'
import DialogActions from '@mui/material/DialogActions'
import DialogContent from '@mui/material/DialogContent'
import DialogTitle from '@mui/material/DialogTitle'
import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState, type SubmitEvent } from 'react'
import type { NewPlaylist } from '../hooks/editorStore/playlistSlice.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { errorText } from '../services/app/errorText.ts'
import { toastService } from '../services/app/toastService.ts'
import type { PlaylistType } from '../services/playlists/records.ts'

interface Props {
  initialType: PlaylistType
  onCreate: (wanted: NewPlaylist) => Promise<void>
  onClose: () => void
}

function ThemeNote() {
  const themeName = useEditorStore((state) => state.getActiveTheme()?.name)
  return (
    <Typography variant="body2" color="textSecondary">
      {themeName ? `Follows your active theme, “${themeName}”.` : 'Follows whichever theme is active when it plays.'}{' '}
      You can give this playlist its own theme, or override single items, anytime.
    </Typography>
  )
}

export function NewPlaylistDialog({ initialType, onCreate, onClose }: Props) {
  const [name, setName] = useState('')
  const [playlistType, setType] = useState(initialType)
  const [isBusy, setBusy] = useState(false)
  const isReady = name.trim() !== '' && !isBusy
  const create = async (event: SubmitEvent) => {
    event.preventDefault()
    if (!isReady) return
    setBusy(true)
    await onCreate({ name: name.trim(), playlistType }).catch((error: unknown) => {
      toastService.error(`Could not create the playlist: ${errorText(error)}`)
    })
    setBusy(false)
  }
  return (
    <Dialog open onClose={() => !isBusy && onClose()} maxWidth="xs" fullWidth aria-labelledby="new-playlist-title">
      <form onSubmit={(event) => void create(event)}>
        <DialogTitle id="new-playlist-title">New Playlist</DialogTitle>
        <DialogContent sx={{ display: 'grid', gap: 2, '&&': { pt: 1 } }}>
          <TextField autoFocus label="Name" value={name} onChange={({ target }) => setName(target.value)} />
          <TextField
            select
            label="Type"
            value={playlistType}
            onChange={({ target }) => setType(target.value as PlaylistType)}
          >
            <MenuItem value="hesk">Orvane Playlist — drives the Hesk renderer</MenuItem>
            <MenuItem value="propresenter">ProPresenter Playlist — drives ProPresenter</MenuItem>
          </TextField>
          <ThemeNote />
        </DialogContent>
        <DialogActions>
          <Button color="inherit" disabled={isBusy} onClick={onClose}>
            Cancel
          </Button>
          <Button type="submit" variant="contained" disabled={!isReady}>
            Create
          </Button>
        </DialogActions>
      </form>
    </Dialog>
  )
}
