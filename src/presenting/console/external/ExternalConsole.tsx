import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import { useEffect } from 'react'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { livePalette } from '../../../ui/theme/livePalette.ts'
import { ClearLayerButtons, LiveStepControls } from '../screens/column/liveButtons.tsx'
import { ClassicControlLayout } from '../screens/ClassicControlLayout.tsx'
import { caption, centred } from '../screens/controls.tsx'
import { ShowToolsPanel } from '../screens/tools/ShowToolsPanel.tsx'
import { isBackendConnected, programNameOf } from '../tools/showTools.ts'
import { hostNameOf, useControlMirrorPublisher, type ControlMirror } from './controlMirror.ts'
import { ExternalSlideGrid } from './ExternalSlideGrid.tsx'
import { RemoteItems } from './RemoteItems.tsx'
import { followRemoteStatus, useRemoteShow } from './remoteShow.ts'
import { RemotePicture } from './SlideThumbnailGrid.tsx'
import { useRemoteDeck, type RemoteDeck } from './useRemoteDeck.ts'

function Frame({ title, url, none }: { title: 'Current' | 'Next'; url: string | null | undefined; none: string }) {
  const look = title === 'Current' ? { borderColor: livePalette.warning } : { opacity: 0.7, width: '60%' }
  return (
    <Box component="figure" sx={{ m: 0 }}>
      <Box component="figcaption" sx={caption}>
        {title}
      </Box>
      <Box sx={{ position: 'relative', border: '2px solid var(--border-default)', borderRadius: '4px', ...look }}>
        <RemotePicture url={url} alt={`${title} slide`} />
        {url === undefined && <Box sx={{ ...centred, ...caption, p: 0, position: 'absolute', inset: 0 }}>{none}</Box>}
      </Box>
    </Box>
  )
}

function LivePreviewSection({ deck, index }: { deck: RemoteDeck | undefined; index: number | undefined }) {
  const [current, next] = (index === undefined ? undefined : deck?.thumbnails.slice(index)) ?? []
  return (
    <Box component="section" aria-label="Live Preview" sx={{ display: 'grid', gap: 0.5 }}>
      <Box component="h2" sx={{ m: 0, fontSize: 13 }}>
        Live Preview
      </Box>
      <Frame title="Current" url={current} none="No slide" />
      <Frame title="Next" url={next} none="--" />
    </Box>
  )
}

const ClassicRightPanel = (preview: Parameters<typeof LivePreviewSection>[0]) => (
  <>
    <LivePreviewSection {...preview} />
    <LiveStepControls isAlwaysOn />
    <ClearLayerButtons />
    <ShowToolsPanel />
  </>
)

function Connected({ type }: { type: string }) {
  const presentation = useRemoteShow((state) => state.ctrlActivePresentation)
  const deck = useRemoteDeck(type, presentation?.id)
  const onAir = useRemoteShow((state) => state.onAir)
  const isShown = onAir?.id === presentation?.id
  const otherOnAir = useRemoteDeck(type, isShown ? undefined : onAir?.id)
  useEffect(() => followRemoteStatus(type), [type])
  useControlMirrorPublisher(type, presentation, deck)
  return (
    <ClassicControlLayout
      left={<RemoteItems type={type} />}
      right={<ClassicRightPanel deck={isShown ? deck : otherOnAir} index={onAir?.index} />}
    >
      <Box sx={{ flex: 1, minHeight: 0 }}>
        {presentation && <ExternalSlideGrid {...{ type, presentation, deck, onAir }} />}
        {!presentation && <Box sx={{ ...centred, ...caption }}>Select a playlist item to view slides</Box>}
      </Box>
    </ClassicControlLayout>
  )
}

const RemoteSurfacePlaceholder = ({ mirror }: { mirror: ControlMirror }) => (
  <Box data-collab-remote-surface="true" data-collab-remote-surface-state={mirror.ctrlRemoteState} sx={centred}>
    {mirror.ctrlRemoteState === 'inactive'
      ? `${hostNameOf(mirror)} left Control mode`
      : `${hostNameOf(mirror)} has not chosen a presentation yet.`}
  </Box>
)

/** The same in a window that joined the one that is connected: its presses go there. */
export function MirroredConsole({ mirror }: { mirror: ControlMirror }) {
  const { ctrlRemoteState: state, ctrlRemoteDeck: shown, ctrlRemoteOnAir: onAir = null } = mirror
  if (state !== 'active' || !shown) return <RemoteSurfacePlaceholder mirror={mirror} />
  const right = (
    <>
      <LivePreviewSection deck={shown.deck} index={onAir?.id === shown.presentation.id ? onAir.index : undefined} />
      <LiveStepControls isAlwaysOn />
      <ClearLayerButtons />
    </>
  )
  return (
    <ClassicControlLayout right={right}>
      <Box sx={{ flex: 1, minHeight: 0 }}>
        <ExternalSlideGrid {...shown} onAir={onAir} />
      </Box>
    </ClassicControlLayout>
  )
}

/** The console as a remote control of ProPresenter or FreeShow. */
export function ExternalConsole() {
  const type = useEditorStore((state) => state.ctrlBackendType)
  const isConnected = useEditorStore(isBackendConnected)
  if (isConnected) return <Connected key={type} type={type} />
  const store = useEditorStore.getState()
  return (
    <ClassicControlLayout>
      <Box sx={{ ...centred, gap: 1 }}>
        {`${programNameOf(type)} is not connected.`}
        <Button
          variant="outlined"
          onClick={() => void (type === 'freeshow' ? store.discoverAndConnectFreeShow() : store.discoverAndConnect())}
        >
          Connect
        </Button>
      </Box>
    </ClassicControlLayout>
  )
}
