import type { FrameClock } from '../../renderer/clocks.ts'
import { rendererPorts } from '../../renderer/ports.ts'
import { advanceClocks } from './pageClocks.ts'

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
  effectClock?: () => FrameClock | null
  generativeAnimator?: () => FrameClock | null
  sceneRevision?: () => number
  /** Moves transitions on; its answer changes when the picture did. */
  motionTick?: (time: number) => number
}
export interface FramePresenter {
  start(): void
  stop(): void
  /** The next frame is painted even when nothing seems to have changed. */
  markDirty(): void
  /** Something may move from now on. */
  wake: () => void
}

const timing = {
  /** At the full period, every frame that comes a little early would be dropped. */
  floorCapMs: 12,
  heartbeatMs: 1000,
  /** Without a change for this long, no more frames are asked for. */
  restAfterMs: 250,
  /** A change that waited longer is worth a line in the health log. */
  stallMs: 200,
}

/** Paints whenever something that is shown has changed. A picture at rest costs one look a second. */
export function createFramePresenter(options: FramePresenterOptions): FramePresenter {
  const {
    present,
    getFrameRevision,
    targetFps = 60,
    alwaysPresent = false,
    idleHeartbeatMs = timing.heartbeatMs,
    isHidden = () => globalThis.document?.hidden ?? false,
    now = () => performance.now(),
    requestFrame = (run) => requestAnimationFrame(run),
    cancelFrame = (frame) => cancelAnimationFrame(frame),
    effectClock = () => null,
    generativeAnimator = () => null,
    sceneRevision = () => 0,
    motionTick = () => 0,
  } = options
  const periodMs = targetFps > 0 ? 1000 / targetFps : 0
  let isRunning = false
  let isDirty = false
  let request: number | null = null
  let timer: ReturnType<typeof setTimeout> | undefined
  let awakeUntil = 0
  let presentedAt = -Infinity
  let presentedRevision = 0
  let lastMotion = 0
  let changedAt: number | null = null

  const revisionSum = (time: number): number =>
    advanceClocks(time, effectClock(), generativeAnimator()) + getFrameRevision() + sceneRevision()

  function service(time: number): void {
    const motion = motionTick(time)
    const isFast = targetFps >= 60 || motion !== lastMotion || alwaysPresent
    lastMotion = motion
    const revision = revisionSum(time) + motion
    const hasChanged = isDirty || revision !== presentedRevision
    if (hasChanged) awakeUntil = time + timing.restAfterMs
    if (time - presentedAt < (isFast ? Math.min(periodMs, timing.floorCapMs) : periodMs)) return
    if (hasChanged) changedAt ??= time
    else if (!alwaysPresent || time - presentedAt < idleHeartbeatMs) return
    presentedAt = time
    if (!present()) return
    isDirty = false
    presentedRevision = revision
    reportStall()
  }

  function reportStall(): void {
    const gapMs = changedAt === null ? 0 : Math.round(now() - changedAt)
    changedAt = null
    if (gapMs > timing.stallMs) rendererPorts.health.record('present.stall', { gapMs })
  }

  function frame(): void {
    request = null
    if (!isRunning) return
    const time = now()
    if (alwaysPresent || !isHidden()) service(time)
    if (alwaysPresent || time < awakeUntil) return ask()
    clearTimeout(timer)
    timer = setTimeout(ask, timing.heartbeatMs)
  }
  const ask = () => {
    clearTimeout(timer)
    if (isRunning) request ??= requestFrame(frame)
  }
  const wake = () => {
    awakeUntil = now() + timing.restAfterMs
    ask()
  }

  return {
    start() {
      if (isRunning) return
      isRunning = true
      presentedRevision = revisionSum(now())
      wake()
    },
    stop() {
      isRunning = false
      clearTimeout(timer)
      if (request !== null) cancelFrame(request)
      request = null
    },
    markDirty() {
      isDirty = true
      wake()
    },
    wake,
  }
}
