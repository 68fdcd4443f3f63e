import type { Container } from 'pixi.js'

/** Dashes march smoothly enough at 30 steps a second. */
const MIN_STEP_MS = 32
/** After a stall they go on where they were. */
const MAX_STEP_MS = 100

interface Flowing {
  target: Container
  redraw: (elapsedMs: number) => void
  isOnStage: () => boolean
}

/** All flowing strokes share one time, so that their dashes march in step. */
export class StrokeFlowClock {
  private readonly entries = new Set<Flowing>()
  private lastMs: number | null = null
  private elapsedMs = 0
  private revision = 0

  /** Until the target is destroyed. What is prepared off stage costs no redraw until it is shown. */
  register(target: Container, redraw: Flowing['redraw'], isOnStage: Flowing['isOnStage'] = () => true): void {
    const entry = { target, redraw, isOnStage }
    this.entries.add(entry)
    target.once('destroyed', () => {
      this.entries.delete(entry)
      if (!this.entries.size) this.lastMs = null
    })
  }
  /** Whether anything moved. */
  tick(nowMs = performance.now()): boolean {
    const shown = [...this.entries].filter(({ target, isOnStage }) => !target.destroyed && isOnStage())
    if (!shown.length || (this.lastMs !== null && nowMs - this.lastMs < MIN_STEP_MS)) return false
    this.elapsedMs += this.lastMs === null ? MIN_STEP_MS : Math.min(nowMs - this.lastMs, MAX_STEP_MS)
    this.lastMs = nowMs
    shown.forEach(({ redraw }) => redraw(this.elapsedMs))
    this.revision++
    return true
  }
  get count(): number {
    return this.entries.size
  }
  getRevision(): number {
    return this.revision
  }
  getElapsedMs(): number {
    return this.elapsedMs
  }
}
