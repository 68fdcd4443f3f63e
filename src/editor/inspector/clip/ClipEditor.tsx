import Close from '@mui/icons-material/Close'
import Pause from '@mui/icons-material/Pause'
import PhotoCameraOutlined from '@mui/icons-material/PhotoCameraOutlined'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import ButtonBase from '@mui/material/ButtonBase'
import { useEffect, useRef, useState } from 'react'
import type { VideoFill } from '../../../fills/fill.ts'
import { CommitTextField } from '../../../ui/fields/CommitTextField.tsx'
import { stackLook } from '../../../ui/fields/fieldLayout.tsx'
import { IconToggle } from '../../../ui/fields/IconToggle.tsx'
import { fillsOf } from '../../properties/layerPaint.ts'
import { MediaThumbnail } from '../fills/mediaOfFill.tsx'
import { clipWriter } from './clipFields.tsx'
import { ClipInspectorSections, type ClipProps } from './ClipInspectorSections.tsx'
import { ClipScrubBar, trimColor } from './ClipScrubBar.tsx'
import {
  buildClipPreviewFilter,
  formatClipTime,
  parseClipTime,
  withTrimAt,
  type Trim,
  type TrimHandle,
} from './clipTime.ts'
import { useClipFacts } from './useClipFacts.ts'

/** A player of its own, which goes round between the ends of the trim. */
function usePreviewPlayer({ startTime, endTime }: Trim, { volume = 1, playbackRate }: VideoFill) {
  const element = useRef<HTMLVideoElement>(null)
  const [time, setTime] = useState(startTime)
  const [isPlaying, setIsPlaying] = useState(false)
  useEffect(() => {
    const video = element.current
    if (!video || !isPlaying) return undefined
    let frame = 0
    const follow = () => {
      // A seek lands a little before its time.
      if (video.ended || video.currentTime >= endTime || video.currentTime < startTime - 0.05)
        video.currentTime = startTime
      if (video.paused) video.play().catch(() => setIsPlaying(false))
      setTime(video.currentTime)
      frame = requestAnimationFrame(follow)
    }
    Object.assign(video, { volume: Math.min(1, volume), playbackRate: playbackRate || 1 })
    follow()
    return () => {
      cancelAnimationFrame(frame)
      video.pause()
    }
  }, [isPlaying, startTime, endTime, volume, playbackRate])
  const seek = (seconds: number) => {
    setIsPlaying(false)
    setTime(seconds)
    if (element.current) element.current.currentTime = seconds
  }
  return { element, time, isPlaying, seek, toggle: () => setIsPlaying(!isPlaying) }
}

interface TimeProps {
  label: string
  seconds: number
  fps: number
  onCommit: (seconds: number) => void
}
function ClipTimeField({ label, seconds, fps, onCommit }: TimeProps) {
  const type = (text: string) => {
    const typed = parseClipTime(text, fps)
    if (typed !== null) onCommit(typed)
  }
  return <CommitTextField label={label} isRightAligned value={formatClipTime(seconds)} onChange={type} />
}

const posterLook = {
  width: 50,
  height: 28,
  overflow: 'hidden',
  borderRadius: 'var(--radius-sm)',
  border: '1px solid var(--border-strong)',
}

function PosterFrameButton({ video, onClick }: { video: VideoFill; onClick: (seconds: number) => void }) {
  const { posterTime } = video
  if (posterTime === undefined)
    return (
      <Box
        title="No poster set — click the camera to capture one"
        sx={{ ...posterLook, display: 'grid', placeItems: 'center', borderStyle: 'dashed' }}
      >
        <PhotoCameraOutlined color="disabled" sx={{ fontSize: 14 }} />
      </Box>
    )
  const title = `Poster at ${posterTime.toFixed(2)}s — click to jump playhead here`
  return (
    <ButtonBase aria-label={title} title={title} onClick={() => onClick(posterTime)} sx={posterLook}>
      <MediaThumbnail media={video} isClip sx={{ width: '100%', height: '100%' }}>
        …
      </MediaThumbnail>
    </ButtonBase>
  )
}

const pillLook = {
  minWidth: 0,
  height: 28,
  px: 1.25,
  borderRadius: 14,
  whiteSpace: 'nowrap',
  color: trimColor,
  borderColor: `${trimColor}66`,
}
const ClipPillButton = ({ label, tooltip, onClick }: { label: string; tooltip: string; onClick: () => void }) => (
  <Button size="small" variant="outlined" aria-label={label} title={tooltip} onClick={onClick} sx={pillLook}>
    {label}
  </Button>
)
const rowLook = { display: 'flex', alignItems: 'center', flexWrap: 'wrap', gap: 0.75, '& > label': { width: 112 } }

