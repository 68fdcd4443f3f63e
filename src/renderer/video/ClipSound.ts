import { releaseClip, tapClip } from '../../services/audio/pageSound.ts'

const STEP_MS = 20

/** How loud a clip is: as its fill says, and less while it goes. Where it is heard, the page's sound plan decides. */
export class ClipSound {
  private readonly element: HTMLVideoElement
  private volume = 1
  private isMuted = true
  private level = 1
  private timer: ReturnType<typeof setInterval> | undefined

  constructor(element: HTMLVideoElement) {
    this.element = element
  }
  set(volume: number, isMuted: boolean): void {
    this.volume = Number.isFinite(volume) ? Math.min(1, Math.max(0, volume)) : 1
    this.isMuted = isMuted
    this.apply()
  }
  isAudible(): boolean {
    const { paused, muted, volume } = this.element
    return !paused && !muted && volume > 0
  }
  /** Falls to silence and then does what had to wait for it. */
  fadeOut(forMs: number, then: () => void): void {
    this.stop()
    const startedAt = performance.now()
    this.timer = setInterval(() => {
      this.level = Math.max(0, 1 - (performance.now() - startedAt) / forMs)
      this.apply()
      if (this.level > 0) return
      this.stop()
      then()
    }, STEP_MS)
  }
  /** At once: a clip that begins softly would miss its first beat. */
  comeBack(): void {
    this.stop()
    this.level = 1
    this.apply()
  }
  stop(): void {
    clearInterval(this.timer)
  }
  release(): void {
    releaseClip(this.element)
  }
  private apply(): void {
    this.element.volume = this.volume * this.level
    // Only one that sounds: a muted loop then needs no sound device, and keeps its own clock.
    if (!this.isMuted) tapClip(this.element)
    this.element.muted = this.isMuted
  }
}
