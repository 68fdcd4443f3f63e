import { runningPlaylist } from '../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { followRunsheet } from './running/followRunsheet.ts'
import { ovcSelectActivePlaylist } from './running/runsheet.ts'

const { getState } = useEditorStore

/** Opens it to be filled. A console without a playlist takes it; one in the middle of a service keeps its own. */
export async function showNewPlaylist(playlistId: string, source?: string): Promise<void> {
  await getState().openPlaylistOverlay(playlistId, source)
  if (source === 'control' && !runningPlaylist(getState())) await ovcSelectActivePlaylist(playlistId)
}

export async function presentPlaylist(playlistId: string): Promise<void> {
  await followRunsheet()
  await ovcSelectActivePlaylist(playlistId)
  getState().closePlaylistOverlay()
  getState().setEditorMode('control')
}
