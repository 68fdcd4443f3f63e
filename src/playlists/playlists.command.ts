import { command } from '../ui/commands/command.ts'
import type { PlaylistType } from '../services/playlists/records.ts'
import { playlistDialogs } from './playlistDialogs.ts'

const newPlaylist = (playlistType: PlaylistType) =>
  command({
    id: `new-playlist:${playlistType}`,
    run: ({ getState }) => playlistDialogs.open({ kind: 'new', playlistType, source: getState().editorMode }),
  })

export default [
  newPlaylist('hesk'),
  newPlaylist('propresenter'),
  command({
    id: 'calendar',
    title: 'Calendar and Schedules…',
    menuAfter: 'open-forms',
    run: () => playlistDialogs.open({ kind: 'calendar' }),
  }),
  command({
    id: 'new-playlist:pco',
    title: 'Import Playlist from Planning Center',
    run: ({ getState }) => playlistDialogs.open({ kind: 'import', source: getState().editorMode }),
  }),
]
