import { useEditorStore } from '../useEditorStore.ts'

/** Without an item, the slides become a new row at the playlist's end. */
export interface PlaylistHandoff {
  playlistId: string
  itemId: string | null
}

let asked: PlaylistHandoff | null = null
export const askedHandoff = (): PlaylistHandoff | null => asked

/** Until the person leaves Edit, a document's slides can be saved to this playlist. */
export function beginPlaylistHandoff(playlistId: string): void {
  asked = { playlistId, itemId: null }
  useEditorStore.getState().closePlaylistOverlay()
  useEditorStore.getState().setEditorMode('document')
  const stop = useEditorStore.subscribe(({ editorMode }) => {
    if (editorMode === 'document') return
    asked = null
    stop()
  })
}
