import { useEditorStore } from '../hooks/useEditorStore.ts'

/** Before the window closes: changes that wait for their turn reach the file. */
export async function flushPlaylists(): Promise<void> {
  const state = useEditorStore.getState()
  // Its turn comes after all of theirs.
  if (state.playlists.length) await state.refreshPlaylists('').catch(() => {})
}
