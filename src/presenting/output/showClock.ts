const limits = {
  /** The clock of a change starts with its first frame, however long that one takes to come. */
  firstStepMs: 17,
  /** Slower frames than this make a change longer: it goes on from where the room saw it. */
  longestStepMs: 100,
}

/** Time as transitions see it: after a stall they go on instead of jumping to their end. */
export class ShowClock {
  private lostMs = 0
  private steppedAt = 0
  private isFirstStep = false
  private readonly clock: () => number
  constructor(clock: () => number = () => performance.now()) {
    this.clock = clock
  }

  now = (): number => this.clock() - this.lostMs
  /** A change begins with the next frame. */
  begin(): void {
    this.steppedAt = this.clock()
    this.isFirstStep = true
  }
  /** Once a frame; answers its time. Only what moves can lose time. */
  step(isMoving: boolean): number {
    const time = this.clock()
    const longest = this.isFirstStep ? limits.firstStepMs : limits.longestStepMs
    if (isMoving) this.lostMs += Math.max(0, time - this.steppedAt - longest)
    this.steppedAt = time
    this.isFirstStep = false
    return time - this.lostMs
  }
}
