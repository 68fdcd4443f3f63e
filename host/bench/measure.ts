import { monitorEventLoopDelay } from 'node:perf_hooks'

/** Live frames pass through the host's event loop: its longest stall matters as much as the speed. */
export async function measure(name: string, bytes: number, run: () => Promise<unknown>): Promise<void> {
  const delay = monitorEventLoopDelay({ resolution: 1 })
  const before = process.memoryUsage.rss()
  let peak = before
  const watch = setInterval(() => (peak = Math.max(peak, process.memoryUsage.rss())), 20)
  delay.enable()
  const startedAt = performance.now()
  await run()
  const seconds = (performance.now() - startedAt) / 1000
  delay.disable()
  clearInterval(watch)
  const figures = [
    `${seconds.toFixed(2)} s`,
    `${(bytes / seconds / 1e6).toFixed(0)} MB/s`,
    `longest stall ${(delay.max / 1e6).toFixed(1)} ms`,
    `memory +${((peak - before) / 1e6).toFixed(0)} MB`,
  ]
  console.log(`${name.padEnd(34)} ${figures.join(', ')}`)
}
