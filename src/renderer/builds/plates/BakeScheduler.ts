import type { SlicedJob } from './bake.ts'

export type BakeOutcome = 'done' | 'cancelled' | 'deadline' | 'failed'
export interface SliceStats {
  slices: number
  maxSliceMs: number
  cpuMs: number
  wallMs: number
}
export interface BakeRun {
  done: Promise<BakeOutcome>
  stats: SliceStats
  error(): unknown
}
interface Entry {
  key: string
  job: SlicedJob
  queuedAt: number
  deadlineAt: number
  isBlocked: boolean
  stats: SliceStats
  error: unknown
  finish(outcome: BakeOutcome): void
  run: BakeRun
}
export interface SchedulerPorts {
  now(): number
  /** Resolves when a slice may run. */
  slot(): Promise<void>
  /** Keeps everybody else from drawing meanwhile. */
  withLock(work: () => void): Promise<void>
  budgetMs: number
}

/** Runs jobs in short slices between frames, the first one first, and gives up those that take too long. */
export class BakeScheduler {
  private readonly entries = new Map<string, Entry>()
  /** The longest step of each phase: one that won't fit any more waits for the next slice. */
  private readonly costs = new Map<string, number>()
  private isRunning = false
  private wake: (() => void) | null = null

  constructor(private readonly ports: SchedulerPorts) {}

  get size(): number {
    return this.entries.size
  }

  run(key: string, job: SlicedJob, deadlineMs: number): BakeRun {
    const known = this.entries.get(key)
    if (known) {
      job.cancel()
      return known.run
    }
    const queuedAt = this.ports.now()
    const stats = { slices: 0, maxSliceMs: 0, cpuMs: 0, wallMs: 0 }
    let finish: Entry['finish'] = () => {}
    const done = new Promise<BakeOutcome>((resolve) => {
      finish = resolve
    })
    const run: BakeRun = { done, stats, error: () => entry.error }
    const deadlineAt = queuedAt + Math.max(0, deadlineMs)
    const entry: Entry = { key, job, queuedAt, deadlineAt, isBlocked: false, stats, error: null, finish, run }
    this.entries.set(key, entry)
    this.kick()
    return run
  }

  private kick(): void {
    this.wake?.()
    if (this.isRunning) return
    this.isRunning = true
    void this.pump().finally(() => {
      this.isRunning = false
      if (this.entries.size) this.kick()
    })
  }

  private async pump(): Promise<void> {
    while (this.entries.size) {
      if ([...this.entries.values()].every(({ isBlocked }) => isBlocked)) await this.sleep()
      await this.ports.slot()
      this.expire()
      if (this.entries.size) await this.ports.withLock(() => this.runSlice())
    }
  }

  private async sleep(): Promise<void> {
    const earliest = Math.min(...[...this.entries.values()].map(({ deadlineAt }) => deadlineAt))
    await new Promise<void>((resolve) => {
      const timer = setTimeout(resolve, Math.max(0, earliest - this.ports.now()) + 1)
      this.wake = () => {
        clearTimeout(timer)
        resolve()
      }
    })
    this.wake = null
  }

  private expire(): void {
    const now = this.ports.now()
    for (const entry of this.entries.values())
      if (now > entry.deadlineAt) {
        entry.job.cancel()
        this.end(entry, 'deadline')
      }
  }

  private runSlice(): void {
    const startedAt = this.ports.now()
    const stepped = new Set<Entry>()
    const elapsed = () => this.ports.now() - startedAt
    for (;;) {
      this.expire()
      const entry = [...this.entries.values()].find(({ isBlocked }) => !isBlocked)
      if (!entry) break
      if (stepped.size && elapsed() + (this.costs.get(entry.job.phase) ?? 0) > this.ports.budgetMs) break
      stepped.add(entry)
      if (this.stepOnce(entry) || elapsed() >= this.ports.budgetMs) break
    }
    for (const { stats } of stepped) {
      stats.slices++
      stats.maxSliceMs = Math.max(stats.maxSliceMs, elapsed())
    }
  }

  /** True when the frame should have the GPU back. */
  private stepOnce(entry: Entry): boolean {
    const { job, stats } = entry
    const { phase } = job
    const since = this.ports.now()
    try {
      const answer = job.step()
      const lastStepMs = this.ports.now() - since
      stats.cpuMs += lastStepMs
      this.costs.set(phase, Math.max(lastStepMs, this.costs.get(phase) ?? 0))
      if (answer === 'done') this.end(entry, 'done')
      if (answer === 'wait') this.block(entry)
      return answer === 'yield'
    } catch (error) {
      entry.error = error
      job.cancel()
      this.end(entry, 'failed')
      return false
    }
  }

  private block(entry: Entry): void {
    entry.isBlocked = true
    const goOn = () => {
      entry.isBlocked = false
      this.kick()
    }
    Promise.resolve(entry.job.waiting).then(goOn, goOn)
  }

  private end(entry: Entry, outcome: BakeOutcome): void {
    this.entries.delete(entry.key)
    entry.stats.wallMs = this.ports.now() - entry.queuedAt
    entry.finish(outcome)
  }
}
