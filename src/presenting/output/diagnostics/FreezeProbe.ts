import { rendererPorts } from '../../../renderer/ports.ts'

const CUE_WINDOW_MS = 3000
const noGaps = () => ({ paintMs: 0, videoMs: 0, rafMs: 0, taskMs: 0 })

function isWanted(): boolean {
  try {
    return localStorage.getItem('vtyFreezeProbe') === '1'
  } catch {
    return false
  }
}

/** For whoever hunts a freeze: the longest standstills after each change of the slide, written onto the picture. */
export class FreezeProbe {
  private stopLanes: (() => void) | null = null
  private cue: { label: string; startedAt: number | null } | null = null
  private worstMs = noGaps()
  private paintCount = 0
  private paintedAt: number | null = null
  private video: { time: number; lastAdvanceAt: number } | null = null

  isEnabled = (): boolean => this.stopLanes !== null

  refreshFromStorage(): boolean {
    this.reset()
    if (isWanted()) this.stopLanes = this.startLanes()
    return this.isEnabled()
  }
  private startLanes(): () => void {
    let frameAt = performance.now()
    const frame = (now: number) => {
      this.note('rafMs', now - frameAt)
      frameAt = now
      request = requestAnimationFrame(frame)
    }
    let request = requestAnimationFrame(frame)
    const tasks = new PerformanceObserver((list) =>
      list.getEntries().forEach(({ duration }) => this.note('taskMs', duration)),
    )
    tasks.observe({ entryTypes: ['longtask'] })
    return () => {
      cancelAnimationFrame(request)
      tasks.disconnect()
    }
  }
  private note(lane: keyof FreezeProbe['worstMs'], gapMs: number): void {
    if (this.cue) this.worstMs[lane] = Math.max(this.worstMs[lane], Math.round(gapMs))
  }

  markCue(label: string): void {
    if (!this.isEnabled()) return
    this.closeCue()
    this.cue = { label, startedAt: null }
    this.worstMs = noGaps()
  }
  private closeCue(): void {
    if (this.cue) rendererPorts.health.record('freeze.advance', { cue: this.cue.label, ...this.worstMs })
    this.cue = null
  }

  /** Before each paint. Answers the lines to show. */
  sample({ now, videoTime }: { now: number; videoTime?: number | undefined }): string {
    this.note('paintMs', now - (this.paintedAt ?? now))
    this.paintedAt = now
    if (videoTime !== undefined) this.note('videoMs', now - (this.video?.lastAdvanceAt ?? now))
    if (videoTime !== this.video?.time)
      this.video = videoTime === undefined ? null : { time: videoTime, lastAdvanceAt: now }
    if (this.cue && now - (this.cue.startedAt ??= now) > CUE_WINDOW_MS) this.closeCue()
    const { paintMs, videoMs, rafMs, taskMs } = this.worstMs
    return [
      `f${String(++this.paintCount).padStart(6, '0')}  vid ${videoTime?.toFixed(2) ?? '--'}`,
      `worst since cue  paint ${paintMs}ms  vid ${videoMs}ms  raf ${rafMs}ms  task ${taskMs}ms`,
    ].join('\n')
  }

  reset(): void {
    this.closeCue()
    this.stopLanes?.()
    this.stopLanes = this.paintedAt = this.video = null
    this.worstMs = noGaps()
    this.paintCount = 0
  }
}
