import type { Container } from 'pixi.js'
import { evaluateLayerMotion, type MotionBounds, type MotionPose } from '../../motion/ambientMotion.ts'
import { rendererPorts } from '../../renderer/ports.ts'

type Clock = 'slide' | 'background'
interface Entry {
  motion: unknown
  write: (pose: MotionPose) => boolean | void
  bounds?: MotionBounds
  clock: Clock
}
const TICK_MS = 1000 / 60
/** After a pause a layer goes on from where it was, instead of jumping. */
const LONGEST_STEP_MS = 100
/** Ticks come at the screen's own pace, a little early or late. */
const TOLERANCE_MS = 2

/** Moves all layers of a page that have a motion of their own. Backgrounds run on when the slide changes. */
export class LayerMotionClock {
  private readonly entries = new Map<Container, Entry>()
  private readonly epochNow: () => number
  private readonly backgroundOrigin: number
  private slideMs = 0
  private drivenBackgroundMs: number | null = null
  private advancedAt: number | null = null
  private phaseOrigin: number | null = null
  private revision = 0

  constructor({ epochNow = Date.now, backgroundOrigin }: { epochNow?: () => number; backgroundOrigin?: number } = {}) {
    this.epochNow = epochNow
    this.backgroundOrigin = backgroundOrigin ?? epochNow()
  }

  get count(): number {
    return this.entries.size
  }
  getRevision = (): number => this.revision
  getPhaseOrigin = (): number | null => this.phaseOrigin

  register(
    node: Container,
    motion: unknown,
    write: Entry['write'],
    bounds?: MotionBounds,
    clock: Clock = 'slide',
  ): void {
    if (!this.entries.has(node)) node.once('destroyed', () => this.unregister(node))
    this.entries.set(node, { motion, write, bounds, clock })
  }
  unregister(node: Container): void {
    this.entries.delete(node)
    if (!this.entries.size) this.advancedAt = null
  }

  getElapsedMs(clock: Clock = 'slide'): number {
    if (clock === 'slide') return this.slideMs
    return this.drivenBackgroundMs ?? Math.max(0, this.epochNow() - this.backgroundOrigin)
  }

  /** The moment, in epoch milliseconds, from which every viewer counts this slide; null lets it run freely. */
  setPhaseOrigin(origin: number | null | undefined): void {
    const next = typeof origin === 'number' && Number.isFinite(origin) ? origin : null
    if (next === this.phaseOrigin) return
    this.phaseOrigin = next
    if (next !== null) this.slideMs = Math.max(0, this.epochNow() - next)
  }

  /** A slide comes up, and its layers begin to move. With `at`, in epoch milliseconds, all screens count from one moment. */
  beginSlide(at?: number): void {
    this.setPhaseOrigin(at)
    if (this.phaseOrigin === null) this.slideMs = 0
    // A slide that doesn't move must not be painted for it.
    if (this.entries.size) this.writePoses()
  }

  /** Once a frame. True when layers moved. */
  tick(now: number = performance.now()): boolean {
    const passed = this.advancedAt === null ? TICK_MS : now - this.advancedAt
    if (!this.entries.size || passed < TICK_MS - TOLERANCE_MS) return false
    if (this.phaseOrigin === null) this.slideMs += Math.min(passed, LONGEST_STEP_MS)
    else this.slideMs = Math.max(0, this.epochNow() - this.phaseOrigin)
    this.drivenBackgroundMs = null
    this.advancedAt = now
    this.writePoses()
    return true
  }

  /** Puts both clocks where an export or a timeline wants them, until the next tick. */
  driveTo(slideMs: number, backgroundMs: number = slideMs): boolean {
    if (!Number.isFinite(slideMs)) return false
    this.slideMs = Math.max(0, slideMs)
    this.drivenBackgroundMs = Math.max(0, Number.isFinite(backgroundMs) ? backgroundMs : slideMs)
    this.advancedAt = null
    if (!this.entries.size) return false
    this.writePoses()
    return true
  }

  private writePoses(): void {
    for (const [node, { motion, write, bounds, clock }] of this.entries) {
      const isGone = node.destroyed || write(evaluateLayerMotion(motion, this.getElapsedMs(clock), bounds)) === false
      if (isGone) this.unregister(node)
    }
    this.revision++
  }
}

/** Lets the render engines of this page move their layers by a clock. */
export function connectLayerMotion(clock: LayerMotionClock): void {
  rendererPorts.motion = {
    register: (node, motion, write, name, bounds) => clock.register(node, motion, write, bounds, name),
    unregister: (node) => clock.unregister(node),
    elapsedMs: (name) => clock.getElapsedMs(name),
    evaluate: evaluateLayerMotion,
  }
}
