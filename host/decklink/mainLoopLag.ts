import { monitorEventLoopDelay } from 'node:perf_hooks'
import { rounded } from '../orvane/sinkStatistics.ts'
import type { StallEntry } from './timeline/records.ts'

const watch = { pollMs: 5, stallMs: 20, keptMs: 60_000, mostStalls: 512 }

/** One measurement for all cards: the first reader starts it, the last one ends it. */
function shared<Value>(start: () => { read: () => Value; stop: () => void }, released: Value) {
  let running: ReturnType<typeof start> | null = null
  let readers = 0
  return () => {
    running ??= start()
    readers++
    let isHeld = true
    return {
      read: (): Value => (isHeld ? running!.read() : released),
      release(): void {
        if (isHeld && --readers === 0) {
          running!.stop()
          running = null
        }
        isHeld = false
      },
    }
  }
}

/** How late the host's event loop was since the last reading. */
export const acquireMainLoopLag = shared(
  () => {
    const histogram = monitorEventLoopDelay({ resolution: watch.pollMs })
    histogram.enable()
    const inMs = (ns: number) => (Number.isFinite(ns) ? rounded(ns / 1e6, 1) : 0)
    const read = () => {
      const lag = { p95Ms: inMs(histogram.percentile(95)), maxMs: inMs(histogram.max) }
      histogram.reset()
      return lag
    }
    return { read, stop: () => histogram.disable() }
  },
  { p95Ms: 0, maxMs: 0 },
)

export const acquireMainStallRecorder = shared<StallEntry[]>(() => {
  let stalls: StallEntry[] = []
  let polledAt = Date.now()
  const timer = setInterval(() => {
    const atWallMs = Date.now()
    const gapMs = atWallMs - polledAt - watch.pollMs
    polledAt = atWallMs
    if (gapMs <= watch.stallMs) return
    const kept = stalls.filter((stall) => stall.atWallMs >= atWallMs - watch.keptMs)
    stalls = [...kept, { atWallMs, gapMs }].slice(-watch.mostStalls)
  }, watch.pollMs).unref()
  return { read: () => [...stalls], stop: () => clearInterval(timer) }
}, [])
