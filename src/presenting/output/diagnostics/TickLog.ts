import { probeTotals, twoDecimals } from './outputProbe.ts'

export type TickOutcome = 'rejected' | 'floorSkipped' | 'idle' | 'declined' | 'presented'
export interface TickEntry {
  tickAtMs: number
  outcome: TickOutcome
  queueWaitMs: number
  renderMs: number
  /** Both -1 until the next frame of the page has come. */
  commitMs: number
  tickToDoneMs: number
  uploadMs: number
  uploads: number
  videoFrames: number
  slideChange?: true
}
export interface Paint {
  startedAt: number
  endedAt: number
  uploadsBefore: typeof probeTotals
}

const WINDOW_MS = 1000
const RING = 4096
/** Of the page's own frames: a card that ticks slower than that would make the picture stutter. */
const ACCEPTANCE_RATIO = 0.8

function keep<Entry>(ring: Entry[], entry: Entry): void {
  if (ring.push(entry) > RING) ring.shift()
}

/** What a presenter whose window is captured knows of its own frames and of the ticks of an output card. */
export class TickLog {
  private readonly lastSecond = { internal: [], external: [], floorSkips: [], longGaps: [], paints: [] } as Record<
    'internal' | 'external' | 'floorSkips' | 'longGaps' | 'paints',
    { at: number; ms: number }[]
  >
  private report = { intervalsMs: [] as number[], accepted: 0, rejected: 0, presents: [] as TickEntry[] }
  private uncommitted: TickEntry | null = null
  private frameAt: number | null = null
  private tickAt: number | null = null
  private seen = { videoFrames: 0, sceneRevision: 0 }
  private readonly targetFps: number

  constructor(targetFps: number) {
    this.targetFps = targetFps
  }

  private recent(name: keyof TickLog['lastSecond'], now: number) {
    const window = this.lastSecond[name]
    while (window[0] && window[0].at < now - WINDOW_MS) window.shift()
    return window
  }
  count(name: keyof TickLog['lastSecond'], at: number, ms = 0): void {
    this.recent(name, at).push({ at, ms })
  }

  noteFrame(now: number, periodMs: number): void {
    const gapMs = now - (this.frameAt ?? now)
    this.frameAt = now
    this.count('internal', now, gapMs)
    if (gapMs > 1.5 * periodMs) this.count('longGaps', now)
    const entry = this.uncommitted
    this.uncommitted = null
    if (!entry) return
    entry.tickToDoneMs = twoDecimals(now - entry.tickAtMs)
    entry.commitMs = twoDecimals(entry.tickToDoneMs - entry.queueWaitMs - entry.renderMs)
  }

  private keepsUp(now: number): boolean {
    const own = Math.min(this.targetFps, this.recent('internal', now).length)
    return this.recent('external', now).length >= ACCEPTANCE_RATIO * own
  }
  /** True when the card may drive this frame. */
  noteTick(now: number): boolean {
    if (this.tickAt !== null) keep(this.report.intervalsMs, twoDecimals(now - this.tickAt))
    this.tickAt = now
    this.count('external', now)
    const isAccepted = this.keepsUp(now)
    this.report[isAccepted ? 'accepted' : 'rejected']++
    return isAccepted
  }
  noteOutcome(tickAt: number, outcome: TickOutcome, sceneRevision: number, paint?: Paint): void {
    const { startedAt = tickAt, endedAt = tickAt, uploadsBefore = probeTotals } = paint ?? {}
    const entry: TickEntry = {
      outcome,
      tickAtMs: twoDecimals(tickAt),
      queueWaitMs: twoDecimals(startedAt - tickAt),
      renderMs: twoDecimals(endedAt - startedAt),
      commitMs: -1,
      tickToDoneMs: -1,
      uploadMs: twoDecimals(probeTotals.uploadMs - uploadsBefore.uploadMs),
      uploads: probeTotals.uploads - uploadsBefore.uploads,
      videoFrames: probeTotals.videoFrames - this.seen.videoFrames,
      ...(sceneRevision !== this.seen.sceneRevision && { slideChange: true }),
    }
    this.seen = { videoFrames: probeTotals.videoFrames, sceneRevision }
    keep(this.report.presents, entry)
    if (paint) this.uncommitted = entry
  }

  /** Of the last second. */
  summarize(now: number) {
    const lengths = (name: 'internal' | 'paints') => this.recent(name, now).map(({ ms }) => ms)
    const paints = lengths('paints').toSorted((a, b) => a - b)
    return {
      internalPerSec: this.recent('internal', now).length,
      externalPerSec: this.recent('external', now).length,
      externalDriving: this.recent('external', now).length > 0 && this.keepsUp(now),
      floorSkipsPerSec: this.recent('floorSkips', now).length,
      longGapsPerSec: this.recent('longGaps', now).length,
      maxGapMs: Math.max(0, ...lengths('internal')),
      presentP95Ms: paints[Math.floor(0.95 * paints.length)] ?? 0,
      presentMaxMs: paints.at(-1) ?? 0,
    }
  }
  /** All since it was last read. */
  read(): TickLog['report'] {
    const { report } = this
    this.report = { intervalsMs: [], accepted: 0, rejected: 0, presents: [] }
    this.uncommitted = null
    return report
  }
}
