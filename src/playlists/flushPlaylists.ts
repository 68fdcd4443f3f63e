import { failedPlaylistChanges } from '../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'

/** Before the window closes: changes that wait for their turn reach the file. Answers in a sentence when one can't. */
export async function flushPlaylists(): Promise<string | null> {
  const state = useEditorStore.getState()
  const before = failedPlaylistChanges()
  // Its turn comes after all of theirs.
  if (state.playlists.length) await state.refreshPlaylists('').catch(() => {})
  return failedPlaylistChanges() > before ? 'Your last change of the playlist could not be saved.' : null
}
