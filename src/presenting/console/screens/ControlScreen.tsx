import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { useEffect, useState } from 'react'
import { livePalette, onKeys } from '../../../app/index.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { isRunningPlaylist } from '../deck/deck.ts'
import { presentOpenFile } from '../deck/presentOpenFile.ts'
import { ovcNextSlide } from '../air/stepping.ts'
import { startOutputs } from '../outputs/outputReports.ts'
import { resumeSlideOnAir } from '../air/resumeSlideOnAir.ts'
import { consoleParts } from './parts.ts'
import { ProgramColumn } from './ProgramColumn.tsx'
import { SlideGrid } from './SlideGrid.tsx'

const NothingToPresent = () => (
  <Box sx={{ height: '100%', display: 'grid', placeItems: 'center', p: 3, textAlign: 'center' }}>
    <Box>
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

/** Where slides go on air. */
export function ControlScreen() {
  const isReady = useOpenFile()
  const hasSlides = useEditorStore((state) => state.ovcCurrentPresentationSlides.length > 0)
  const { PlaylistPanel } = consoleParts
  useEffect(() => void startOutputs(), [])
  useEffect(() => onKeys('mode', nextBySpace), [])
  return (
    <Box sx={{ height: '100%', display: 'flex', bgcolor: livePalette.pageBg, color: livePalette.textPrimary }}>
      {PlaylistPanel && (
        <Box
          sx={{
            width: 'clamp(220px, 19vw, 300px)',
            flexShrink: 0,
            display: 'flex',
            flexDirection: 'column',
            bgcolor: livePalette.zoneBg,
            borderRight: '1px solid var(--border-subtle)',
          }}
        >
          <PlaylistPanel />
        </Box>
      )}
      <Box component="main" aria-label="Slides" sx={{ flex: 1, minWidth: 0, overflowY: 'auto' }}>
        {hasSlides && <SlideGrid />}
        {!hasSlides && isReady && <NothingToPresent />}
        {!hasSlides && !isReady && (
          <Box sx={{ height: '100%', display: 'grid', placeItems: 'center' }}>
            <CircularProgress aria-label="Loading" size={28} />
          </Box>
        )}
      </Box>
      <ProgramColumn />
    </Box>
  )
}
