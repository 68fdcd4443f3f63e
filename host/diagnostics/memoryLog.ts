import { appendFile, mkdir, readFile, stat, writeFile } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Win } from '../shell/shell.ts'
import { toMb, type ProcessMetric } from './memoryWatchdog.ts'

const MAX_LOG_BYTES = 2 * 1024 * 1024
const KEPT_CHARACTERS = 1024 * 1024
const SAMPLE_INTERVAL_MS = 30_000
/** Three reports of a page have failed to come. */
const REPORT_LIFE_MS = 90_000

export interface FootprintReport {
  privateKb: number
  heapKb: number
}
type Footprints = Map<number, FootprintReport & { atMs: number }>

const isAmount = (value: unknown): value is number => typeof value === 'number' && Number.isFinite(value) && value >= 0

export function parseFootprintReport(value: unknown): FootprintReport | null {
  const { privateKb, heapKb } = (value ?? {}) as Record<string, unknown>
  return isAmount(privateKb) ? { privateKb, heapKb: isAmount(heapKb) ? heapKb : 0 } : null
}

export interface MemoryLogLine {
  iso: string
  nowMs: number
  metrics: ProcessMetric[]
  footprints: Footprints
  mainPrivateKb?: number
  /** Bytes of one process, where the system can tell. */
  physFootprint?: ((pid: number) => unknown) | null
}

export function formatMemoryLogLine(line: MemoryLogLine): string {
  const { iso, nowMs, metrics, footprints, mainPrivateKb, physFootprint } = line
  const sums = { working: {}, footprint: {}, private: {}, heap: {} } as Record<string, Record<string, number>>
  const add = (sum: string, type: string, megabytes: number) => {
    sums[sum]![type] = (sums[sum]![type] ?? 0) + megabytes
  }
  for (const { pid, type, workingSetKb } of metrics) {
    add('working', type, toMb(workingSetKb))
    const footprint = physFootprint?.(pid)
    if (isAmount(footprint)) add('footprint', type, toMb(footprint / 1024))
    const report = footprints.get(pid)
    if (!report || nowMs - report.atMs > REPORT_LIFE_MS) continue
    add('private', type, toMb(report.privateKb))
    add('heap', type, toMb(report.heapKb))
  }
  if (isAmount(mainPrivateKb)) sums.private!.Browser = toMb(mainPrivateKb)
  const parts = ['footprint', 'private', 'heap'].filter((name) => Object.keys(sums[name]!).length)
  return `${iso} ${JSON.stringify(sums.working)}${parts.map((name) => ` ${name}=${JSON.stringify(sums[name])}`).join('')}\n`
}

/** Never fails: a log must not stop what it watches. */
export async function appendToMemoryLog(file: string, line: string): Promise<void> {
  try {
    await mkdir(dirname(file), { recursive: true })
    const size = (await stat(file).catch(() => null))?.size ?? 0
    if (size > MAX_LOG_BYTES) await writeFile(file, (await readFile(file, 'utf8')).slice(-KEPT_CHARACTERS))
    await appendFile(file, line)
  } catch {
    // The next line tries again.
  }
}

export interface MemoryLogOptions {
  file: string
  windows: () => Win[]
  listProcesses: () => Promise<ProcessMetric[]>
  hostPrivateKb: () => Promise<number>
  physFootprint?: MemoryLogLine['physFootprint']
}
export interface MemoryLog {
  /** Notes the end of its page. Windows with a bridge are followed from their first report on. */
  follow(win: Win): void
  sample(): Promise<void>
  takeReport(from: Win, report: unknown): Promise<void>
  noteChildGone(child: { type: string; reason: string; exitCode?: number }): void
  /** Ends the line that is being written, and begins no other. */
  stop(): Promise<void>
}

/** One line every 30 s, and one for each process that dies. */
export function startMemoryLog(options: MemoryLogOptions): MemoryLog {
  const footprints: Footprints = new Map()
  const followed = new WeakSet<Win>()
  let writing = Promise.resolve()
  let isStopped = false

  // One after another: trimming rewrites the whole file.
  const write = (line: string) =>
    isStopped ? writing : (writing = writing.then(() => appendToMemoryLog(options.file, line)))
  const now = () => new Date().toISOString()
  const follow = (win: Win) => {
    if (followed.has(win)) return
    followed.add(win)
    win.on('crashed', ({ reason, exitCode }) => {
      const url = win.url.slice(0, 120)
      void write(`${now()} RENDER-PROCESS-GONE reason=${reason} exitCode=${exitCode ?? ''} url=${url}\n`)
      void sample()
    })
  }
  const sample = async () => {
    options.windows().forEach(follow)
    try {
      const mainPrivateKb = await options.hostPrivateKb().catch(() => undefined)
      const metrics = await options.listProcesses()
      const living = new Set(metrics.map(({ pid }) => pid))
      for (const pid of footprints.keys()) if (!living.has(pid)) footprints.delete(pid)
      const { physFootprint } = options
      await write(
        formatMemoryLogLine({ iso: now(), nowMs: Date.now(), metrics, footprints, mainPrivateKb, physFootprint }),
      )
    } catch {
      // No figures this time.
    }
  }
  const timer = setInterval(() => void sample(), SAMPLE_INTERVAL_MS)
  timer.unref()
  void sample()
  return {
    follow,
    sample,
    stop() {
      isStopped = true
      clearInterval(timer)
      return writing
    },
    async takeReport(from, value) {
      follow(from)
      const report = parseFootprintReport(value)
      const page = report && (await from.process().catch(() => null))
      // A page can't read the size of its own process, and reports 0.
      if (page) footprints.set(page.pid, { ...report, privateKb: report.privateKb || page.memoryKb, atMs: Date.now() })
    },
    noteChildGone({ type, reason, exitCode }) {
      void write(`${now()} CHILD-PROCESS-GONE type=${type} reason=${reason} exitCode=${exitCode ?? ''}\n`)
      void sample()
    },
  }
}
