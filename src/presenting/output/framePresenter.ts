import { sharedBackgroundClock } from '../../renderer/backgroundClock.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { probeTotals } from './diagnostics/outputProbe.ts'
import { TickLog, type Paint, type TickOutcome } from './diagnostics/TickLog.ts'
import { OutputClock } from './OutputClock.ts'
import { advanceClocks, type ShowFollower } from './pageClocks.ts'

export interface FramePresenterOptions {
  /** Paints one frame; false when it could not. */
  present: () => boolean
  getFrameRevision: () => number
  targetFps?: number
  /** Paints at least once a heartbeat, for whoever captures the window. */
  alwaysPresent?: boolean
  idleHeartbeatMs?: number
  isHidden?: () => boolean
  now?: () => number
  requestFrame?: (run: () => void) => number
  cancelFrame?: (request: number) => void
  effectClock?: () => ShowFollower | null
  generativeAnimator?: () => ShowFollower | null
  sceneRevision?: () => number
  /** Moves transitions on; its answer changes when the picture did. */
  motionTick?: (time: number) => number
}

const timing = {
  /** At the full period, every frame that comes a little early would be dropped. */
  floorCapMs: 12,
  heartbeatMs: 1000,
  /** Without a change for this long, no more frames are asked for. */
  restAfterMs: 250,
  /** A change that waited longer is worth a line in the health log. */
  stallMs: 200,
  /** For so many periods after a card's tick the page's own frames stand aside. */
  cardPeriods: 2.5,
  reconcileMs: 1000,
}

const showSeconds = () => sharedBackgroundClock.timeSecAt(Date.now())

const withDefaults = (options: FramePresenterOptions): Required<FramePresenterOptions> => ({
  targetFps: 60,
  idleHeartbeatMs: timing.heartbeatMs,
  alwaysPresent: false,
  isHidden: () => globalThis.document?.hidden ?? false,
  now: () => performance.now(),
  requestFrame: (run) => requestAnimationFrame(run),
  cancelFrame: (frame) => cancelAnimationFrame(frame),
  effectClock: () => null,
  generativeAnimator: () => null,
  sceneRevision: () => 0,
  motionTick: () => 0,
  ...options,
})

/** Paints whenever something that is shown has changed. A picture at rest costs one look a second. */
class FramePresenter {
  private readonly options: Required<FramePresenterOptions>
  private readonly periodMs: number
  private readonly log: TickLog
  private readonly clock: OutputClock
  private isRunning = false
  private isDirty = false
  private request: number | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private awakeUntil = 0
  private presentedAt = -Infinity
  private presentedRevision = 0
  private lastMotion = 0
  /** The part of the revision that neither a render nor a transition raises: now, and at the last paint. */
  private clocks = { latest: 0, presented: 0 }
  private changedAt: number | null = null
  private drivenAt = -Infinity
  private reconciledAt = 0

  constructor(options: FramePresenterOptions) {
    this.options = withDefaults(options)
    const { targetFps } = this.options
    this.periodMs = targetFps > 0 ? 1000 / targetFps : 0
    this.log = new TickLog(targetFps)
    this.clock = new OutputClock(this.periodMs / 1000 || 1 / 60)
  }

  start(): void {
    if (this.isRunning) return
    this.isRunning = true
    this.presentedRevision = this.revisionSum(this.options.now())
    this.wake()
  }
  stop(): void {
    this.isRunning = false
    clearTimeout(this.timer)
    if (this.request !== null) this.options.cancelFrame(this.request)
    this.request = null
  }
  /** The next frame is painted even when nothing seems to have changed. */
  markDirty(): void {
    this.isDirty = true
    this.wake()
  }
  /** A render has just painted a picture that rests: painting it again would only keep the next change waiting. */
  markPainted(): void {
    const time = this.options.now()
    this.lastMotion = this.options.motionTick(time)
    const revision = this.revisionSum(time) + this.lastMotion
    if (this.clocks.latest !== this.clocks.presented) return this.markDirty()
    this.presentedRevision = revision
    this.wake()
  }
  /** Something may move from now on. */
  wake = (): void => {
    this.awakeUntil = this.options.now() + timing.restAfterMs
    this.ask()
  }
  getDiag = () => this.log.summarize(this.options.now())
  readTickDiagnostics = () => this.log.read()

