import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { ErrorBoundary, livePalette, onKeys } from '../../../app/index.ts'
import { loadedPlaylistItem, runningPlaylist } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { PlaylistPanel } from '../../../playlists/index.ts'
import { isPendingRef } from '../../../services/playlists/items.ts'
import { resumeSlideOnAir } from '../air/resumeSlideOnAir.ts'
import { ovcNextSlide } from '../air/stepping.ts'
import { isRunningPlaylist } from '../deck/deck.ts'
import { presentOpenFile } from '../deck/presentOpenFile.ts'
import { startOutputs } from '../outputs/outputReports.ts'
import { OrvanePresentationBar } from './bar/OrvanePresentationBar.tsx'
import { ProgramColumn } from './column/ProgramColumn.tsx'
import { ConsoleButtonRow } from './ConsoleButtonRow.tsx'
import { EmptyPresentationSlot } from './grid/EmptyPresentationSlot.tsx'
import { SlideGrid } from './grid/SlideGrid.tsx'
import { centred } from './controls.tsx'
import { ProPresenterItemGrid } from './grid/ProPresenterItemGrid.tsx'
import { savedPlaylistItemTitle } from '../../../services/playlists/libraryFiles.ts'

const NothingToPresent = () => (
  <Box sx={centred}>
    <SlideshowOutlined sx={{ fontSize: 44, color: livePalette.textSecondary }} />
    <Typography variant="h1" sx={{ my: 1 }}>
      Nothing to present yet
    </Typography>
    <Typography sx={{ mb: 2.5, color: livePalette.textSecondary }}>
      Open a presentation or make one. Its slides then wait here for you.
    </Typography>
    <Button variant="contained" onClick={() => useEditorStore.getState().setEditorMode('design')}>
      Make slides
    </Button>
  </Box>
)

/** Follows the file that the editor has open, unless a playlist says what is shown. False until that is known. */
function useOpenFile(): boolean {
  const fileId = useEditorStore((state) => state.activeFileId)
  const isOfPlaylist = useEditorStore(isRunningPlaylist)
  const [isReady, setReady] = useState(false)
  useEffect(() => {
    let isCurrent = true
    void (isOfPlaylist ? Promise.resolve() : presentOpenFile())
      .catch((error: unknown) => console.error('[ovc] The open presentation could not be loaded:', error))
      .then(() => isCurrent && setReady(true))
      .then(resumeSlideOnAir)
      .catch((error: unknown) => console.error('[ovc] The slide on air could not be taken up again:', error))
    return () => {
      isCurrent = false
    }
  }, [fileId, isOfPlaylist])
  return isReady
}

/** The space bar goes on, also with the focus on the slide that was clicked last; other buttons keep it. */
function nextBySpace({ key, target }: KeyboardEvent): boolean {
  const element = target as HTMLElement
  if (key !== ' ' || !(element === document.body || element.matches('[data-testid=ovc-slide-tile]'))) return false
  void ovcNextSlide()
  return true
}

function WithoutDeck({ isReady }: { isReady: boolean }) {
  const item = useEditorStore(loadedPlaylistItem)
  const hasPlaylist = useEditorStore((state) => Boolean(runningPlaylist(state)?.items.length))
  if (item && (item.kind === 'divider' || !item.ref || isPendingRef(item.ref)))
    return <EmptyPresentationSlot key={item.id} item={item} />
  if (item?.ref.source === 'pp')
    return <ProPresenterItemGrid ppRef={{ uuid: item.ref.uuid, label: savedPlaylistItemTitle(item) }} />
  if (item || hasPlaylist)
    return (
      <Box sx={{ ...centred, color: livePalette.textSecondary }}>
        {item ? 'The slides of this item are not loaded.' : 'Select a runsheet item to preview slides'}
      </Box>
    )
  if (isReady) return <NothingToPresent />
  return (
    <Box sx={centred}>
      <CircularProgress aria-label="Loading" size={28} />
    </Box>
  )
}

function Deck() {
  const isReady = useOpenFile()
  const deck = useEditorStore((state) => state.ovcActivePresentationFile)
  return (
    <>
      {deck && <OrvanePresentationBar deck={deck} />}
      {/* Another presentation begins at its top. */}
      <Box key={deck?.id} sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
        {deck?.slides.length ? <SlideGrid deck={deck} /> : <WithoutDeck isReady={isReady} />}
      </Box>
    </>
  )
}

const column = { display: 'flex', flexDirection: 'column', minWidth: 0 }

/** Where slides go on air. A fault in one of its columns leaves the others working. */
export function ControlScreen() {
  useEffect(() => void startOutputs(), [])
  useEffect(() => onKeys('mode', nextBySpace), [])
  return (
    <Box
      sx={{
        height: '100%',
        display: 'grid',
        gridTemplate: 'minmax(0, 1fr) / clamp(220px, 19vw, 300px) minmax(0, 1fr) clamp(280px, 25vw, 420px)',
        bgcolor: livePalette.pageBg,
        color: livePalette.textPrimary,
      }}
    >
      <Box sx={{ ...column, bgcolor: livePalette.zoneBg, borderRight: '1px solid var(--border-subtle)' }}>
        <PlaylistPanel />
      </Box>
      <Box component="main" aria-label="Slides" sx={column}>
        <ErrorBoundary componentName="the slides">
          <Deck />
        </ErrorBoundary>
        <ErrorBoundary componentName="the buttons">
          <ConsoleButtonRow />
        </ErrorBoundary>
      </Box>
      <ErrorBoundary componentName="the live controls">
        <ProgramColumn />
      </ErrorBoundary>
    </Box>
  )
}
