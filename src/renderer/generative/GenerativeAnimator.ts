import { sharedBackgroundClock } from '../backgroundClock.ts'

export interface Animated {
  /** False for what only shows something else that moves: it is drawn with every frame, but asks for none. */
  moves: boolean
  draw(showSeconds: number): void
}

/** Keeps generators and warps at the time of the show. They are drawn only for frames that are painted. */
export class GenerativeAnimator {
  private readonly entries = new Map<Animated, { drawnAt: number }>()
  private readonly paces = new Map<string, { rate: number; offset: number }>()
  private revision = 0
  showTimeSec = 0

  get hasMoving(): boolean {
    return [...this.entries.keys()].some(({ moves }) => moves)
  }
  getRevision = (): number => this.revision

  /** Draws it at once. Answers the end of it. */
  register(entry: Animated): () => void {
    // A window at rest ticks only once a second.
    if (!this.hasMoving) this.showTimeSec = sharedBackgroundClock.timeSecAt(Date.now())
    entry.draw(this.showTimeSec)
    this.entries.set(entry, { drawnAt: this.showTimeSec })
    return () => void this.entries.delete(entry)
  }

  tick(showSeconds: number): void {
    if (showSeconds === this.showTimeSec) return
    this.showTimeSec = showSeconds
    if (this.hasMoving) this.revision++
  }

  /** Before a paint, in the order of their coming: a warp reads what was built below it. */
  drawDue(): void {
    for (const [entry, state] of this.entries) {
      if (entry.moves && state.drawnAt === this.showTimeSec) continue
      state.drawnAt = this.showTimeSec
      entry.draw(this.showTimeSec)
    }
  }

  /**
   * Seconds to add to a fill's time so that it goes on from where it is when its speed is changed. Only for an editor:
   * outputs that came on at different times would part.
   */
  steadyingOffset(fillId: string, rate: number): number {
    const before = this.paces.get(fillId) ?? { rate, offset: 0 }
    const offset = before.offset + this.showTimeSec * (before.rate - rate)
    this.paces.set(fillId, { rate, offset })
    return offset
  }
}
