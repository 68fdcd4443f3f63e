const keptFrames = 60

/** Durations of the last frames and what the last render took. */
export class FrameStatistics {
  private lastFrameAt: number | null = null
  private durations: number[] = []
  frames = 0
  renderMs = 0
  layerCount = 0

  addFrame(now: number): void {
    if (this.lastFrameAt !== null) this.durations = [...this.durations, now - this.lastFrameAt].slice(-keptFrames)
    this.lastFrameAt = now
    this.frames++
  }
  /** Null until there is something to average. */
  framesPerSecond(): number | null {
    if (this.durations.length < 2) return null
    return 1000 / (this.durations.reduce((sum, one) => sum + one, 0) / this.durations.length)
  }
}

export const rateColor = (perSecond: number): string =>
  perSecond >= 24 ? '#4caf50' : perSecond >= 15 ? '#ff9800' : '#f44336'

/** Room for the slide and the bar above it, in the middle of the free screen. */
export function previewWindowBox(
  design: { width: number; height: number },
  screen: { left: number; top: number; width: number; height: number },
) {
  const room = { width: Math.min(screen.width * 0.8, 1920), height: Math.min(screen.height * 0.8, 1080) }
  const scale = Math.min(room.width / design.width, room.height / design.height, 1)
  const width = Math.max(400, Math.round(design.width * scale) + 32)
  const height = Math.max(300, Math.round(design.height * scale) + 80)
  return {
    width,
    height,
    left: Math.round(screen.left + (screen.width - width) / 2),
    top: Math.round(screen.top + (screen.height - height) / 2),
  }
}
