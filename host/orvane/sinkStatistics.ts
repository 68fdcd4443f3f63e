import type { OutputStats } from '../../bridge/areas/outputs.ts'
import type { PaintFrame } from './paintFrame.ts'
import { LastSecond } from './paintStatistics.ts'
import type { RenderWindowHandle } from './renderWindows.ts'

const reportEveryMs = 500

export type SinkStats = Omit<OutputStats, 'destinationId'>
export type OnStats = (stats: SinkStats) => void
export const rounded = (value: number, digits: number): number => Number(value.toFixed(digits))

export function captureFigures(window: RenderWindowHandle): Partial<SinkStats> {
  const diag = window.captureDiag()
  if (!diag) return {}
  return {
    capPaintsPerSec: diag.paintsPerSec,
    capLongGapsPerSec: diag.longGapsPerSec,
    capGapMaxMs: rounded(diag.gapMaxMs, 1),
    capHandlerP95Ms: rounded(diag.handlerP95Ms, 2),
    capHandlerMaxMs: rounded(diag.handlerMaxMs, 2),
  }
}

/** To be called with every frame that a sink has handled; reports the first at once, then twice a second. */
export function countFrames(
  onStats: OnStats | undefined,
  readOwn: () => Pick<SinkStats, 'framesSent' | 'droppedFrames'> & Partial<SinkStats>,
): (frame: PaintFrame) => void {
  const [all, painted] = [new LastSecond(), new LastSecond()]
  let reportedAt = -Infinity
  return ({ width, height, repeat }) => {
    const now = performance.now()
    all.note(now)
    if (!repeat) painted.note(now)
    if (now - reportedAt < reportEveryMs) return
    reportedAt = now
    onStats?.({
      fps: all.count(now),
      sourceFps: painted.count(now),
      captureWidth: width,
      captureHeight: height,
      ...readOwn(),
    })
  }
}
