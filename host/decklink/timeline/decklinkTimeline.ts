import {
  correlateBursts,
  detectLateBursts,
  finishedTimes,
  gainedAcross,
  marginsOf,
  videoHealthOf,
  type LateBurst,
} from './bursts.ts'
import { column, countByName, leastOf, marginSpreadOf, spreadOf } from './figures.ts'
import {
  EMPTY_TICK_HISTOGRAM,
  type Anchor,
  type NativeTimeline,
  type SenderTimeline,
  type TickDiagnosticsReport,
} from './records.ts'

const FRAME_BUDGET_MS = 16.7
const noTimeline: NativeTimeline = { entries: [], overwritten: 0, tick: EMPTY_TICK_HISTOGRAM }

export interface TimelineInput extends SenderTimeline {
  destinationId: string
  header: { displayMode: string | null } | null
  tick: TickDiagnosticsReport | null
}

export function summarizePresents(
  tick: TickDiagnosticsReport | null,
  bursts: LateBurst[],
  nativeAnchor: Anchor | null,
) {
  const { presents = [], videos = [], longTasks = [], clips = [] } = tick ?? {}
  const finished = finishedTimes(presents, 'tickToDoneMs')
  return {
    presents: presents.length,
    outcomes: countByName(column(presents, 'outcome'), ['presented', 'declined', 'idle', 'floorSkipped', 'rejected']),
    queueWaitMs: spreadOf(column(presents, 'queueWaitMs')),
    renderMs: spreadOf(column(presents, 'renderMs')),
    uploadMs: spreadOf(column(presents, 'uploadMs')),
    commitMs: spreadOf(finishedTimes(presents, 'commitMs')),
    tickToDoneMs: spreadOf(finished),
    over16ms: finished.filter((ms) => ms > FRAME_BUDGET_MS).length,
    over33ms: finished.filter((ms) => ms > 2 * FRAME_BUDGET_MS).length,
    ticksWithoutVideoFrame: presents.filter(({ videoFrames }) => videoFrames === 0).length,
    slideChanges: presents.filter(({ slideChange }) => slideChange).length,
    longTasks: longTasks.length,
    longTaskMs: spreadOf(column(longTasks, 'durationMs')),
    videoDroppedFrames: gainedAcross(videos, 'droppedVideoFrames'),
    videoTotalFrames: gainedAcross(videos, 'totalVideoFrames'),
    ...videoHealthOf(videos),
    // A clip's first sample has no rate yet.
    decodedFps: spreadOf(column(videos, 'decodedFps').filter((fps) => fps > 0)),
    clips,
    ...correlateBursts(bursts, tick, nativeAnchor),
  }
}

const rangeOf = (values: number[]) => ({ min: leastOf(values, 0), max: Math.max(0, ...values) })

export function summarizeDecklinkTimeline(input: TimelineInput) {
  const { destinationId, header, tick, paints, mainStalls, nativeAnchor } = input
  const { entries, overwritten, tick: tickHistogram } = input.native ?? noTimeline
  const lateBursts = detectLateBursts(entries)
  return {
    destinationId,
    displayMode: header?.displayMode ?? null,
    frames: entries.length,
    completion: countByName(column(entries, 'result'), ['completed', 'displayedLate', 'dropped', 'flushed', 'unknown']),
    repeated: entries.filter(({ repeat }) => repeat).length,
    overwritten,
    frameIntervalMs: spreadOf(entries.slice(1).map(({ hostNs }, at) => (hostNs - entries[at]!.hostNs) / 1e6)),
    ringDepth: rangeOf(column(entries, 'ringDepth')),
    scheduledAheadFrames: rangeOf(column(entries, 'scheduledAheadFrames')),
    marginMs: marginSpreadOf(marginsOf(entries)),
    lateBursts,
    paints: paints.length,
    paintGapMs: spreadOf(column(paints, 'paintGapMs')),
    scheduleCallMs: spreadOf(column(paints, 'scheduleCallMs')),
    mainLagMs: spreadOf(column(paints, 'mainLagMs')),
    mainLagMaxMs: paints.length ? spreadOf(column(paints, 'mainLagMaxMs')) : null,
    tickIntervalMs: tick && spreadOf(tick.intervalsMs),
    tickAccepted: tick?.accepted ?? 0,
    tickRejected: tick?.rejected ?? 0,
    tickHistogram,
    header,
    present: summarizePresents(tick, lateBursts, nativeAnchor),
    mainStallCount: mainStalls.length,
    mainStallGapMs: spreadOf(column(mainStalls, 'gapMs')),
  }
}

/** Card, host and page on one time base, for whoever looks into an output that skips. */
export const buildDecklinkDiagnostics = (input: TimelineInput, capturedAt = new Date()) => ({
  kind: 'decklink-frame-timeline',
  version: 3,
  capturedAtIso: capturedAt.toISOString(),
  summary: summarizeDecklinkTimeline(input),
  native: input.native ?? noTimeline,
  paints: input.paints,
  tick: input.tick,
  mainStalls: input.mainStalls,
})
export type DecklinkTimelineReport = ReturnType<typeof buildDecklinkDiagnostics>
