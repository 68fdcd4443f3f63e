import { mkdtempSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, it, vi } from 'vitest'
import type { Shell, Win, WindowState } from '../shell/shell.ts'
import { appendToMemoryLog, formatMemoryLogLine, parseFootprintReport } from './memoryLog.ts'
import { createMemoryGrowthDetector, startMemoryWatchdog } from './memoryWatchdog.ts'
import { parseProcessList } from './processMetrics.ts'
import { createWindowVisibilityPublisher } from './windowVisibility.ts'

it('warns once for each time that memory grows fast', () => {
  const detector = createMemoryGrowthDetector({ windowMs: 60_000, thresholdMb: 300 })
  const totals = [1000, 1100, 1200, 1300, 1350, 1400, 1400, 1450, 1500, 1500, 1500, 1500, 1500, 1850]
  const warnings = totals.map((totalMb, index) => detector.push(index * 10_000, totalMb))
  expect(warnings.flatMap((warning, index) => (warning ? [[index, warning]] : []))).toEqual([
    [6, { growthMb: 400, overMs: 60_000, totalMb: 1400 }],
    [13, { growthMb: 400, overMs: 60_000, totalMb: 1850 }],
  ])
})

it('samples while it is on, and never after', async () => {
  vi.useFakeTimers()
  const onSample = vi.fn()
  const processes = [
    { pid: 1, type: 'Browser', workingSetKb: 1536 },
    { pid: 2, type: 'renderer', workingSetKb: 2048 },
    { pid: 3, type: 'renderer' },
  ]
  const watchdog = startMemoryWatchdog({ listProcesses: async () => processes, onSample, onWarning: vi.fn() })
  await vi.advanceTimersByTimeAsync(10_000)
  watchdog.stop()
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  expect(onSample.mock.calls).toMatchObject([[{ totalMb: 4, byType: { Browser: 2, renderer: 2 } }]])
})

it('writes one line with every figure that it knows', () => {
  const metrics = [
    { pid: 1, type: 'Browser', workingSetKb: 102_400 },
    { pid: 2, type: 'renderer', workingSetKb: 51_200 },
    { pid: 3, type: 'renderer', workingSetKb: 51_200 },
  ]
  const footprints = new Map([
    [2, { privateKb: 20_480, heapKb: 10_240, atMs: 10_000 }],
    [3, { privateKb: 20_480, heapKb: 10_240, atMs: 9_999 }],
  ])
  const line = { iso: 'T', nowMs: 100_000, metrics, footprints, mainPrivateKb: 81_920 }
  expect(formatMemoryLogLine(line)).toBe(
    'T {"Browser":100,"renderer":100} private={"renderer":20,"Browser":80} heap={"renderer":10}\n',
  )
  expect([{ privateKb: 1, heapKb: 'x' }, { privateKb: -1 }, null].map(parseFootprintReport)).toEqual([
    { privateKb: 1, heapKb: 0 },
    null,
    null,
  ])
})

it('keeps the memory log short', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-log-'))
  const file = join(folder, 'memory.log')
  writeFileSync(file, 'x'.repeat(2.5 * 1024 * 1024))
  await appendToMemoryLog(file, 'line\n')
  const text = readFileSync(file, 'utf8')
  rmSync(folder, { recursive: true })
  expect([text.length, text.endsWith('xline\n')]).toEqual([1024 * 1024 + 5, true])
})

it('names the processes below the host', () => {
  const list = `
    1     0   900 /sbin/init
   10     1  5000 node main.js
   11    10  7000 /usr/lib/chromium/chromium --user-data-dir=x
   12    11  3000 /usr/lib/chromium/chromium --type=gpu-process --x
   13    12    10 ps -axo pid=
   14     1    10 other`
  expect(parseProcessList(list, 10).map(({ pid, type }) => [pid, type])).toEqual([
    [11, 'chromium'],
    [12, 'gpu-process'],
  ])
})

it('tells a page when it can really be seen', async () => {
  const listeners = new Map<string, (value?: unknown) => void>()
  const on = (event: string, listener: (value?: unknown) => void) => {
    listeners.set(event, listener)
    return () => void listeners.delete(event)
  }
  const tell = (event: string, value?: unknown) => listeners.get(event)!(value)
  const win = { destroyed: false, on, state: async (): Promise<WindowState> => 'normal' } as unknown as Win
  const sent: boolean[] = []
  const powerMonitor = { on } as unknown as Shell
  const publisher = createWindowVisibilityPublisher({ win, powerMonitor, send: (visible) => sent.push(visible) })
  await publisher.refresh()
  tell('state', 'minimized')
  tell('lock')
  tell('unlock')
  tell('state', 'normal')
  tell('suspend')
  tell('resume')
  expect(sent).toEqual([true, false, true, false, true])
  expect(publisher.current()).toBe(true)
  publisher.dispose()
  expect(listeners.size).toBe(0)
})
