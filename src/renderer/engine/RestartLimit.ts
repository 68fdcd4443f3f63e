const limit = { restarts: 3, withinMs: 60_000 }

/**
 * How often a screen starts anew after a lost graphics device: a driver that goes on failing would only make the
 * picture flicker. It belongs to the window, so that a remount doesn't forget what was lost.
 */
export class RestartLimit {
  private lostAtMs: number[] = []

  mayRestart(): boolean {
    const now = performance.now()
    this.lostAtMs = [...this.lostAtMs.filter((at) => now - at < limit.withinMs), now]
    return this.lostAtMs.length <= limit.restarts
  }
  /** When a person asks for another start. */
  forget(): void {
    this.lostAtMs = []
  }
}
