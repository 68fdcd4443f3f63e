import type { Texture } from 'pixi.js'
import { easingOf, easingTable, isEasingName } from '../../motion/easings.ts'
import { ambientPresetTable, findTransitionPreset } from '../../motion/transitionPresets.ts'
import type { AmbientPreset, TransitionPreset } from '../../motion/transitionPresets.ts'
import type { MixWeights, OverlayPose, ScenePose } from '../../renderer/engine/types.ts'
import { rendererPorts } from '../../renderer/ports.ts'

/** What a change of slides needs of one scene of a render engine. */
export interface TransitionEngine {
  captureFrameSnapshot(excluded?: ReadonlySet<string>): Texture | null
  setTransitionOverlay(frame: Texture | null, options?: { ttlMs: number; below: boolean }): void
  /** False when the overlay is gone already. */
  setTransitionOverlayTtl(ttlMs: number): boolean
  setTransitionOverlayState(pose: OverlayPose): void
  setSlideMotion(pose: ScenePose | null): void
  setTransitionMix(mix: MixWeights | null): void
}
export interface CaptureOptions {
  preset: string
  durationMs: number
  ambient?: string
  ambientRatePerSec?: number
  outgoingScale?: number
  stage?: { width: number; height: number }
  easing?: string
  carryAmbientScale?: boolean
  excludeSnapshotLayerIds?: ReadonlySet<string>
  direction?: 1 | -1
  manual?: boolean
  recedeDim?: boolean
}
export interface TransitionCapture {
  preset: TransitionPreset
  durationMs: number
  outgoingScale: number
  stage: { width: number; height: number }
  carryAmbientScale: boolean
  ambientPreset: AmbientPreset | null
  ambientRatePerSec?: number
  hasPersistingMedia: boolean
  direction: 1 | -1
  manual: boolean
  recedeDim: boolean
  cut: boolean
}
interface Tail {
  from: number
  to: number
  startedAt: number
  durationMs: number
}
interface Running extends TransitionCapture {
  startedAt: number
  /** Progress while it is driven by hand. */
  manualT: number | null
  tail: Tail | null
}
interface Ambient extends AmbientPreset {
  startedAt: number
  baseScale: number
}

const timing = {
  /** Past the end of a change, until the engine clears a forgotten overlay. */
  overlayMarginMs: 1000,
  /** The next slide may wait for its pictures; until it shows, the frozen frame stands in for it. */
  longestPreparationMs: 15_000,
  ambientStepMs: 1000 / 60,
  settle: { shortestMs: 120, longestMs: 450 },
}
const rest: ScenePose = { alpha: 1, scale: 1, dx: 0, dy: 0 }
const clamp = (value: number) => Math.min(1, Math.max(0, value))

/** A quick flick ends quickly. Velocity in stage units per millisecond, towards the side it settles on. */
function springDuration(distance: number, velocity: number, stageWidth: number): number {
  const { shortestMs, longestMs } = timing.settle
  const calm = longestMs * Math.sqrt(Math.abs(distance) / Math.max(1, stageWidth))
  const flicked = velocity > 0 ? (2 * Math.abs(distance)) / velocity : Infinity
  return Math.max(shortestMs, Math.min(calm, flicked))
}

/** Moves the frozen picture of the old slide against the new one, by time or by hand. */
export class TransitionController {
  private readonly engine: TransitionEngine
  private readonly now: () => number
  private transition: Running | null = null
  private ambient: Ambient | null = null
  /** A frame is frozen and its change has not begun: nothing may move meanwhile. */
  private isHolding = false
  private settled: (() => void)[] = []
  private steppedAt = 0
  /** Of a slide that only zooms. */
  private shownScale: number | null = null
  private revision = 0

  constructor({ engine, now = () => performance.now() }: { engine: TransitionEngine; now?: () => number }) {
    this.engine = engine
    this.now = now
  }

  isTransitioning = (): boolean => this.transition !== null
  isManual = (): boolean => this.transition !== null && isManual(this.transition)
  getRevision = (): number => this.revision
  getOutgoingScale = (): number => this.ambientScale(this.now())

