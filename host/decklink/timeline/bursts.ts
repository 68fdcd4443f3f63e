import { column, hundredths, leastOf, meanOf, sumOf } from './figures.ts'
import type {
  Anchor,
  LongTask,
  NativeEntry,
  PresentRecord,
  TickDiagnosticsReport,
  VideoCount,
  VideoSample,
} from './records.ts'

const BURST_GAP_MS = 2000
const BURST_MIN_FRAMES = 3

export const marginsOf = (entries: NativeEntry[]): number[] =>
  entries.flatMap(({ marginNs }) => (marginNs === undefined ? [] : [marginNs / 1e6]))

/** Runs of frames that the card repeated, dropped or showed late. One alone is nobody's fault. */
export function detectLateBursts(entries: NativeEntry[]) {
  const bad = entries.filter(({ repeat, result }) => repeat || result === 'displayedLate' || result === 'dropped')
  const clusters: NativeEntry[][] = []
  for (const entry of bad.sort((one, other) => one.hostNs - other.hostNs)) {
    const open = clusters.at(-1)
    if (open && entry.hostNs - open.at(-1)!.hostNs <= BURST_GAP_MS * 1e6) open.push(entry)
    else clusters.push([entry])
  }
  return clusters
    .filter(({ length }) => length >= BURST_MIN_FRAMES)
    .map((cluster) => {
      const [startHostNs, endHostNs, margins] = [cluster[0]!.hostNs, cluster.at(-1)!.hostNs, marginsOf(cluster)]
      return {
        startHostNs,
        endHostNs,
        spanMs: hundredths((endHostNs - startHostNs) / 1e6),
        count: cluster.length,
        late: cluster.filter(({ result }) => result === 'displayedLate').length,
        dropped: cluster.filter(({ result }) => result === 'dropped').length,
        repeated: cluster.filter(({ repeat }) => repeat).length,
        minMarginMs: margins.length ? hundredths(Math.min(...margins)) : null,
      }
    })
}
export type LateBurst = ReturnType<typeof detectLateBursts>[number]

/** By how much a running count rose, over all clips. */
export function gainedAcross(samples: VideoSample[], name: VideoCount): number {
  const inOrder = samples.toSorted((one, other) => one.atMs - other.atMs)
  const gainOf = (id: string) => {
    const own = inOrder.filter(({ fillId }) => fillId === id)
    return own.at(-1)![name] - own[0]![name]
  }
  return sumOf(Array.from(new Set(column(samples, 'fillId')), gainOf))
}
export const videoHealthOf = (videos: VideoSample[]) => ({
  minReadyState: leastOf(column(videos, 'readyState'), -1),
  minBufferedAheadSec: leastOf(column(videos, 'bufferedAheadSec'), -1),
  videoWaiting: gainedAcross(videos, 'waiting'),
  videoStalled: gainedAcross(videos, 'stalled'),
})
export const finishedTimes = (presents: PresentRecord[], name: 'tickToDoneMs' | 'commitMs'): number[] =>
  column(presents, name).filter((ms) => ms >= 0)
const withOutcome = (presents: PresentRecord[], name: string) =>
  presents.filter(({ outcome }) => outcome === name).length

const pageWorkOf = (presents: PresentRecord[], tasks: LongTask[]) => ({
  presents: presents.length,
  meanRenderMs: meanOf(column(presents, 'renderMs')),
  meanTickToDoneMs: meanOf(finishedTimes(presents, 'tickToDoneMs')),
  meanUploadMs: meanOf(column(presents, 'uploadMs')),
  idle: withOutcome(presents, 'idle'),
  ticksWithoutVideoFrame: presents.filter(({ videoFrames }) => videoFrames === 0).length,
  longTasks: tasks.length,
  longTaskMs: hundredths(sumOf(column(tasks, 'durationMs'))),
})

/** What the page did during each burst, and what it did the rest of the time. */
export function correlateBursts(
  lateBursts: LateBurst[],
  tick: TickDiagnosticsReport | null,
  nativeAnchor: Anchor | null,
) {
  if (!tick?.anchor || !nativeAnchor || !tick.presents.length) return { bursts: [], outsideBursts: null }
  const { anchor } = tick
  const wallOf = (hostNs: number) => nativeAnchor.wallMs + (hostNs - nativeAnchor.monotonic) / 1e6
  const isWithin = ({ startHostNs, endHostNs }: LateBurst, pageMs: number) => {
    const wallMs = anchor.wallMs + pageMs - anchor.monotonic
    return wallMs >= wallOf(startHostNs) && wallMs <= wallOf(endHostNs)
  }
  const bursts = lateBursts.map((burst) => {
    const presents = tick.presents.filter(({ tickAtMs }) => isWithin(burst, tickAtMs))
    const videos = tick.videos.filter(({ atMs }) => isWithin(burst, atMs))
    return {
      startWallMs: Math.round(wallOf(burst.startHostNs)),
      endWallMs: Math.round(wallOf(burst.endHostNs)),
      spanMs: burst.spanMs,
      repeated: burst.repeated,
      ...pageWorkOf(
        presents,
        tick.longTasks.filter(({ startMs }) => isWithin(burst, startMs)),
      ),
      floorSkipped: withOutcome(presents, 'floorSkipped'),
      declined: withOutcome(presents, 'declined'),
      slideChangesInBurst: presents.filter(({ slideChange }) => slideChange).length,
      droppedVideoFrames: gainedAcross(videos, 'droppedVideoFrames'),
      decodedVideoFrames: gainedAcross(videos, 'totalVideoFrames'),
      ...videoHealthOf(videos),
    }
  })
  const isOutside = (pageMs: number) => !lateBursts.some((burst) => isWithin(burst, pageMs))
  const rest = (name: VideoCount, inBursts: number[]) => Math.max(0, gainedAcross(tick.videos, name) - sumOf(inBursts))
  const outsideBursts = {
    ...pageWorkOf(
      tick.presents.filter(({ tickAtMs }) => isOutside(tickAtMs)),
      tick.longTasks.filter(({ startMs }) => isOutside(startMs)),
    ),
    droppedVideoFrames: rest('droppedVideoFrames', column(bursts, 'droppedVideoFrames')),
    decodedVideoFrames: rest('totalVideoFrames', column(bursts, 'decodedVideoFrames')),
  }
  return { bursts, outsideBursts }
}
