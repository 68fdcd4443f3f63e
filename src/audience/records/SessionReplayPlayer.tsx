import Pause from '@mui/icons-material/Pause'
import PlayArrow from '@mui/icons-material/PlayArrow'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Slider from '@mui/material/Slider'
import Tab from '@mui/material/Tab'
import Tabs from '@mui/material/Tabs'
import { useEffect, useState, type CSSProperties, type ReactNode } from 'react'
import type { CanvasFormat } from '../../model/canvasFormats.ts'
import { IconAction } from '../../presenting/console/forAudience/index.ts'
import { formatElapsed } from '../../services/app/amountTexts.ts'
import { errorText } from '../../services/app/errorText.ts'
import type { SessionReplay } from '../../services/orvane/client/index.ts'
import type { SnapshotVariant } from '../../services/orvane/snapshot/records.ts'
import { findVariant } from '../../services/orvane/snapshot/variants.ts'
import { SegmentedControl } from '../../ui/fields/SegmentedControl.tsx'
import { inRow, Problem, Quiet, stacked } from '../panels/parts.tsx'
import { replayStateAt, type ReplayState } from './replayState.ts'
import { RunOfShow } from './SessionRecordsDialog.tsx'

const speeds = [1, 2, 4, 16]
const viewport = { width: 800, height: 500 }
const short = (id: string) => id.slice(0, 8)

/** Drawn by the engine that draws every picture of a slide: a replay takes no graphics context from the show. */
function SlideViewerCanvas({
  variant,
  format: { width, height },
}: {
  variant: SnapshotVariant | undefined
  format: CanvasFormat
}) {
  const [shown, setShown] = useState<{ src?: string; error?: string }>({})
  useEffect(() => {
    let [isWanted, src] = [true, '']
    const scale = Math.min(viewport.width / width, viewport.height / height) * (devicePixelRatio || 1)
    const draw = async () => {
      const { getThumbnailGenerator } = await import('../../previews/ThumbnailGenerator.ts')
      const layers = [...(variant?.layers ?? []), ...(variant?.overlayLayers ?? [])]
      const size = { width: Math.round(width * scale), height: Math.round(height * scale) }
      const picture = await getThumbnailGenerator().renderDisplayResBlob(layers, { width, height }, size, {
        backgroundColor: '#000000',
      })
      if (isWanted) setShown({ src: (src = URL.createObjectURL(picture)) })
    }
    draw().catch((error: unknown) => isWanted && setShown({ error: errorText(error) }))
    return () => {
      isWanted = false
      URL.revokeObjectURL(src)
    }
  }, [variant, width, height])
  if (shown.error) return <Problem>{shown.error}</Problem>
  return (
    shown.src && (
      <Box
        component="img"
        alt="The slide at this moment"
        src={shown.src}
        sx={{ position: 'absolute', width: '100%', height: '100%', objectFit: 'contain' }}
      />
    )
  )
}

const Entry = ({ above, children }: { above: string; children: ReactNode }) => (
  <Box sx={{ fontSize: 13, overflowWrap: 'anywhere' }}>
    <Quiet>{above}</Quiet>
    {children}
  </Box>
)
function ReplaySidePanel({
  replay,
  state: { chatHistory, submissions, playerScores },
}: {
  replay: SessionReplay
  state: ReplayState
}) {
  const [open, setOpen] = useState(0)
  const runOfShow = replay.runOfShow.toSorted((a, b) => (a.order ?? 0) - (b.order ?? 0))
  const tabs: [label: string, rows: ReactNode[], empty: string][] = [
    [
      'Run of Show',
      runOfShow.length ? [<RunOfShow key="all" entries={runOfShow} />] : [],
      'No run-of-show recorded for this session.',
    ],
    [
      `Chat (${chatHistory.length})`,
      chatHistory.map(({ eventId, playerId, text }) => (
        <Entry key={eventId} above={short(playerId)}>
          {text}
        </Entry>
      )),
      'No chat messages yet.',
    ],
    [
      `Subs (${submissions.length})`,
      [...submissions.entries()].map(([place, { fieldName, slideId, playerId, value }]) => (
        <Entry key={place} above={`${fieldName} · slide ${short(slideId)} · ${short(playerId)}`}>
          {value}
        </Entry>
      )),
      'No submissions yet.',
    ],
    [
      `Players (${playerScores.size})`,
      [...playerScores]
        .toSorted((a, b) => b[1] - a[1])
        .map(([id, score]) => (
          <Entry key={id} above={short(id)}>
            {score}
          </Entry>
        )),
      'No scores yet.',
    ],
    ['Events', [], 'Filterable event log — slice 1.5 follow-up.'],
  ]
  const [, rows, empty] = tabs[open]!
  return (
    <Box sx={{ width: 320, flex: 'none', display: 'flex', flexDirection: 'column', gap: 1 }}>
      <Tabs value={open} onChange={(_, index: number) => setOpen(index)} sx={{ minHeight: 34 }}>
        {tabs.map(([label]) => (
          <Tab
            key={label.split(' ')[0]}
            label={label}
            sx={{ minHeight: 34, minWidth: 0, flexShrink: 1, px: 0.5, fontSize: 12, textTransform: 'none' }}
          />
        ))}
      </Tabs>
      <Box sx={{ ...stacked, flex: '1 1 0', overflowY: 'auto' }}>{rows.length ? rows : <Quiet>{empty}</Quiet>}</Box>
    </Box>
  )
}

