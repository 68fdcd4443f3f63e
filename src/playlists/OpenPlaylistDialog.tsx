import type { NewPlaylist } from '../hooks/editorStore/playlistSlice.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { CalendarScreen } from './calendar/CalendarScreen.tsx'
import { NewPlaylistDialog } from './NewPlaylistDialog.tsx'
import { ImportFromPlanningCenterDialog } from './plans/ImportFromPlanningCenterDialog.tsx'
import { playlistDialogs, type PlaylistDialog } from './playlistDialogs.ts'
import { showNewPlaylist } from './showPlaylist.ts'

export function OpenPlaylistDialog({ dialog }: { dialog: PlaylistDialog }) {
  if (dialog.kind === 'calendar') return <CalendarScreen onClose={playlistDialogs.close} />
  if (dialog.kind === 'import') return <ImportFromPlanningCenterDialog {...dialog} onClose={playlistDialogs.close} />
  const create = async (wanted: NewPlaylist) => {
    // Whoever types on at once would press "New playlist…" again until the overlay is there.
    const [{ id }] = await Promise.all([
      useEditorStore.getState().addPlaylist('', wanted),
      import('./overlay/PlaylistOverlay.tsx'),
    ])
    playlistDialogs.close()
    await showNewPlaylist(id, dialog.source)
  }
  return <NewPlaylistDialog initialType={dialog.playlistType} onCreate={create} onClose={playlistDialogs.close} />
}