  /** Before the new slide is drawn: freezes what the room sees, a running change included, which ends with that. */
  prepareCapture(options: CaptureOptions): TransitionCapture {
    const capture = readOptions(options)
    const { preset, durationMs } = capture
    const offered = options.excludeSnapshotLayerIds ?? new Set<string>()
    const excluded = preset.push ? offered : new Set<string>()
    rendererPorts.health.record('transition.begin', {
      preset: preset.name,
      durationMs,
      excludeCount: excluded.size,
      excludeOffered: offered.size,
      ambientSuppressed: capture.hasPersistingMedia,
    })
    const frame = capture.cut ? null : this.engine.captureFrameSnapshot(excluded)
    const wasMoving = this.transition !== null || this.isHolding
    this.forget()
    if (!frame) {
      if (!capture.cut) rendererPorts.health.record('transition.snapshotDeclined', { preset: preset.name, durationMs })
      this.engine.setTransitionMix(null)
      this.engine.setTransitionOverlay(null)
      // Else a slide that was still on its way would wait half off the screen.
      if (wasMoving) this.engine.setSlideMotion(this.ambient ? { ...rest, scale: this.getOutgoingScale() } : null)
      return { ...capture, cut: true }
    }
    const ttlMs = Math.max(timing.longestPreparationMs, durationMs + timing.overlayMarginMs)
    // Off first: the weights of the last change would darken the new frame.
    this.engine.setTransitionMix(null)
    this.engine.setTransitionOverlay(frame, { ttlMs, below: !!preset.recede })
    this.hold(preset, excluded.size > 0)
    return capture
  }

  /** Shows the frozen frame and nothing else: soft edges would be drawn twice over the slide below it. */
  private hold(preset: TransitionPreset, needsSlide: boolean): void {
    this.isHolding = true
    this.shownScale = null
    if (!preset.push) this.engine.setTransitionMix({ incoming: 0, outgoing: 1 })
    else if (!needsSlide) this.engine.setSlideMotion({ ...rest, alpha: 0 })
  }

  /** The new slide is about to show: the clock starts now. */
  commitClock(capture: TransitionCapture): void {
    const now = this.now()
    const baseScale = capture.carryAmbientScale ? this.ambientScale(now) : 1
    const { ambientPreset, ambientRatePerSec, hasPersistingMedia, manual, durationMs } = capture
    this.isHolding = false
    this.ambient =
      ambientPreset && !hasPersistingMedia
        ? {
            ...ambientPreset,
            scalePerSecond: ambientRatePerSec ?? ambientPreset.scalePerSecond,
            startedAt: now,
            baseScale,
          }
        : null
    this.revision++
    const hasOverlay =
      !capture.cut && this.engine.setTransitionOverlayTtl(manual ? Infinity : durationMs + timing.overlayMarginMs)
    if (hasOverlay) {
      this.transition = { ...capture, startedAt: now, manualT: manual ? 0 : null, tail: null }
      this.step(now)
      return
    }
    this.transition = null
    this.engine.setTransitionMix(null)
    this.engine.setSlideMotion(this.ambient ? { ...rest, scale: baseScale } : null)
  }
  beginTransition = (options: CaptureOptions): void => this.commitClock(this.prepareCapture(options))

  /** Once a frame. Answers a number that changes whenever the picture did. */
  tick(time: number): number {
    if (this.isHolding || (!this.transition && !this.ambient)) return this.revision
    if (!this.transition && time - this.steppedAt < timing.ambientStepMs) return this.revision
    // A zoom that has come to its end must not be painted anew in every frame.
    if (!this.transition && this.ambientScale(time) === this.shownScale) return this.revision
    this.step(time)
    return ++this.revision
  }

  step(time: number): void {
    this.steppedAt = time
    const { transition } = this
    this.shownScale = null
    if (!transition) {
      if (!this.ambient) return
      this.shownScale = this.ambientScale(time)
      this.engine.setSlideMotion({ ...rest, scale: this.shownScale })
      return
    }
    const progress = progressAt(transition, time)
    this.pose(transition, progress, time)
    const { tail } = transition
    if (tail && time >= tail.startedAt + tail.durationMs) this.endTail(transition, tail)
    else if (!isManual(transition) && progress >= 1) this.clearTransition()
  }

  private pose(running: Running, progress: number, time: number): void {
    const { preset, stage, outgoingScale, recedeDim } = running
    const byHand = isManual(running)
    const outgoing = byHand ? progress : easingTable[preset.outEasing](progress)
    const incoming = byHand ? progress : easingTable[preset.inEasing](progress)
    const { push, recede } = preset
    const sign = recede ? running.direction : 1
    const [x, y] = [(push?.dx ?? 0) * sign * stage.width, (push?.dy ?? 0) * sign * stage.height]
    const growth =
      preset.continueMotion && this.ambient ? (this.ambient.scalePerSecond * (time - this.ambient.startedAt)) / 1000 : 0
    const scale = recede ? outgoingScale * (1 - (1 - recede.scale) * outgoing) : outgoingScale + growth
    const share = outgoing * (recede?.travel ?? 1)
    const dim = recede && recedeDim ? { dim: recede.dim * outgoing } : {}
    const weights = preset.isThroughBlack ? weightsThroughBlack(outgoing) : { incoming, outgoing: 1 - outgoing }
    this.engine.setTransitionMix(push ? null : weights)
    this.engine.setTransitionOverlayState({ alpha: 1, scale, dx: x * share, dy: y * share, ...dim })
    const ambientScale = this.ambientScale(time)
    this.engine.setSlideMotion({ alpha: 1, scale: ambientScale, dx: -x * (1 - incoming), dy: -y * (1 - incoming) })
  }

