import { StrokeFlowClock } from './geometry/StrokeFlowClock.ts'

/** Drives what moves by itself. While nothing asks for a frame it stands still, so that an idle window never repaints. */
export class FrameClock {
  private isFrameWanted = false
  private revision = 0
  /** Seconds. */
  time = 0

  /** For what asks each time that it is drawn: staged or thrown away, it keeps no window repainting. */
  requestFrame(): void {
    this.isFrameWanted = true
  }
  tick(time: number): void {
    if (time === this.time) return
    this.time = time
    if (this.isFrameWanted) this.revision++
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
