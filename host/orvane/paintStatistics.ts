export interface CaptureDiagnostics {
  paintsPerSec: number
  longGapsPerSec: number
  gapMaxMs: number
  handlerP95Ms: number
  handlerMaxMs: number
}

/** The numbers that were noted within the last second. */
export class LastSecond {
  private readonly notes: { at: number; value: number }[] = []

  note(at: number, value = at): void {
    this.notes.push({ at, value })
    this.forget(at)
  }
  values(now: number): number[] {
    this.forget(now)
    return this.notes.map(({ value }) => value)
  }
  count(now: number): number {
    this.forget(now)
    return this.notes.length
  }
  private forget(now: number): void {
    while (this.notes[0] && this.notes[0].at < now - 1000) this.notes.shift()
  }
}

export class PaintStatistics {
  private readonly paintTimes = new LastSecond()
  private readonly longGapTimes = new LastSecond()
  private readonly handlerSamples = new LastSecond()
  private readonly longGapThresholdMs: number
  private lastPaintAt: number | null = null
  private isEmpty = true

  constructor(fps: number) {
    this.longGapThresholdMs = 1500 / Math.max(1, fps)
  }

  /** Answers the paints of the last second. */
  recordPaintStart(now: number): number {
    if (now - (this.lastPaintAt ?? now) > this.longGapThresholdMs) this.longGapTimes.note(now)
    this.lastPaintAt = now
    this.isEmpty = false
    this.paintTimes.note(now)
    return this.paintTimes.count(now)
  }
  recordHandlers(startedAt: number, now: number): void {
    this.handlerSamples.note(startedAt, now - startedAt)
  }
  readCaptureDiag(now: number): CaptureDiagnostics | null {
    if (this.isEmpty) return null
    const times = this.paintTimes.values(now)
    this.isEmpty = !times.length
    const durations = this.handlerSamples.values(now).sort((one, other) => one - other)
    return {
      paintsPerSec: times.length,
      longGapsPerSec: this.longGapTimes.count(now),
      gapMaxMs: Math.max(0, ...times.slice(1).map((time, index) => time - times[index]!)),
      handlerP95Ms: durations[Math.min(durations.length - 1, Math.floor(0.95 * durations.length))] ?? 0,
      handlerMaxMs: durations.at(-1) ?? 0,
    }
  }
}
