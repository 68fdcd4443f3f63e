import Dialog from '@mui/material/Dialog'
import type { PlaylistOverlay as OverlayState } from '../../hooks/editorStore/playlistSlice.ts'
import { findPlaylist } from '../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { Remark } from '../parts.tsx'
import { PlanPreview } from '../plans/PlanPreview.tsx'
import { OverlayHeader } from './OverlayHeader.tsx'
import { overlayId } from './overlayKeys.ts'
import { PlaylistEditor } from './PlaylistEditor.tsx'

const Missing = () => (
  <>
    <OverlayHeader title="Playlist" facts={null} />
    <Remark>This playlist is not in the workspace right now.</Remark>
  </>
)

/** Takes the whole window, and with it the keys: nothing behind it changes by accident. */
export function PlaylistOverlay({ overlay }: { overlay: OverlayState }) {
  const playlist = useEditorStore((state) => findPlaylist(state, overlay.playlistId))
  return (
    <Dialog
      open
      fullScreen
      id={overlayId}
      transitionDuration={0}
      onClose={() => useEditorStore.getState().closePlaylistOverlay()}
      slotProps={{
        paper: { 'aria-label': 'Playlist', sx: { bgcolor: 'var(--bg-default)', border: 0, borderRadius: 0 } },
      }}
    >
      {playlist && <PlaylistEditor key={playlist.id} playlist={playlist} />}
      {!playlist &&
        (overlay.planId ? <PlanPreview planId={overlay.planId} serviceTypeId={overlay.serviceTypeId} /> : <Missing />)}
    </Dialog>
  )
}
