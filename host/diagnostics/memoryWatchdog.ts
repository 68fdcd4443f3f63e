import type { MemorySample, MemoryWarning } from '../../bridge/areas/app.ts'

export interface ProcessMetric {
  pid: number
  type: string
  /** Kilobytes. */
  workingSetKb?: number
}
export const toMb = (kilobytes = 0): number => Math.round(kilobytes / 1024)

export interface GrowthDetectorOptions {
  windowMs: number
  thresholdMb: number
}

/** Warns once per episode: again only after the growth has fallen below the threshold. */
export function createMemoryGrowthDetector({ windowMs, thresholdMb }: GrowthDetectorOptions) {
  const history: { atMs: number; totalMb: number }[] = []
  let warned = false
  return {
    push(atMs: number, totalMb: number): MemoryWarning | null {
      history.push({ atMs, totalMb })
      while (history.length > 2 && atMs - history[1]!.atMs >= windowMs) history.shift()
      const reference = history[0]!
      const overMs = atMs - reference.atMs
      if (overMs < windowMs) return null
      const growthMb = totalMb - reference.totalMb
      const isNew = growthMb >= thresholdMb && !warned
      warned = growthMb >= thresholdMb
      return isNew ? { growthMb: Math.round(growthMb), overMs, totalMb: Math.round(totalMb) } : null
    },
  }
}

export interface MemoryWatchdogDependencies extends Partial<GrowthDetectorOptions> {
  listProcesses: () => Promise<ProcessMetric[]>
  mainRssBytes?: () => number
  now?: () => number
  onSample: (sample: MemorySample) => void
  onWarning: (warning: MemoryWarning, sample: MemorySample) => void
  intervalMs?: number
}
export interface MemoryWatchdog {
  sample(): Promise<MemorySample>
  stop(): void
}

/** The first sample comes one interval after the start. */
export function startMemoryWatchdog(dependencies: MemoryWatchdogDependencies): MemoryWatchdog {
  const { listProcesses, onSample, onWarning, intervalMs = 10_000 } = dependencies
  const { windowMs = 60_000, thresholdMb = 300, now = Date.now } = dependencies
  const { mainRssBytes = () => process.memoryUsage.rss() } = dependencies
  const detector = createMemoryGrowthDetector({ windowMs, thresholdMb })
  let stopped = false

  const sample = async () => {
    const byType: Record<string, number> = {}
    for (const { type, workingSetKb } of await listProcesses()) byType[type] = (byType[type] ?? 0) + toMb(workingSetKb)
    const totalMb = Object.values(byType).reduce((sum, megabytes) => sum + megabytes, 0)
    const taken = { atEpochMs: now(), mainRssMb: toMb(mainRssBytes() / 1024), totalMb, byType }
    if (stopped) return taken
    onSample(taken)
    const warning = detector.push(taken.atEpochMs, totalMb)
    if (warning) onWarning(warning, taken)
    return taken
  }
  const timer = setInterval(() => void sample().catch(() => {}), intervalMs)
  timer.unref()
  return {
    sample,
    stop() {
      stopped = true
      clearInterval(timer)
    },
  }
}
