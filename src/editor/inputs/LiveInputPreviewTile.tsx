import Block from '@mui/icons-material/Block'
import VideocamOffOutlined from '@mui/icons-material/VideocamOffOutlined'
import Box from '@mui/material/Box'
import CircularProgress from '@mui/material/CircularProgress'
import { useEffect, useRef, useState } from 'react'
import { LiveInputPreviewScene } from '../../renderer/fills/LiveInputPreviewScene.ts'
import { getLiveInputManager, type LiveInputView } from '../../services/liveInputs/liveInputManager.ts'
import { liveInputKeyOf, type VideoInputConfig } from '../../fills/liveInput.ts'
import { rememberVideoInputThumbnail, videoInputThumbnail } from '../../services/liveInputs/posters.ts'
import { SystemSettingsButton } from '../../ui/notices/SystemSettingsButton.tsx'
import { inputStatusText } from './inputKinds.tsx'

/** Keeps the input open for as long as it is shown. */
function useHeldInput(key: string, owner: string): LiveInputView | null {
  const [view, setView] = useState<LiveInputView | null>(null)
  useEffect(() => {
    const manager = getLiveInputManager()
    const stop = manager.onChange((changed, next) => changed === key && setView(next))
    manager.acquire(key, owner)
    // One that is open already tells of no change.
    queueMicrotask(() => setView(manager.peek(key)))
    return () => {
      stop()
      manager.release(key, owner)
    }
  }, [key, owner])
  return view
}

const covering = { position: 'absolute', inset: 0, width: '100%', height: '100%', objectFit: 'cover' } as const

function RawPicture({ view }: { view: LiveInputView }) {
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const stream = view.element!.srcObject
    if (video.current!.srcObject !== stream) video.current!.srcObject = stream
    video.current!.play().catch(() => {})
  }, [view])
  return <video ref={video} muted playsInline autoPlay style={covering} />
}

function ProcessedPicture(props: { view: LiveInputView; input: VideoInputConfig; onFailure: (is: true) => void }) {
  const { view, onFailure } = props
  const { effects, chromaKey } = props.input
  const holder = useRef<HTMLElement>(null)
  const scene = useRef<LiveInputPreviewScene>(null)
  useEffect(() => {
    const made = (scene.current = new LiveInputPreviewScene(holder.current!, () => onFailure(true)))
    return () => made.destroy()
  }, [onFailure])
  useEffect(() => void scene.current!.render(view.element!, { effects, chromaKey }), [view, effects, chromaKey])
  return <Box ref={holder} sx={{ '& canvas': covering }} />
}

function StatusIcon({ status, size }: { status: string; size: number }) {
  if (status === 'connecting') return <CircularProgress color="inherit" size={size} />
  const sx = { fontSize: size }
  return status === 'permission-denied' ? <Block color="error" sx={sx} /> : <VideocamOffOutlined sx={sx} />
}

const noticeLook = { position: 'relative', px: 1, py: 0.5, textAlign: 'center', bgcolor: '#000a', borderRadius: 1 }
const tileLook = { position: 'relative', display: 'grid', placeItems: 'center', overflow: 'hidden', color: '#fff' }

interface Props {
  input: VideoInputConfig
  owner: string
  size?: 'tile' | 'large'
}

/** An input as its fills show it. */
export function LiveInputPreviewTile({ input, owner, size }: Props) {
  const { id, kind, effects, chromaKey, transform } = input
  const view = useHeldInput(liveInputKeyOf(input), owner)
  const [hasFailed, setHasFailed] = useState(false)
  const status = view?.status ?? 'connecting'
  const live = status === 'live' && view?.element ? view : null
  useEffect(() => {
    if (live) rememberVideoInputThumbnail(id, live.element!)
  }, [id, live])
  const isLarge = size === 'large'
  const isProcessed = !!effects?.length || !!chromaKey
  const poster = !live && videoInputThumbnail(id)
  const mirror = `scale(${transform?.mirrorH ? -1 : 1}, ${transform?.mirrorV ? -1 : 1})`
  return (
    <Box
      role="img"
      aria-label={`Preview of ${input.name}`}
      sx={{ ...tileLook, aspectRatio: '16 / 9', bgcolor: '#000', borderRadius: isLarge ? '8px' : '4px' }}
      style={{ fontSize: isLarge ? 14 : 11 }}
    >
      <Box sx={covering} style={{ transform: mirror }}>
        {poster && <img alt="" src={poster} style={{ ...covering, opacity: 0.55 }} />}
        {live && isProcessed && !hasFailed && <ProcessedPicture view={live} input={input} onFailure={setHasFailed} />}
        {live && (!isProcessed || hasFailed) && <RawPicture view={live} />}
      </Box>
      {live && isProcessed && hasFailed && (
        <Box sx={{ ...noticeLook, alignSelf: 'end' }}>Effects applied on canvas</Box>
      )}
      {!live && (
        <Box title={view?.errorMessage} sx={noticeLook}>
          <StatusIcon status={status} size={isLarge ? 28 : 16} />
          <div>{inputStatusText(kind, status)}</div>
          {isLarge && status === 'permission-denied' && (
            <SystemSettingsButton pane={kind === 'webcam' ? 'camera' : 'screen'} />
          )}
        </Box>
      )}
    </Box>
  )
}