  /** An output card wants its next frame. */
  externalTick(): void {
    if (!this.isRunning) return
    const time = this.options.now()
    if (!this.log.noteTick(time)) return this.log.noteOutcome(time, 'rejected', this.options.sceneRevision())
    this.drivenAt = time
    this.clock.acceptTick(showSeconds())
    if (time - this.reconciledAt >= timing.reconcileMs) {
      this.reconciledAt = time
      this.clock.reconcile(showSeconds())
    }
    const { outcome, paint } = this.service(time)
    this.log.noteOutcome(time, outcome, this.options.sceneRevision(), paint)
  }

  private revisionSum(time: number): number {
    const { effectClock, generativeAnimator, getFrameRevision, sceneRevision } = this.options
    const moved = advanceClocks(time, [effectClock(), generativeAnimator()], this.clock.timeSec)
    this.clocks.latest = moved + getFrameRevision()
    return this.clocks.latest + sceneRevision()
  }

  private service(time: number): { outcome: TickOutcome; paint?: Paint } {
    const { motionTick, targetFps, alwaysPresent, idleHeartbeatMs } = this.options
    const motion = motionTick(time)
    const isFast = targetFps >= 60 || motion !== this.lastMotion || alwaysPresent
    this.lastMotion = motion
    const revision = this.revisionSum(time) + motion
    const hasChanged = this.isDirty || revision !== this.presentedRevision
    if (hasChanged) this.awakeUntil = time + timing.restAfterMs
    const sinceMs = time - this.presentedAt
    if (sinceMs < (isFast ? Math.min(this.periodMs, timing.floorCapMs) : this.periodMs)) {
      if (alwaysPresent) this.log.count('floorSkips', time)
      return { outcome: 'floorSkipped' }
    }
    if (hasChanged) this.changedAt ??= time
    else if (!alwaysPresent || sinceMs < idleHeartbeatMs) return { outcome: 'idle' }
    this.presentedAt = time
    return this.paint(revision)
  }

  private paint(revision: number): { outcome: TickOutcome; paint: Paint } {
    const { present, now, alwaysPresent } = this.options
    const before = { startedAt: now(), uploadsBefore: { ...probeTotals } }
    const isPainted = present()
    const paint = { ...before, endedAt: now() }
    if (alwaysPresent) this.log.count('paints', paint.endedAt, paint.endedAt - paint.startedAt)
    if (!isPainted) return { outcome: 'declined', paint }
    const gapMs = Math.round(paint.endedAt - (this.changedAt ?? paint.endedAt))
    this.isDirty = false
    this.presentedRevision = revision
    this.clocks.presented = this.clocks.latest
    this.changedAt = null
    if (gapMs > timing.stallMs) rendererPorts.health.record('present.stall', { gapMs })
    return { outcome: 'presented', paint }
  }

  private frame = (): void => {
    const { now, alwaysPresent, isHidden } = this.options
    this.request = null
    if (!this.isRunning) return
    const time = now()
    const tickMs = this.periodMs || 1000 / 60
    if (alwaysPresent) this.log.noteFrame(time, tickMs)
    const isDriven = time - this.drivenAt < timing.cardPeriods * tickMs
    // Asked for first: a paint that throws must not be the last one.
    if (alwaysPresent || time < this.awakeUntil) this.ask()
    else this.rest()
    if (isDriven || (!alwaysPresent && isHidden())) return
    this.clock.onPresentedFrame(showSeconds())
    this.service(time)
    if (time < this.awakeUntil) this.ask()
  }
  private rest(): void {
    this.timer = setTimeout(this.look, timing.heartbeatMs)
  }
  /** Without a frame: the browser would lay out and composite the whole window for nothing. */
  private look = (): void => {
    const { now, isHidden, motionTick } = this.options
    if (isHidden()) return this.rest()
    const time = now()
    this.clock.onPresentedFrame(showSeconds())
    if (this.isDirty || this.revisionSum(time) + motionTick(time) !== this.presentedRevision) this.wake()
    else this.rest()
  }
  private ask = (): void => {
    clearTimeout(this.timer)
    if (this.isRunning) this.request ??= this.options.requestFrame(this.frame)
  }
}

export type { FramePresenter }
export const createFramePresenter = (options: FramePresenterOptions): FramePresenter => new FramePresenter(options)
