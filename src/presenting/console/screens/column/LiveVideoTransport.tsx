import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Box from '@mui/material/Box'
import IconButton from '@mui/material/IconButton'
import Slider from '@mui/material/Slider'
import Tooltip from '@mui/material/Tooltip'
import Typography from '@mui/material/Typography'
import { useEffect, useMemo, useReducer, useRef } from 'react'
import { livePalette } from '../../../../ui/theme/livePalette.ts'
import { useEditorStore } from '../../../../hooks/useEditorStore.ts'
import { videoManager } from '../../../../renderer/video/VideoManager.ts'
import { findTransportTarget, playedPart, sendVideoTransport } from '../../air/videoTransport.ts'
import type { VideoTransport } from '../../../output/videoTransport.ts'
import { tellAudience } from '../../ports.ts'
import { SkipToEnd } from './SkipToEnd.tsx'

const REFRESH_MS = 250
/** Outputs seek for each command: more of them would only queue up. */
const SEEK_INTERVAL_MS = 120
const nothing = { isPlaying: false, currentTime: 0, duration: 0 }

const clock = (seconds: number): string =>
  `${Math.floor(seconds / 60)}:${String(Math.floor(seconds % 60)).padStart(2, '0')}`

function useTarget() {
  const layers = useEditorStore((state) => state.ctrlActiveRenderState.layers)
  const target = useMemo(() => findTransportTarget({ layers }), [layers])
  const [, refresh] = useReducer((count: number) => count + 1, 0)
  useEffect(() => {
    if (!target) return
    const timer = setInterval(refresh, REFRESH_MS)
    return () => clearInterval(timer)
  }, [target])
  return { target, refresh }
}

/** Plays, pauses and moves the clip on air, on all outputs alike. */
export function LiveVideoTransport() {
  const { target, refresh } = useTarget()
  const soughtAt = useRef(0)
  const state = (target && videoManager.getVideoState(target.fillId)) ?? nothing
  const { length, position } = target ? playedPart(target, state) : { length: 0, position: 0 }
  const action = state.isPlaying ? 'Pause video' : 'Play video'
  const send = (op: VideoTransport['op'], seconds = 0) => {
    if (!target) return
    sendVideoTransport({ op, fillId: target.fillId, ...(op === 'seek' && { timeSec: target.startTime + seconds }) })
    if (target.isBackground) tellAudience((audience) => audience.backgroundPlayback())
    refresh()
  }
  const toggle = () => send(state.isPlaying ? 'pause' : 'play')
  const skip = (seconds: number) => {
    send('seek', Math.max(0, length - seconds))
    send('play')
  }
  const seek = (seconds: number, isFinal: boolean) => {
    const now = performance.now()
    if (!target || (!isFinal && now - soughtAt.current < SEEK_INTERVAL_MS)) return
    soughtAt.current = now
    send('seek', seconds)
  }
  return (
    <Box
      role="group"
      aria-label="Video transport"
      sx={{ display: 'flex', alignItems: 'center', gap: 1, opacity: target ? 1 : 0.55 }}
    >
      <Tooltip title={target ? action : 'No video on the live slide'}>
        <span>
          <IconButton
            size="small"
            aria-label={action}
            disabled={!target}
            onClick={toggle}
            sx={{ color: livePalette.textPrimary }}
          >
            {state.isPlaying ? <Pause /> : <PlayArrow />}
          </IconButton>
        </span>
      </Tooltip>
      <Slider
        size="small"
        aria-label="Video position"
        disabled={!target || !length}
        min={0}
        max={length || 1}
        step={0.1}
        value={position}
        slotProps={{ track: { 'data-testid': 'transport-scrub-fill' } as object }}
        getAriaValueText={clock}
        onChange={(_, value) => seek(value as number, false)}
        onChangeCommitted={(_, value) => seek(value as number, true)}
      />
      <Typography
        sx={{ flexShrink: 0, fontSize: 12, fontVariantNumeric: 'tabular-nums', color: livePalette.textSecondary }}
      >
        {clock(position)} / {clock(length)}
      </Typography>
      <SkipToEnd disabled={!target || !length} skip={skip} />
      {target && target.videoFillCount > 1 && (
        <Tooltip
          title={`This slide has ${target.videoFillCount} video fills — the transport controls the background video`}
        >
          <Typography sx={{ fontSize: 11, fontWeight: 700, color: livePalette.textSecondary }}>BG</Typography>
        </Tooltip>
      )}
    </Box>
  )
}
