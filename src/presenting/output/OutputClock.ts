const limits = {
  /** By this share it may run fast or slow, which nobody sees. */
  slew: 0.01,
  slewHorizonSec: 10,
  stepBeyondSec: 0.5,
}
const clamp = (value: number, limit: number) => Math.min(limit, Math.max(-limit, value))

/**
 * The time of generated backgrounds, in seconds. It is the show's, but while an output card ticks it goes on by whole
 * frames: the card would show every unevenness of the page's clock.
 */
export class OutputClock {
  private readonly frameDurationSec: number
  private frameSec: number
  /** Null while no card drives it. */
  private cardSec: number | null = null
  private showSec = 0
  private offsetSec = 0

  constructor(frameSec: number) {
    this.frameDurationSec = this.frameSec = frameSec
  }
  get timeSec(): number {
    return this.cardSec ?? this.showSec + this.offsetSec
  }

  acceptTick(showSec: number): void {
    this.cardSec = this.cardSec === null ? showSec + this.offsetSec : this.cardSec + this.frameSec
    this.offsetSec = 0
    this.showSec = showSec
  }
  onPresentedFrame(showSec: number): void {
    if (this.cardSec !== null) this.offsetSec = this.cardSec - this.showSec
    else this.offsetSec -= clamp(this.offsetSec, limits.slew * Math.max(0, showSec - this.showSec))
    this.cardSec = null
    this.showSec = showSec
  }
  /** Now and then, so that the card's time doesn't drift away from the other screens'. */
  reconcile(showSec: number): 'showClock' | 'stepped' | 'slewed' {
    if (this.cardSec === null) return 'showClock'
    const errorSec = showSec - this.cardSec
    const isFar = Math.abs(errorSec) > limits.stepBeyondSec
    if (isFar) this.cardSec = showSec
    this.frameSec = this.frameDurationSec * (1 + (isFar ? 0 : clamp(errorSec / limits.slewHorizonSec, limits.slew)))
    return isFar ? 'stepped' : 'slewed'
  }
}
