import Stop from '@mui/icons-material/Stop'
import Box from '@mui/material/Box'
import Button from '@mui/material/Button'
import Divider from '@mui/material/Divider'
import { useEffect, useRef } from 'react'
import type { TimingRecording, TimingTarget } from '../../hooks/editorStore/liveTimelineSlice.ts'
import { formatLength } from '../../services/app/amountTexts.ts'
import { livePalette } from '../../ui/theme/livePalette.ts'
import { countCues } from './liveContext.ts'
import { tlDiscardRecording, tlStopRecording } from './recording.ts'
import { tlSaveRecording, type TimingPlace } from './saveTiming.ts'
import { usePresentationPlayState } from './usePresentationPlayState.ts'

function Elapsed({ startedAt }: { startedAt: number }) {
  const text = useRef<HTMLSpanElement>(null)
  useEffect(() => {
    const draw = () => (text.current!.textContent = formatLength(Math.floor((Date.now() - startedAt) / 1000)))
    draw()
    const timer = setInterval(draw, 250)
    return () => clearInterval(timer)
  }, [startedAt])
  return <span ref={text} />
}

const Taking = ({ recording: { startedAt, cueCount } }: { recording: TimingRecording }) => (
  <>
    <Button size="small" data-testid="timeline-stop-recording" startIcon={<Stop />} onClick={tlStopRecording}>
      Stop
    </Button>
    <Divider orientation="vertical" flexItem />
    <Box sx={{ flex: 1, fontVariantNumeric: 'tabular-nums' }}>
      {startedAt === null ? 'Recording — click a slide to start' : `${countCues(cueCount)} · `}
      {startedAt !== null && <Elapsed startedAt={startedAt} />}
    </Box>
  </>
)

/** The first is the one that is meant most often. */
function placesFor({ arrangement, itemId, homeHasTiming }: TimingTarget): [TimingPlace, string][] {
  const home = arrangement ? 'arrangement' : 'deck'
  const week: [TimingPlace, string][] = itemId ? [['week', 'Just this week']] : []
  if (homeHasTiming) return [...week, [home, 'Replace for every week']]
  return [[home, arrangement ? `Save to "${arrangement}"` : 'Save to presentation'], ...week]
}

const Review = ({ recording: { timeline, target, cueCount } }: { recording: TimingRecording }) => (
  <>
    <Box data-testid="timeline-take-summary" sx={{ width: '100%' }}>
      {`Recorded ${countCues(cueCount)} · ${formatLength(timeline!.endMs / 1000)}`}
    </Box>
    {placesFor(target!).map(([place, label], index) => (
      <Button
        key={place}
        size="small"
        variant={index ? 'outlined' : 'contained'}
        data-testid={`timeline-save-${place}`}
        onClick={() => void tlSaveRecording(place)}
      >
        {label}
      </Button>
    ))}
    <Button size="small" color="inherit" data-testid="timeline-discard" onClick={tlDiscardRecording}>
      Discard
    </Button>
  </>
)

const look = {
  display: 'flex',
  flexWrap: 'wrap',
  alignItems: 'center',
  gap: 0.75,
  p: 0.75,
  fontSize: 12,
  bgcolor: livePalette.surfaceElevated,
  borderRadius: 'var(--radius-md)',
}

/** A take while it is recorded and until it is saved; else what timed playback has to tell. */
export function TimelineRecorder() {
  const { ctx, recording, warning } = usePresentationPlayState()
  if (ctx.trivia) return null
  if (!recording)
    return (
      warning && (
        <Box role="status" sx={{ ...look, color: 'warning.main' }}>
          {warning}
        </Box>
      )
    )
  return (
    <Box role="group" aria-label="Timing" sx={look}>
      {recording.phase === 'review' ? <Review recording={recording} /> : <Taking recording={recording} />}
    </Box>
  )
}
