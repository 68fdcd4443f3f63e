import { lazy, Suspense } from 'react'
import { ErrorBoundary } from '../app/index.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { usePlaylistDialog } from './playlistDialogs.ts'

const Panel = lazy(async () => ({ default: (await import('./running/RunningPanel.tsx')).RunningPanel }))
const Overlay = lazy(async () => ({ default: (await import('./overlay/PlaylistOverlay.tsx')).PlaylistOverlay }))
const OpenDialog = lazy(async () => ({ default: (await import('./OpenPlaylistDialog.tsx')).OpenPlaylistDialog }))
const MissingSongs = lazy(async () => ({
  default: (await import('./plans/AutoGenerateMissingSongsDialog.tsx')).AutoGenerateMissingSongsDialog,
}))

/** The order of the service, beside the console's slides. A fault in it must not take those away. */
export const PlaylistPanel = () => (
  <ErrorBoundary componentName="the playlist">
    <Suspense fallback={null}>
      <Panel />
    </Suspense>
  </ErrorBoundary>
)

/** What lies over every screen; each loads when it is first asked for. */
export function PlaylistDialogs() {
  const overlay = useEditorStore((state) => state.playlistOverlay)
  const prompt = useEditorStore((state) => state.pcoAutoGenPrompt)
  const { dialog } = usePlaylistDialog()
  return (
    <>
      <Suspense fallback={null}>{overlay && <Overlay overlay={overlay} />}</Suspense>
      <Suspense fallback={null}>{dialog && <OpenDialog dialog={dialog} />}</Suspense>
      <Suspense fallback={null}>{prompt && !dialog && <MissingSongs prompt={prompt} />}</Suspense>
    </>
  )
}
