import SlideshowOutlined from '@mui/icons-material/SlideshowOutlined'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import CircularProgress from '@mui/material/CircularProgress'
import Typography from '@mui/material/Typography'
import { lazy, Suspense, useEffect, useState } from 'react'
import { livePalette } from '../../../ui/theme/livePalette.ts'
import { onKeys } from '../../../ui/keys/keyRouter.ts'
import { loadedPlaylistItem, runningPlaylist } from '../../../hooks/playlists/runningPlaylist.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { PlaylistPanelSlot } from '../../slots.ts'
import { isPendingRef } from '../../../services/playlists/items.ts'
import { resumeSlideOnAir } from '../air/resumeSlideOnAir.ts'
import { ovcNextSlide } from '../air/stepping.ts'
import { isRunningPlaylist } from '../deck/deck.ts'
import { deckHasCome } from '../deck/incomingDeck.ts'
import { presentOpenFile } from '../deck/presentOpenFile.ts'
import { startOutputs } from '../outputs/outputReports.ts'
import { OrvanePresentationBar } from './bar/OrvanePresentationBar.tsx'
import { ProgramColumn } from './column/ProgramColumn.tsx'
import { ClassicControlLayout } from './ClassicControlLayout.tsx'
import { useControlMirror } from '../external/controlMirror.ts'
import { useRemoteShow } from '../external/remoteShow.ts'
import { EmptyPresentationSlot } from './grid/EmptyPresentationSlot.tsx'
import { OrvaneSlideGrid } from './grid/OrvaneSlideGrid.tsx'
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
    void deckHasCome()
      .then(() => (isOfPlaylist ? undefined : presentOpenFile()))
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
  if (key !== ' ' || !(element === document.body || element.matches('[data-testid$=-tile][aria-pressed]'))) return false
  void ovcNextSlide()
  return true
}

function WithoutDeck({ isReady }: { isReady: boolean }) {
  const item = useEditorStore(loadedPlaylistItem)
  const hasPlaylist = useEditorStore((state) => Boolean(runningPlaylist(state)?.items.length))
  if (item && (item.kind === 'divider' || !item.ref || isPendingRef(item.ref)))
    return <EmptyPresentationSlot key={item.id} item={item} />
  if (item?.ref.source === 'pp')
    return (
      <ProPresenterItemGrid itemId={item.id} ppRef={{ uuid: item.ref.uuid, label: savedPlaylistItemTitle(item) }} />
    )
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

/** One that is read fast goes by unseen. */
const slowly = { '@keyframes come': { from: { opacity: 0 } }, animation: 'come 200ms 400ms backwards' }

function Deck() {
  const isReady = useOpenFile()
  const deck = useEditorStore((state) => state.ovcActivePresentationFile)
  const isComing = useEditorStore((state) => state.ovcIsDeckComing)
  const whole = { flex: 1, minHeight: 0, display: 'flex', flexDirection: 'column' }
  return (
    <Box sx={{ ...whole, position: 'relative' }}>
      <Box
        inert={isComing}
        sx={{ ...whole, opacity: isComing ? 0 : 1, transition: isComing ? 'opacity 150ms' : 'none' }}
      >
        {deck && <OrvanePresentationBar deck={deck} />}
        {/* Another presentation begins at its top. */}
        <Box key={deck?.id} sx={{ flex: 1, minHeight: 0, overflowY: 'auto' }}>
          {deck?.slides.length ? <OrvaneSlideGrid deck={deck} /> : <WithoutDeck isReady={isReady} />}
        </Box>
      </Box>
      {isComing && (
        <Box sx={{ ...centred, ...slowly, position: 'absolute', inset: 0 }}>
          <CircularProgress aria-label="Loading" size={28} />
        </Box>
      )}
    </Box>
  )
}

const ExternalConsole = lazy(async () => ({
  default: (await import('../external/ExternalConsole.tsx')).ExternalConsole,
}))

const MirroredConsole = lazy(async () => ({
  default: (await import('../external/ExternalConsole.tsx')).MirroredConsole,
}))

/** Where slides go on air. */
export function ControlScreen() {
  const isExternal = useRemoteShow((state) => state.isExternal)
  const mirror = useControlMirror()
  useEffect(() => void startOutputs(), [])
  useEffect(() => onKeys('mode', nextBySpace), [])
  if (mirror || isExternal)
    return <Suspense>{mirror ? <MirroredConsole mirror={mirror} /> : <ExternalConsole />}</Suspense>
  return (
    <ClassicControlLayout left={<PlaylistPanelSlot />} right={<ProgramColumn />}>
      <Deck />
    </ClassicControlLayout>
  )
}
