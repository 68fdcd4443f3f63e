import type { Container } from 'pixi.js'
import type { VideoFill } from '../../fills/fill.ts'

/** Smaller steps of an alpha show nowhere. */
const SMALLEST_STEP = 0.004

const ease = (share: number): number => {
  const at = Math.min(1, Math.max(0, share))
  return at * at * (3 - 2 * at)
}
const loops = ({ playbackMode = 'loop' }: VideoFill): boolean => playbackMode === 'loop' || playbackMode === 'bounce'

/** How much of a clip's picture shows at a moment of it, both in seconds. Fades last in real time, at any speed. */
export function videoFadeGain(video: VideoFill, time: number, duration = Infinity, mayLoopFadeIn = true): number {
  const { fadeIn = 0, startTime = 0, endTime = Infinity } = video
  const isLooping = loops(video)
  const fadeOut = isLooping ? 0 : (video.fadeOut ?? 0)
  if (!(fadeIn > 0 || fadeOut > 0) || (isLooping && !mayLoopFadeIn) || !Number.isFinite(time)) return 1
  const rate = Math.abs(video.playbackRate ?? 1) || 1
  const end = Math.min(endTime, duration > 0 ? duration : Infinity)
  const fadeInSec = isLooping && end > startTime ? Math.min(fadeIn, (end - startTime) / rate) : fadeIn
  const gainIn = fadeInSec > 0 ? ease((time - startTime) / rate / fadeInSec) : 1
  const gainOut = fadeOut > 0 && Number.isFinite(end) ? ease((end - time) / rate / fadeOut) : 1
  return Math.min(gainIn, gainOut)
}

/** Windows that keep a clip in step move it back a little now and then. */
const isNextPass = (before: number, now: number, duration: number, { startTime = 0, endTime = duration }: VideoFill) =>
  before - now > (endTime - startTime) / 2

interface Fading {
  clock: Pick<HTMLVideoElement, 'currentTime' | 'duration' | 'paused'>
  video: VideoFill
  /** As its author set it. */
  base: number
  /** On an editor's canvas, a clip that stands still must be seen. */
  fullWhilePaused: boolean
  lastTime: number
  hasLooped: boolean
}
type Target = Pick<Container, 'alpha' | 'destroyed'>

export class VideoFadeRegistry {
  private readonly entries = new Map<Target, Fading>()
  private revision = 0

  attach(target: Target, clock: Fading['clock'], video: VideoFill, fullWhilePaused: boolean): void {
    if (!((video.fadeIn ?? 0) > 0 || (video.fadeOut ?? 0) > 0)) return
    const { base = target.alpha } = this.entries.get(target) ?? {}
    const entry = { clock, video, base, fullWhilePaused, lastTime: clock.currentTime, hasLooped: false }
    this.entries.set(target, entry)
    this.write(target, entry)
  }
  /** A clip that is sent back to its start fades in again. */
  beginAnew(clock: Fading['clock']): void {
    for (const entry of this.entries.values())
      if (entry.clock === clock) Object.assign(entry, { hasLooped: false, lastTime: clock.currentTime })
  }
  getRevision = (): number => this.revision

  tick(): boolean {
    let hasChanged = false
    for (const [target, entry] of this.entries) {
      if (target.destroyed) this.entries.delete(target)
      else if (this.write(target, entry)) hasChanged = true
    }
    if (hasChanged) this.revision++
    return hasChanged
  }

  private write(target: Target, entry: Fading): boolean {
    const { clock, video, base, fullWhilePaused } = entry
    const { currentTime, duration, paused } = clock
    // It fades in when its slide comes, and not with every pass.
    if (!paused && isNextPass(entry.lastTime, currentTime, duration, video)) entry.hasLooped = true
    entry.lastTime = currentTime
    const gain = paused && fullWhilePaused ? 1 : videoFadeGain(video, currentTime, duration, !entry.hasLooped)
    const alpha = base * gain
    if (alpha === target.alpha) return false
    if (alpha !== 0 && alpha !== base && Math.abs(alpha - target.alpha) < SMALLEST_STEP) return false
    target.alpha = alpha
    return true
  }
}
export const videoFades = new VideoFadeRegistry()
