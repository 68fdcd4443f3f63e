const STEP_MS = 20

/** How loud a clip is: as its fill says, less while it comes or goes, and not at all where another window has the sound. */
export class ClipSound {
  private readonly element: HTMLVideoElement
  private volume = 1
  private isMuted = true
  private level = 1
  private timer: ReturnType<typeof setInterval> | undefined
  private isSilenced: boolean

  constructor(element: HTMLVideoElement, isSilenced: boolean) {
    this.element = element
    this.isSilenced = isSilenced
  }
  set(volume: number, isMuted: boolean): void {
    this.volume = Number.isFinite(volume) ? Math.min(1, Math.max(0, volume)) : 1
    this.isMuted = isMuted
    this.apply()
  }
  silence(isSilenced: boolean): void {
    this.isSilenced = isSilenced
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
  private apply(): void {
    this.element.volume = this.volume * this.level
    this.element.muted = this.isMuted || this.isSilenced
  }
}
