import Box from '@mui/material/Box'
import { useEffect, useRef } from 'react'
import type { LiveGuest } from '../../hooks/editorStore/liveGuestsSlice.ts'
import { usePolled } from '../../presenting/console/forAudience/index.ts'
import { sourcePeakDbfs } from '../../services/audio/pageSound.ts'
import { getLiveInputManager } from '../../services/liveInputs/liveInputManager.ts'

export interface GuestPicture {
  width: number
  height: number
  fps: number
}
const METER_FLOOR_DBFS = -60
const METER_EVERY_MS = 100
const MEASURE_EVERY_MS = 2000
const box = { position: 'relative', flex: 'none', width: 88, height: 50, bgcolor: '#000', borderRadius: 1 } as const
const veil = { position: 'absolute', inset: 0, display: 'grid', placeItems: 'center', textAlign: 'center' } as const

export function GuestPreview({
  guest,
  onPicture,
}: {
  guest: LiveGuest
  onPicture: (seen: GuestPicture | null) => void
}) {
  const { inputKey, label, state } = guest
  const video = useRef<HTMLVideoElement>(null)
  useEffect(() => {
    const [manager, owner, element] = [getLiveInputManager(), Symbol('guest preview'), video.current!]
    const show = () => {
      const stream = manager.peekElement(inputKey)?.srcObject ?? null
      if (element.srcObject !== stream) element.srcObject = stream
    }
    const stop = manager.onChange(show)
    manager.acquire(inputKey, owner)
    show()
    let frames = 0
    const measuring = setInterval(() => {
      const { videoWidth: width, videoHeight: height } = element
      const before = frames
      frames = element.getVideoPlaybackQuality().totalVideoFrames
      const fps = Math.max(0, Math.round(((frames - before) * 1000) / MEASURE_EVERY_MS))
      onPicture(width ? { width, height, fps } : null)
    }, MEASURE_EVERY_MS)
    return () => {
      stop()
      clearInterval(measuring)
      manager.release(inputKey, owner)
    }
  }, [inputKey, onPicture])
  return (
    <Box sx={{ ...box, overflow: 'hidden' }}>
      <video
        ref={video}
        aria-label={`${label} preview`}
        muted
        autoPlay
        playsInline
        style={{ width: '100%', height: '100%', objectFit: 'cover' }}
      />
      {state === 'hidden-for-recording' && (
        <Box sx={{ ...veil, fontSize: 11, color: '#fff' }}>Paused while recording</Box>
      )}
    </Box>
  )
}

export function GuestLevelMeter({ inputKey, isActive }: { inputKey: string; isActive: boolean }) {
  const peak = usePolled(() => sourcePeakDbfs(inputKey), METER_EVERY_MS)
  const percent = isActive ? Math.round(100 * Math.min(1, Math.max(0, 1 - peak / METER_FLOOR_DBFS))) : 0
  return (
    <Box
      role="meter"
      aria-label="Guest level"
      aria-valuenow={percent}
      sx={{ width: 56, height: 4, bgcolor: 'divider' }}
    >
      <Box
        style={{ width: `${percent}%` }}
        sx={{ height: 1, bgcolor: percent > 90 ? 'primary.main' : 'success.main', transition: 'width 90ms linear' }}
      />
    </Box>
  )
}
