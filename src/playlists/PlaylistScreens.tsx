import { lazy, Suspense, useEffect } from 'react'
import { readPageSettings } from '../../bridge/pageSettings.ts'
import { ErrorBoundary } from '../ui/errors/ErrorBoundary.tsx'
import { projectStarted } from '../projects/projectStart.ts'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import { usePlaylistDialog } from './playlistDialogs.ts'

const Panel = lazy(async () => ({
  default: (await import('./running/HeskPlaylistControlPanel.tsx')).HeskPlaylistControlPanel,
}))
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

/** Loads when it is first shown: put it in a `Suspense`. */
export const CalendarEventPickerDialog = lazy(async () => ({
  default: (await import('./calendar/CalendarEventPickerDialog.tsx')).CalendarEventPickerDialog,
}))

/** Loads when it is first shown: put it in a `Suspense`. */
export const AddPresentationDialog = lazy(async () => ({
  default: (await import('./adding/AddPresentationDialog.tsx')).AddPresentationDialog,
}))

/** Schedules play whatever screen is shown, from the window that drives the outputs. */
function useSchedules(): void {
  useEffect(() => {
    if (readPageSettings(location.search).isSecondEditor) return undefined
    const watching = projectStarted().then(async () => (await import('./calendar/watchSchedules.ts')).watchSchedules())
    return () => void watching.then((end) => end())
  }, [])
}

/** What lies over every screen; each loads when it is first asked for. */
export function PlaylistDialogs() {
  const overlay = useEditorStore((state) => state.playlistOverlay)
  const prompt = useEditorStore((state) => state.pcoAutoGenPrompt)
  const { dialog } = usePlaylistDialog()
  useSchedules()
  return (
    <>
      <Suspense fallback={null}>{overlay && <Overlay overlay={overlay} />}</Suspense>
      <Suspense fallback={null}>{dialog && <OpenDialog dialog={dialog} />}</Suspense>
      <Suspense fallback={null}>{prompt && !dialog && <MissingSongs prompt={prompt} />}</Suspense>
    </>
  )
}
