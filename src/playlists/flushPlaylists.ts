import { useEditorStore } from '../hooks/useEditorStore.ts'

/** Before the window closes: a note that is still being typed, and changes that wait for their turn, reach the file. */
export async function flushPlaylists(): Promise<void> {
  const state = useEditorStore.getState()
  if (state.playlistOverlay && document.activeElement instanceof HTMLElement) document.activeElement.blur()
  // Its turn comes after all of theirs.
  if (state.playlists.length) await state.refreshPlaylists('').catch(() => {})
}
