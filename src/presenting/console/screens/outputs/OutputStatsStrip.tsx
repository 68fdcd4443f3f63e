import Box from '@mui/material/Box'
import { useEffect, useState } from 'react'
import type { OutputStats } from '../../../../../bridge/areas/outputs.ts'
import type { OutputDestination } from '../../../../hooks/editorStore/consoleRecords.ts'

/** Null is left out. */
type Figure = [text: string, color?: string | undefined] | null
const [good, warning, bad] = ['success.light', 'warning.main', 'error.light']
const noticeableLagMs = 8
const fedKinds = ['ndi', 'decklink', 'virtualcam', 'rtmp', 'record']

function useStats(id: string): OutputStats | null {
  const [stats, setStats] = useState<OutputStats | null>(null)
  useEffect(
    () => globalThis.desktopAPI?.orvanePopout.onOutputStats((told) => told.destinationId === id && setStats(told)),
    [id],
  )
  return stats
}

/** A card's is in the name of its mode: "1080p5994". */
function targetRateOf({ kind, opts }: OutputDestination): number | undefined {
  if (kind !== 'decklink') return Number(opts['fps']) || undefined
  const [, scan, digits] = /([pi])(\d+)$/.exec(String(opts['displayMode'])) ?? []
  return digits ? Number(digits) / (digits.length > 3 ? 100 : 1) / (scan === 'i' ? 2 : 1) : undefined
}
const rateText = (fps: number) => (Number.isInteger(fps) ? String(fps) : fps.toFixed(2))
const rateColor = (stats: OutputStats | null, target = 0) =>
  stats && target ? (stats.fps >= 0.95 * target ? good : warning) : undefined

function mainFigures(stats: OutputStats | null, target: number | undefined): Figure[] {
  const rate = `FPS ${stats ? rateText(stats.fps) : '—'}${target ? ` / ${rateText(target)}` : ''}`
  if (!stats) return [[rate], ['drop —']]
  const { captureWidth, captureHeight, buffered, droppedFrames, bitrateKbps } = stats
  const counted = (name: string, count = 0, color?: string): Figure => (count > 0 ? [`${name} ${count}`, color] : null)
  const lagMs = stats.mainLagMaxMs ?? stats.mainLagP95Ms ?? 0
  return [
    [rate, rateColor(stats, target)],
    [`${captureWidth}×${captureHeight}`],
    bitrateKbps ? [`${bitrateKbps} kbps`] : null,
    buffered === undefined ? null : [`buf ${buffered}`],
    counted('rep', stats.repeated),
    counted('late', stats.late, warning),
    counted('err', stats.scheduleFailures, warning),
    lagMs < noticeableLagMs ? null : [`lag ${lagMs.toFixed(1)}ms`, lagMs >= 1000 / (target ?? 60) ? bad : warning],
    [`drop ${droppedFrames}`, droppedFrames ? warning : undefined],
    counted('ovr', stats.overwritten),
  ]
}

function timingFigures(stats: OutputStats): Figure[] {
  const {
    completedPerSec,
    tickJsPerSec,
    tickSentPerSec = '—',
    capPaintsPerSec,
    capGapMaxMs = 0,
    capLongGapsPerSec,
  } = stats
  const ofCapture: Figure[] = [
    [`cap ${capPaintsPerSec}/s`],
    [`h95 ${stats.capHandlerP95Ms}ms`],
    [`hmax ${stats.capHandlerMaxMs}ms`],
    [`gap ${Math.round(capGapMaxMs)}×${capLongGapsPerSec}`, capLongGapsPerSec ? warning : undefined],
  ]
  return [
    completedPerSec === undefined ? null : [`cmp ${completedPerSec}`],
    tickJsPerSec === undefined ? null : [`tick ${tickJsPerSec}/${tickSentPerSec}`],
    ...(capPaintsPerSec === undefined ? [] : ofCapture),
  ]
}

const Line = ({ figures }: { figures: Figure[] }) => (
  <Box sx={{ display: 'flex', flexWrap: 'wrap', columnGap: 1.5 }}>
    {figures.map(
      (figure) =>
        figure && (
          <Box key={figure[0]} component="span" sx={{ color: figure[1] }}>
            {figure[0]}
          </Box>
        ),
    )}
  </Box>
)

interface Props {
  destination: OutputDestination
  variant: 'compact' | 'row'
}
function Strip({ destination, variant }: Props) {
  const stats = useStats(destination.id)
  const target = targetRateOf(destination)
  const look = { flex: 'none', fontFamily: 'monospace', fontSize: 11, color: 'text.secondary' }
  if (variant === 'compact')
    return (
      <Box title="Frames a second" sx={look}>
        <Line figures={[[stats ? `${Math.round(stats.fps)} fps` : '—', rateColor(stats, target)]]} />
      </Box>
    )
  const keyed: Figure = destination.opts['keying'] === 'external' ? ['KEY+FILL', 'primary.light'] : null
  return (
    <Box
      data-testid="output-stats"
      sx={{ ...look, px: 1, py: 0.5, border: '1px solid var(--border-default)', borderRadius: 1 }}
    >
      <Line figures={[...mainFigures(stats, target), keyed]} />
      {stats && <Line figures={timingFigures(stats)} />}
    </Box>
  )
}

/** How an output that feeds a device or an encoder keeps up, while it is on. */
export const OutputStatsStrip = (props: Props) =>
  props.destination.status === 'armed' && fedKinds.includes(props.destination.kind) && <Strip {...props} />
