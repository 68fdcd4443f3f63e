import PlaylistAdd from '@mui/icons-material/PlaylistAdd'
import Box from '@mui/material/Box'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import { deckIdOf } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { newPresentationItem } from '../../services/playlists/items.ts'
import type { Playlist } from '../../services/playlists/records.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { useLibraryRevision } from '../../services/projectFolder/library/useLibraryProjects.ts'
import { slideBearingKinds } from '../../model/fileBuilders.ts'
import { refOfFile } from '../adding/refOfFile.ts'
import { IconAction } from '../parts.tsx'
import { itemEditsOf } from '../rows/itemEdits.ts'
import { ovcSetSelectedItemId } from './runsheet.ts'

/** The way to slides that were made a moment ago and are in no playlist. */
export function OpenFileRow({ playlist, isShown }: { playlist: Playlist; isShown: boolean }) {
  useLibraryRevision()
  const file = useEditorStore(({ files, activeFileId }) => files.find(({ id }) => id === activeFileId))
  if (!file || !slideBearingKinds.has(file.fileType)) return null
  const isListed = playlist.items.some((item) => deckIdOf(item) === file.id)
  if (isListed && !isShown) return null
  const entry = isListed ? null : getLibraryService().getPresentationById(file.id)
  const add = async () => {
    const ref = entry && (await refOfFile(entry, playlist.playlistType))
    if (ref) await itemEditsOf(playlist.id).add(null, newPresentationItem(ref, file.name))
  }
  return (
    <Box sx={{ display: 'flex', alignItems: 'center', p: 0.5, borderTop: '1px solid var(--border-subtle)' }}>
      <ListItemButton
        dense
        selected={isShown}
        aria-label={`Show ${file.name}`}
        onClick={() => ovcSetSelectedItemId(null)}
        sx={{ minWidth: 0, px: 1, py: 0, borderRadius: 'var(--radius-md)' }}
      >
        <ListItemText primary={file.name} secondary="Open in the editor" slotProps={{ primary: { noWrap: true } }} />
      </ListItemButton>
      {entry && <IconAction label="Add to playlist" Icon={PlaylistAdd} onClick={add} />}
    </Box>
  )
}