  private endTail(transition: Running, tail: Tail): void {
    if (tail.to === 1) this.clearTransition()
    else Object.assign(transition, { tail: null, manualT: 0 })
    this.releaseSettled()
  }

  private ambientScale(time: number): number {
    if (!this.ambient) return 1
    const { baseScale, scalePerSecond, startedAt, maxScale } = this.ambient
    return Math.min(baseScale + (scalePerSecond * (time - startedAt)) / 1000, maxScale)
  }

  setManualProgress(progress: number): void {
    if (!this.transition || this.transition.manualT === null || this.transition.tail) return
    this.transition.manualT = clamp(progress)
    this.step(this.now())
    this.revision++
  }

  /** Lets go: the picture springs to the end or back. Velocity in stage units per millisecond, forwards. */
  settleManual(toEnd: boolean, velocity = 0): Promise<void> {
    const { transition } = this
    if (!transition || !isManual(transition)) return Promise.resolve()
    const now = this.now()
    const from = transition.tail ? tailAt(transition.tail, now) : (transition.manualT ?? 0)
    const to = toEnd ? 1 : 0
    const { width } = transition.stage
    const durationMs = springDuration((to - from) * width, toEnd ? velocity : -velocity, width)
    transition.tail = { from, to, startedAt: from === to ? -Infinity : now, durationMs }
    transition.manualT = null
    // Back at the start the old slide has to be drawn again below the overlay.
    this.engine.setTransitionOverlayTtl(durationMs + (toEnd ? timing.overlayMarginMs : timing.longestPreparationMs))
    const ends = new Promise<void>((resolve) => this.settled.push(resolve))
    if (from === to) this.step(now)
    this.revision++
    return ends
  }

  finishManual(): void {
    const { transition } = this
    if (!transition || !isManual(transition)) return
    const to = transition.tail?.to ?? 1
    transition.tail = { from: to, to, startedAt: -Infinity, durationMs: 0 }
    transition.manualT = null
    this.step(this.now())
  }
  endManual(): void {
    this.clearTransition()
    this.revision++
    this.releaseSettled()
  }

  stop(): void {
    this.forget()
    this.ambient = null
    this.engine.setTransitionMix(null)
    this.engine.setTransitionOverlay(null)
    this.engine.setSlideMotion(null)
    this.revision++
  }
  clearTransition(): void {
    this.transition = null
    this.isHolding = false
    this.engine.setTransitionMix(null)
    this.engine.setTransitionOverlay(null)
    if (!this.ambient) this.engine.setSlideMotion(null)
  }

  private forget(): void {
    this.transition = null
    this.isHolding = false
    this.releaseSettled()
  }
  private releaseSettled(): void {
    this.settled.splice(0).forEach((release) => release())
  }
}

/** The slides change places while nobody sees them. */
function weightsThroughBlack(progress: number): MixWeights {
  const incoming = progress < 0.5 ? 0 : 1
  return { incoming, outgoing: 1 - incoming, black: 1 - Math.abs(2 * progress - 1) }
}

const isManual = ({ manualT, tail }: Running): boolean => manualT !== null || tail !== null

function tailAt({ from, to, startedAt, durationMs }: Tail, time: number): number {
  const progress = durationMs > 0 ? clamp((time - startedAt) / durationMs) : 1
  return from + (to - from) * easingOf('springOut')(progress)
}
function progressAt({ tail, manualT, startedAt, durationMs }: Running, time: number): number {
  return tail ? tailAt(tail, time) : (manualT ?? clamp((time - startedAt) / durationMs))
}

function readOptions(options: CaptureOptions): TransitionCapture {
  const { durationMs, easing } = options
  const found = findTransitionPreset(options.preset)
  const preset = isEasingName(easing) ? { ...found, outEasing: easing, inEasing: easing } : found
  return {
    preset,
    durationMs,
    outgoingScale: options.outgoingScale ?? 1,
    stage: options.stage ?? { width: 1920, height: 1080 },
    carryAmbientScale: options.carryAmbientScale ?? false,
    ambientPreset: ambientPresetTable[options.ambient ?? ''] ?? null,
    ambientRatePerSec: options.ambientRatePerSec,
    hasPersistingMedia: (options.excludeSnapshotLayerIds?.size ?? 0) > 0,
    direction: options.direction ?? 1,
    manual: options.manual ?? false,
    recedeDim: options.recedeDim ?? true,
    cut: preset.name === 'cut' || !(durationMs > 0),
  }
}
