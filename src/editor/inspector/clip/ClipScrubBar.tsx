import Box from '@mui/material/Box'
import { useState, type KeyboardEvent, type PointerEvent } from 'react'
import { followPointer, shareAcross } from '../../../ui/fields/followPointer.ts'
import { formatClipTime, withTrimAt, type Trim, type TrimHandle } from './clipTime.ts'

interface Props {
  /** Seconds, as all times here. */
  duration: number
  currentTime: number
  frameSeconds: number
  trim: Trim
  filmstripSrc: string | undefined
  waveformSrc: string | undefined
  onSeek: (seconds: number) => void
  onTrimCommit: (trim: Trim) => void
}

export const trimColor = '#f5c542'
const handlePx = 12
const railLook = {
  position: 'relative',
  height: 56,
  mx: `${handlePx}px`,
  bgcolor: '#000',
  cursor: 'pointer',
  touchAction: 'none',
  userSelect: 'none',
}
const cover = { position: 'absolute', insetBlock: 0, pointerEvents: 'none' } as const
const handleLook = {
  position: 'absolute',
  insetBlock: 0,
  width: handlePx,
  bgcolor: trimColor,
  cursor: 'ew-resize',
  '&:focus-visible': { outline: '2px solid #fff' },
}
const handles = {
  startTime: { name: 'In point', look: { ml: `-${handlePx}px`, borderRadius: '5px 0 0 5px' } },
  endTime: { name: 'Out point', look: { borderRadius: '0 5px 5px 0' } },
}

/** The whole clip along a rail, with the part that plays between two handles. */
export function ClipScrubBar({
  duration,
  currentTime,
  frameSeconds,
  filmstripSrc,
  waveformSrc,
  onSeek,
  onTrimCommit,
  ...props
}: Props) {
  const [dragged, setDragged] = useState<Trim | null>(null)
  if (duration <= 0)
    return (
      <Box sx={{ ...railLook, display: 'grid', placeItems: 'center', cursor: 'default', color: 'text.secondary' }}>
        Loading video…
      </Box>
    )
  const trim = dragged ?? props.trim
  const at = (seconds: number) => `${(100 * seconds) / duration}%`
  const seek = (press: PointerEvent<HTMLElement>) => {
    const rail = press.currentTarget.getBoundingClientRect()
    const onMove = ({ clientX }: { clientX: number }) => onSeek(shareAcross(rail, clientX) * duration)
    onMove(press)
    followPointer(press, { onMove, onEnd: () => {} })
  }
  const drag = (press: PointerEvent<HTMLElement>, handle: TrimHandle) => {
    const secondsPerPx = duration / Math.max(1, press.currentTarget.parentElement!.clientWidth)
    let last = trim
    followPointer(press, {
      onMove: ({ clientX }) => {
        last = withTrimAt(trim, handle, trim[handle] + (clientX - press.clientX) * secondsPerPx, duration)
        setDragged(last)
        onSeek(last[handle])
      },
      onEnd: (hasMoved) => {
        setDragged(null)
        if (hasMoved) onTrimCommit(last)
      },
    })
  }
  const step = ({ key, shiftKey }: KeyboardEvent, handle: TrimHandle) => {
    if (key !== 'ArrowLeft' && key !== 'ArrowRight') return
    const next = withTrimAt(
      trim,
      handle,
      trim[handle] + (shiftKey ? 1 : frameSeconds) * (key === 'ArrowLeft' ? -1 : 1),
      duration,
    )
    onSeek(next[handle])
    onTrimCommit(next)
  }
  const picture = (url: string | undefined, look?: object) =>
    url && <Box component="img" alt="" src={url} sx={{ ...cover, width: '100%', height: '100%', ...look }} />
  return (
    <Box role="group" aria-label="Clip timeline" onPointerDown={seek} sx={railLook}>
      {picture(filmstripSrc)}
      {picture(waveformSrc, { opacity: 0.45, mixBlendMode: 'screen' })}
      <Box sx={{ ...cover, left: 0, bgcolor: '#000b' }} style={{ width: at(trim.startTime) }} />
      <Box sx={{ ...cover, right: 0, bgcolor: '#000b' }} style={{ left: at(trim.endTime) }} />
      <Box
        sx={{ ...cover, borderBlock: `2px solid ${trimColor}` }}
        style={{ left: at(trim.startTime), width: at(trim.endTime - trim.startTime) }}
      />
      <Box
        sx={{ ...cover, insetBlock: -4, width: 2, ml: '-1px', bgcolor: '#fff' }}
        style={{ left: at(Math.min(trim.endTime, Math.max(trim.startTime, currentTime))) }}
      />
      {(['startTime', 'endTime'] as const).map((handle) => (
        <Box
          key={handle}
          role="slider"
          tabIndex={0}
          aria-label={handles[handle].name}
          aria-valuenow={trim[handle]}
          aria-valuetext={formatClipTime(trim[handle])}
          onPointerDown={(press) => drag(press, handle)}
          onKeyDown={(event) => step(event, handle)}
          sx={{ ...handleLook, ...handles[handle].look }}
          style={{ left: at(trim[handle]) }}
        />
      ))}
    </Box>
  )
}
