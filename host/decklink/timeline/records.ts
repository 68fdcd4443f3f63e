/** Ties a clock of its own to the wall's. */
export interface Anchor {
  monotonic: number
  wallMs: number
}
/** One frame that the card is done with. */
export interface NativeEntry {
  hostNs: number
  result: string
  repeat: boolean
  marginNs?: number
  ringDepth: number
  scheduledAheadFrames: number
}
export const EMPTY_TICK_HISTOGRAM = {
  bucketEdgesMs: [] as number[],
  buckets: [] as number[],
  count: 0,
  minMs: 0,
  maxMs: 0,
  meanMs: 0,
}
export interface NativeTimeline {
  entries: NativeEntry[]
  overwritten: number
  tick: typeof EMPTY_TICK_HISTOGRAM
}
export interface PaintRecord {
  paintAtMs: number
  paintGapMs: number
  scheduleCallMs: number
  mainLagMs: number
  mainLagMaxMs: number
  transport: 'zero-copy' | 'cpu'
}
export interface StallEntry {
  atWallMs: number
  gapMs: number
}
export interface SenderTimeline {
  paints: PaintRecord[]
  native: NativeTimeline | null
  /** In nanoseconds. */
  nativeAnchor: Anchor | null
  mainStalls: StallEntry[]
}

/** What the page did with one tick. */
export interface PresentRecord extends Record<
  'tickAtMs' | 'queueWaitMs' | 'renderMs' | 'uploadMs' | 'commitMs' | 'tickToDoneMs' | 'videoFrames',
  number
> {
  outcome: string
  slideChange?: boolean
}
export type VideoCount = 'droppedVideoFrames' | 'totalVideoFrames' | 'waiting' | 'stalled'
export interface VideoSample extends Record<
  VideoCount | 'atMs' | 'readyState' | 'bufferedAheadSec' | 'decodedFps',
  number
> {
  fillId: string
}
export interface LongTask {
  startMs: number
  durationMs: number
}
export interface TickDiagnosticsReport {
  intervalsMs: number[]
  accepted: number
  rejected: number
  presents: PresentRecord[]
  videos: VideoSample[]
  longTasks: LongTask[]
  clips: unknown[]
  anchor?: Anchor
  rendererBackend?: string
}

const PRESENT_HISTORY_MS = 60_000

/** A page reports every two seconds; the last minute is kept. */
export function extendTickReport(
  before: TickDiagnosticsReport | undefined,
  report: Partial<TickDiagnosticsReport>,
): TickDiagnosticsReport {
  const since = report.anchor ? report.anchor.monotonic - PRESENT_HISTORY_MS : Infinity
  const join = <Entry>(old: Entry[] = [], added: Entry[] = [], timeOf: (entry: Entry) => number) => {
    // A page may tell of the same entry again.
    const again = new Set(added.map(timeOf))
    return [...old.filter((entry) => timeOf(entry) > since && !again.has(timeOf(entry))), ...added]
  }
  return {
    intervalsMs: [],
    accepted: 0,
    rejected: 0,
    ...report,
    presents: join(before?.presents, report.presents, ({ tickAtMs }) => tickAtMs),
    videos: join(before?.videos, report.videos, ({ atMs }) => atMs),
    longTasks: join(before?.longTasks, report.longTasks, ({ startMs }) => startMs),
    clips: report.clips?.length ? report.clips : (before?.clips ?? []),
  }
}
