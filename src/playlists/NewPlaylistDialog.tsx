import MenuItem from '@mui/material/MenuItem'
import TextField from '@mui/material/TextField'
import Typography from '@mui/material/Typography'
import { useState } from 'react'
import type { NewPlaylist } from '../hooks/editorStore/playlistSlice.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { errorText } from '../services/app/errorText.ts'
import { toastService } from '../services/app/toastService.ts'
import type { PlaylistType } from '../services/playlists/records.ts'
import { DialogFrame } from '../ui/dialogs/DialogFrame.tsx'
import { SubmitButtons } from '../ui/dialogs/buttons.tsx'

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
  const create = async () => {
    if (!isReady) return
    setBusy(true)
    await onCreate({ name: name.trim(), playlistType }).catch((error: unknown) => {
      toastService.error(`Could not create the playlist: ${errorText(error)}`)
    })
    setBusy(false)
  }
  return (
    <DialogFrame
      title="New Playlist"
      isBusy={isBusy}
      onClose={onClose}
      onSubmit={create}
      contentSx={{ display: 'grid', gap: 2 }}
      actions={
        <SubmitButtons onCancel={onClose} isBusy={isBusy} disabled={!isReady}>
          Create
        </SubmitButtons>
      }
    >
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
    </DialogFrame>
  )
}
