import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Stop from '@mui/icons-material/Stop'
import Box from '@mui/material/Box'
import { useLayoutEffect, useRef } from 'react'
import type { TransportPlace } from '../../hooks/editorStore/liveTimelineSlice.ts'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { IconAction } from '../console/screens/controls.tsx'
import { playheadOf, tlStop, tlTogglePlay } from './livePlayback.ts'
import { usePresentationPlayState } from './usePresentationPlayState.ts'

const REFRESH_MS = 200
const mark = (height: number, background: string) =>
  ({ position: 'absolute', top: (12 - height) / 2, height, background }) as const

function Strip({ place, endMs, cuesMs }: { place: TransportPlace; endMs: number; cuesMs: number[] }) {
  const fill = useRef<HTMLDivElement>(null)
  const marker = useRef<HTMLDivElement>(null)
  useLayoutEffect(() => {
    const draw = () => {
      const share = endMs > 0 ? Math.min(1, Math.max(0, playheadOf(place) / endMs)) : 0
      fill.current!.style.width = marker.current!.style.left = `${(share * 100).toFixed(3)}%`
    }
    draw()
    const timer = place.playing ? setInterval(draw, REFRESH_MS) : undefined
    return () => clearInterval(timer)
  }, [place, endMs])
  const { accent, textPrimary, textSecondary } = livePalette
  return (
    <Box data-testid="presentation-timeline-strip" sx={{ position: 'relative', flex: 'none', width: 60, height: 12 }}>
      <div style={{ ...mark(3, 'var(--border-strong)'), width: '100%' }} />
      <div ref={fill} style={mark(3, accent)} />
      {endMs > 0 &&
        cuesMs.map((ms, index) => (
          <div key={index} style={{ ...mark(7, textSecondary), width: 1, left: `${(ms / endMs) * 100}%` }} />
        ))}
      <div ref={marker} style={{ ...mark(12, textPrimary), width: 2, marginLeft: -1 }} />
    </Box>
  )
}

/** Plays a presentation with the timing that was recorded for it. */
export function PresentationTimelineControls() {
  const { ctx, viewer, hostKnowsPlay, recording, place, playing, canPress, playLabel, label, ...strip } =
    usePresentationPlayState()
  if (!ctx.file || ctx.trivia || recording || !(place || ctx.canPlay)) return null
  const button = (
    <IconAction
      label={playLabel}
      tip={viewer && !hostKnowsPlay ? 'Press Play on the host' : [playLabel, label].filter(Boolean).join(' · ')}
      data-testid={place ? 'presentation-timeline-toggle' : 'presentation-timeline-play'}
      Icon={playing ? Pause : PlayArrow}
      color={playing ? 'primary' : 'default'}
      disabled={!place && !canPress}
      onClick={tlTogglePlay}
    />
  )
  return (
    <Box
      data-testid={place ? 'presentation-timeline-controls' : undefined}
      sx={{ display: 'flex', alignItems: 'center' }}
    >
      {button}
      {place && !viewer && (
        <IconAction label="Stop playing" data-testid="presentation-timeline-stop" Icon={Stop} onClick={tlStop} />
      )}
      {place && <Strip place={place} endMs={strip.endMs} cuesMs={strip.cuesMs} />}
    </Box>
  )
}
