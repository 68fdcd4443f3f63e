import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import List from '@mui/material/List'
import ListItemButton from '@mui/material/ListItemButton'
import ListItemText from '@mui/material/ListItemText'
import Typography from '@mui/material/Typography'
import type { Playlist } from '../../services/playlists/records.ts'
import { describeSize } from '../overlay/playlistTexts.ts'
import { playlistDialogs } from '../playlistDialogs.ts'
import { ovcSelectActivePlaylist } from './runsheet.ts'

export const newPlaylistEntries = [
  { label: 'New playlist…', act: () => playlistDialogs.open({ kind: 'new', playlistType: 'hesk', source: 'control' }) },
  { label: 'Import from Planning Center…', act: () => playlistDialogs.open({ kind: 'import', source: 'control' }) },
]

/** While the console runs none. */
export const PlaylistChoice = ({ playlists }: { playlists: Playlist[] }) => (
  <>
    <Box sx={{ p: 1.5, pb: 0.5 }}>
      <Typography variant="h6" component="h2">
        Playlists
      </Typography>
      <Typography variant="body2" color="textSecondary" sx={{ mt: 0.5 }}>
        {playlists.length ? 'Choose the service to run.' : 'Put the songs and slides of a service in their order.'}
      </Typography>
    </Box>
    <List dense disablePadding sx={{ px: 0.5, overflowY: 'auto' }}>
      {playlists.map((playlist) => (
        <ListItemButton
          key={playlist.id}
          aria-label={`Run ${playlist.name}`}
          onClick={() => void ovcSelectActivePlaylist(playlist.id)}
          sx={{ px: 1, borderRadius: 'var(--radius-md)' }}
        >
          <ListItemText
            primary={playlist.name}
            secondary={describeSize(playlist)}
            slotProps={{ primary: { sx: { fontSize: 14, fontWeight: 500, overflowWrap: 'anywhere' } } }}
          />
        </ListItemButton>
      ))}
    </List>
    <Box sx={{ display: 'grid', gap: 0.5, p: 1.5 }}>
      {newPlaylistEntries.map(({ label, act }, index) => (
        <Button key={label} variant={index ? 'text' : 'outlined'} size={index ? 'small' : 'medium'} onClick={act}>
          {label}
        </Button>
      ))}
    </Box>
  </>
)