/** Where a clip begins and ends, which frame stands for it, and beside that all its settings. */
export function ClipEditor(props: ClipProps) {
  const { fill, layer } = props
  const video = fill.video!
  const facts = useClipFacts(video)
  const [playedDuration, setPlayedDuration] = useState(0)
  const duration = facts.duration || playedDuration
  const ends = [video.startTime ?? 0, video.endTime ?? duration].map((seconds) =>
    Math.min(seconds, duration || Infinity),
  )
  const trim = { startTime: Math.min(...ends), endTime: Math.max(...ends) }
  const { element, time, isPlaying, seek, toggle } = usePreviewPlayer(trim, video)
  const write = clipWriter(props)
  const store = ({ startTime, endTime }: Trim) =>
    write({ startTime: startTime || undefined, endTime: endTime < duration - 0.001 ? endTime : undefined })
  const endOf = (handle: TrimHandle, label: string) => {
    const setAt = (seconds: number) => duration > 0 && store(withTrimAt(trim, handle, seconds, duration))
    return (
      <>
        <ClipTimeField label={label} seconds={trim[handle]} fps={facts.fps} onCommit={setAt} />
        <ClipPillButton
          label={`Set ${label}`}
          tooltip={`Set the ${label.toLowerCase()} point to the playhead`}
          onClick={() => setAt(time)}
        />
      </>
    )
  }
  const look = {
    filter: buildClipPreviewFilter(fillsOf(layer)),
    transform: `scale(${layer.flipX ? -1 : 1}, ${layer.flipY ? -1 : 1})`,
  }
  return (
    <Box
      sx={{
        flex: 1,
        minHeight: 0,
        display: 'grid',
        gridTemplateColumns: 'minmax(0, 1fr) 310px',
        gridTemplateRows: 'minmax(0, 1fr)',
      }}
    >
      <Box sx={{ ...stackLook, gridTemplateRows: 'minmax(0, 1fr)', gap: 1.25, pl: 3, pr: 1, pb: 2.5 }}>
        <Box sx={{ overflow: 'hidden', bgcolor: '#000', borderRadius: 'var(--radius-md)' }}>
          <video
            ref={element}
            src={facts.url ?? undefined}
            muted={video.muted ?? true}
            onClick={toggle}
            onLoadedMetadata={({ currentTarget }) => {
              setPlayedDuration(Number.isFinite(currentTarget.duration) ? currentTarget.duration : 0)
              seek(video.posterTime ?? video.startTime ?? 0)
            }}
            style={{ display: 'block', width: '100%', height: '100%', ...look }}
          />
        </Box>
        <ClipScrubBar
          {...{ ...facts, duration, trim }}
          currentTime={time}
          frameSeconds={1 / facts.fps}
          onSeek={seek}
          onTrimCommit={store}
        />
        <Box sx={rowLook}>
          <IconToggle name={isPlaying ? 'Pause preview' : 'Play preview'} onClick={toggle}>
            {isPlaying ? <Pause /> : <PlayArrow />}
          </IconToggle>
          <ClipTimeField
            label="At"
            seconds={time}
            fps={facts.fps}
            onCommit={(seconds) => seek(Math.min(seconds, duration))}
          />
          <Box sx={{ flex: 1, textAlign: 'right', fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}>
            Poster
          </Box>
          <PosterFrameButton video={video} onClick={seek} />
          <IconToggle
            name="Use this frame as the poster"
            onClick={() => write({ posterTime: Math.round(time * 1000) / 1000 })}
          >
            <PhotoCameraOutlined />
          </IconToggle>
          <IconToggle
            name="Remove the poster"
            disabled={video.posterTime === undefined}
            onClick={() => write({ posterTime: undefined })}
          >
            <Close />
          </IconToggle>
        </Box>
        <Box sx={rowLook}>
          {endOf('startTime', 'In')}
          <Box
            sx={{ flex: 1, textAlign: 'center', fontSize: 'var(--font-size-sm)', color: 'text.secondary' }}
          >{`Plays ${formatClipTime(trim.endTime - trim.startTime)}`}</Box>
          {endOf('endTime', 'Out')}
        </Box>
      </Box>
      <Box sx={{ ...stackLook, alignContent: 'start', overflowY: 'auto', px: 2, pb: 2 }}>
        <ClipInspectorSections {...props} clipFacts={{ hasAudio: facts.hasAudio, duration }} />
      </Box>
    </Box>
  )
}