function usePlayback(durationMs: number) {
  const [positionMs, setPosition] = useState(0)
  const [wantsToPlay, setPlaying] = useState(false)
  const [speed, setSpeed] = useState(1)
  const isPlaying = wantsToPlay && positionMs < durationMs
  useEffect(() => {
    if (!isPlaying) return undefined
    let before = performance.now()
    const timer = setInterval(() => {
      const passed = performance.now() - before
      before += passed
      setPosition((position) => Math.min(durationMs, position + passed * speed))
    }, 100)
    return () => clearInterval(timer)
  }, [isPlaying, speed, durationMs])
  const go = (toMs: number, plays: boolean) => {
    setPosition(toMs)
    setPlaying(plays)
  }
  const nextSpeed = () => setSpeed(speeds[(speeds.indexOf(speed) + 1) % speeds.length]!)
  return {
    positionMs,
    isPlaying,
    speed,
    nextSpeed,
    seek: (toMs: number) => go(toMs, false),
    toggle: () => go(positionMs < durationMs ? positionMs : 0, !isPlaying),
  }
}

interface SlideChange {
  value: number
  name: string | undefined
}
interface MarkProps {
  ownerState: { marks: SlideChange[] }
  'data-index': number
  style: CSSProperties
}
function ChangeMark({ ownerState: { marks }, 'data-index': place, style }: MarkProps) {
  const { value, name } = marks[place]!
  return (
    <Box
      component="span"
      data-testid="slide-change"
      title={name ?? `Slide change at ${formatElapsed(value)}`}
      style={style}
      // Wider than it looks, so that it can be pointed at.
      sx={{
        position: 'absolute',
        top: '50%',
        width: 10,
        height: 16,
        transform: 'translate(-50%, -50%)',
        background: 'linear-gradient(currentColor, currentColor) center / 2px 8px no-repeat',
      }}
    />
  )
}

function ReplayTransport({
  playback: { positionMs, isPlaying, speed, nextSpeed, seek, toggle },
  durationMs,
  changes,
}: {
  playback: ReturnType<typeof usePlayback>
  durationMs: number
  changes: SlideChange[]
}) {
  return (
    <Box sx={{ ...inRow, gap: 2, fontVariantNumeric: 'tabular-nums' }}>
      <IconAction label={isPlaying ? 'Pause' : 'Play'} Icon={isPlaying ? Pause : PlayArrow} onClick={toggle} />
      <Quiet>{formatElapsed(positionMs)}</Quiet>
      <Slider
        size="small"
        aria-label="Position"
        max={durationMs}
        step={250}
        value={positionMs}
        marks={changes}
        slots={{ mark: ChangeMark }}
        onChange={(_, toMs) => seek(toMs)}
      />
      <Quiet>{formatElapsed(durationMs)}</Quiet>
      <Button size="small" title="Playback speed" onClick={nextSpeed}>{`${speed}×`}</Button>
    </Box>
  )
}

export function SessionReplayPlayer({ replay }: { replay: SessionReplay }) {
  const { meta, presentationSnapshot: snapshot, events } = replay
  const [durationMs] = useState(() => Math.max(1, (meta.endedAt ?? Date.now()) - meta.startedAt))
  const [formatId, setFormatId] = useState(() => {
    const shown = replayStateAt(events, Infinity).slidePointers
    return (snapshot.formats.find(({ id }) => shown.has(id)) ?? snapshot.formats[0])?.id ?? ''
  })
  const playback = usePlayback(durationMs)
  const state = replayStateAt(events, meta.startedAt + playback.positionMs)
  const [format, pointer] = [snapshot.formats.find(({ id }) => id === formatId), state.slidePointers.get(formatId)]
  const changes = events
    .filter(({ type, payload }) => type === 'slide-change' && payload['formatId'] === formatId)
    .map(({ serverTs, payload: { slideId } }) => ({
      value: serverTs - meta.startedAt,
      name: typeof slideId === 'string' ? slideId : undefined,
    }))
    .filter(({ value }) => value >= 0 && value <= durationMs)
  return (
    <Box sx={stacked}>
      <Box sx={{ display: 'flex', gap: 2, height: `min(${viewport.height + 40}px, 100vh - 210px)` }}>
        <Box sx={{ flex: 1, minWidth: 0, display: 'flex', flexDirection: 'column', gap: 1 }}>
          {snapshot.formats.length > 1 && (
            <SegmentedControl
              label="Format"
              value={formatId}
              options={snapshot.formats.map(({ id, label }) => ({ value: id, label }))}
              onChange={setFormatId}
            />
          )}
          <Box sx={{ flex: 1, position: 'relative', display: 'grid', placeItems: 'center', bgcolor: 'action.hover' }}>
            {format ? (
              <SlideViewerCanvas
                format={format}
                variant={pointer && findVariant(snapshot, pointer.slideId, pointer.variantId)}
              />
            ) : (
              <Quiet>No slide active at this time.</Quiet>
            )}
          </Box>
        </Box>
        <ReplaySidePanel replay={replay} state={state} />
      </Box>
      <ReplayTransport playback={playback} durationMs={durationMs} changes={changes} />
    </Box>
  )
}
