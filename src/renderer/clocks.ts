import { StrokeFlowClock } from './geometry/StrokeFlowClock.ts'

/** Drives what moves by itself. Without users it stands still, so that an idle window never repaints. */
export class FrameClock {
  private users = 0
  private isFrameWanted = false
  private revision = 0
  /** Seconds. */
  time = 0

  use(): () => void {
    this.users++
    let released = false
    return () => {
      if (!released) this.users--
      released = true
    }
  }
  /** For what asks each time that it is drawn: staged or thrown away, it keeps no window repainting. */
  requestFrame(): void {
    this.isFrameWanted = true
  }
  tick(time: number): void {
    if (time === this.time) return
    this.time = time
    if (this.users || this.isFrameWanted) this.revision++
    this.isFrameWanted = false
  }
  /** For what has a rhythm of its own, such as a video's frames. */
  advance(): void {
    this.revision++
  }
  getRevision(): number {
    return this.revision
  }
}
export const strokeFlowClock = new StrokeFlowClock()
export const videoFillClock = new FrameClock()
