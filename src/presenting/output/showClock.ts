const limits = {
  /** The clock of a change starts with its first frame, however long that one takes to come. */
  firstStepMs: 17,
  /** Slower frames than this make a change longer: it goes on from where the room saw it. */
  longestStepMs: 100,
  /** But the room must get its slide: a change waits no longer than this in all. */
  longestWaitMs: 300,
}

/** Time as transitions see it: after a stall they go on instead of jumping to their end. */
export class ShowClock {
  private lostMs = 0
  private steppedAt = 0
  private isFirstStep = false
  private mayWaitMs = 0
  private readonly clock: () => number
  constructor(clock: () => number = () => performance.now()) {
    this.clock = clock
  }

  now = (): number => this.clock() - this.lostMs
  /** A change begins with the next frame. */
  begin(): void {
    this.steppedAt = this.clock()
    this.isFirstStep = true
    this.mayWaitMs = limits.longestWaitMs
  }
  /** Once a frame; answers its time. Only what moves can lose time. */
  step(isMoving: boolean): number {
    const time = this.clock()
    if (isMoving) this.lostMs += this.stall(time - this.steppedAt)
    this.steppedAt = time
    this.isFirstStep = false
    return time - this.lostMs
  }

  private stall(stepMs: number): number {
    if (this.isFirstStep) return Math.max(0, stepMs - limits.firstStepMs)
    const waitMs = Math.min(Math.max(0, stepMs - limits.longestStepMs), this.mayWaitMs)
    this.mayWaitMs -= waitMs
    return waitMs
  }
}
