import type { Container } from 'pixi.js'
import { evaluateLayerMotion, isOneShotMotion, type MotionBounds, type MotionPose } from '../../motion/ambientMotion.ts'
import { rendererPorts } from '../../renderer/ports.ts'

type Clock = 'slide' | 'background'
interface Entry {
  motion: unknown
  write: (pose: MotionPose) => boolean | void
  bounds?: MotionBounds
  clock: Clock
  marks: readonly string[]
  /** Of its clock, when it came up. */
  beganMs: number
  pose: MotionPose
}
const TICK_MS = 1000 / 60
/** After a pause a layer goes on from where it was, instead of jumping. */
const LONGEST_STEP_MS = 100
/** Ticks come at the screen's own pace, a little early or late. */
const TOLERANCE_MS = 2

const isSamePose = (a: MotionPose, b: MotionPose) =>
  a.dx === b.dx && a.dy === b.dy && a.scale === b.scale && a.rotationDeg === b.rotationDeg && a.opacity === b.opacity

/** Moves all layers of a page that have a motion of their own. Backgrounds run on when the slide changes. */
export class LayerMotionClock {
  private readonly entries = new Map<Container, Entry>()
  private readonly epochNow: () => number
  private readonly originAt: (wallMs: number) => number
  private backgroundOrigin: number
  private slideMs = 0
  private drivenBackgroundMs: number | null = null
  private advancedAt: number | null = null
  private phaseOrigin: number | null = null
  private revision = 0
  private background: { marks: readonly string[]; since: number } | null = null

  /** `originAt` tells from when backgrounds count: it moves on each night, for all screens at once. */
  constructor({
    epochNow = Date.now,
    originAt,
  }: { epochNow?: () => number; originAt?: (wallMs: number) => number } = {}) {
    this.epochNow = epochNow
    this.backgroundOrigin = originAt?.(epochNow()) ?? epochNow()
    this.originAt = originAt ?? (() => this.backgroundOrigin)
  }

  get count(): number {
    return this.entries.size
  }
  getRevision = (): number => this.revision
  getPhaseOrigin = (): number | null => this.phaseOrigin

  /** The other screens may show it for a while already. `since` in epoch milliseconds. */
  noteBackground(marks: readonly string[], since: number): void {
    this.background = { marks, since }
  }

  /** Answers where the layer is now. One that shares a mark with another that is still up goes on with its motion. */
  register(
    node: Container,
    motion: unknown,
    write: Entry['write'],
    bounds?: MotionBounds,
    clock: Clock = 'slide',
    marks: readonly string[] = [],
  ): MotionPose {
    if (!this.entries.has(node)) node.once('destroyed', () => this.unregister(node))
    const twin = [...this.entries.values()].find(
      (other) => other.clock === clock && other.marks.some((mark) => marks.includes(mark)),
    )
    const isKnown = clock === 'background' && this.background?.marks.some((mark) => marks.includes(mark))
    const elapsedMs = this.getElapsedMs(clock)
    const upMs = isKnown ? this.background!.since - this.backgroundOrigin : elapsedMs
    const entry = { motion, write, bounds, clock, marks, beganMs: twin?.beganMs ?? upMs }
    const pose = this.poseOf(entry)
    this.entries.set(node, { ...entry, pose })
    return pose
  }
  unregister(node: Container): void {
    this.entries.delete(node)
    if (!this.entries.size) this.advancedAt = null
  }

  getElapsedMs(clock: Clock = 'slide'): number {
    if (clock === 'slide') return this.slideMs
    return this.drivenBackgroundMs ?? Math.max(0, this.epochNow() - this.followOrigin())
  }
  /** What has moved only once must not move again because the count begins anew. */
  private followOrigin(): number {
    const before = this.backgroundOrigin
    this.backgroundOrigin = this.originAt(this.epochNow())
    if (this.backgroundOrigin !== before)
      for (const entry of this.entries.values())
        if (entry.clock === 'background') entry.beganMs -= this.backgroundOrigin - before
    return this.backgroundOrigin
  }

  /** Swinging layers keep time with those on other screens. What moves only once begins when it comes up. */
  private poseOf(entry: Omit<Entry, 'pose'>): MotionPose {
    const { motion, bounds, clock } = entry
    // The question for the time can move the entry's own.
    const elapsedMs = this.getElapsedMs(clock)
    return evaluateLayerMotion(motion, elapsedMs - (isOneShotMotion(motion) ? entry.beganMs : 0), bounds)
  }
  private beginAll(clock?: Clock): void {
    for (const entry of this.entries.values()) if (!clock || entry.clock === clock) entry.beganMs = 0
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
    this.beginAll('slide')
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
    this.beginAll()
    if (!this.entries.size) return false
    this.writePoses()
    return true
  }

  private writePoses(): void {
    let hasMoved = false
    for (const [node, entry] of this.entries) {
      const pose = this.poseOf(entry)
      // What has come to its end must not be painted anew in every frame.
      if (!node.destroyed && isSamePose(pose, entry.pose)) continue
      hasMoved = true
      entry.pose = pose
      if (node.destroyed || entry.write(pose) === false) this.unregister(node)
    }
    if (hasMoved) this.revision++
  }
}

/** Lets the render engines of this page move their layers by a clock. */
export function connectLayerMotion(clock: LayerMotionClock): void {
  rendererPorts.motion = {
    register: (node, motion, write, name, bounds, marks) => clock.register(node, motion, write, bounds, name, marks),
    unregister: (node) => clock.unregister(node),
    evaluate: evaluateLayerMotion,
  }
}
