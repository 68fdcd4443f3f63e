import type { ChildProcess } from 'node:child_process'
import { startOwnProcess } from './ownProcess.ts'

export type ProbeKind = 'availability' | 'writability'
export interface ProbeRoot {
  id: string
  path: string
}
export interface ProbeRequest {
  requestId: number
  roots: ProbeRoot[]
  kind: ProbeKind
}

export const PROBE_DEADLINE_MS = 2000
/** A process that says nothing for so long at its start counts as one that can't start. */
const START_DEADLINE_MS = 10_000
const MIN_THREADS = 64

interface Worker {
  process: ChildProcess
  threads: number
  /** False when it never came up. */
  ready: Promise<boolean>
}

function startWorker(
  child: ChildProcess,
  threads: number,
  onMessage: (message: unknown) => void,
  onExit: () => void,
): Worker {
  const ready = new Promise<boolean>((resolve) => {
    const timer = setTimeout(() => resolve(false), START_DEADLINE_MS)
    const settle = (started: boolean) => {
      clearTimeout(timer)
      resolve(started)
    }
    child.once('message', () => settle(true))
    child.once('error', () => settle(false))
    child.once('exit', () => settle(false))
  })
  child.on('message', onMessage)
  child.on('error', onExit)
  child.on('exit', onExit)
  return { process: child, threads, ready }
}

/** Looks at folders that may hang, in a process that can be killed. */
export class ProbeProcess {
  private worker: Worker | null = null
  private lastRequestId = 0
  private readonly receivers = new Map<number, (id: string, available: boolean) => void>()
  private startFailureLogged = false
  private readonly startProcess: (threads: number) => ChildProcess

  /** Each folder that hangs holds one thread; with too few, healthy folders would wait behind it. */
  constructor(startProcess = (threads: number) => startOwnProcess('sharedProjectAvailabilityWorker', { threads })) {
    this.startProcess = startProcess
  }

  /**
   * Never fails. All are true when no process can be started. A folder without an answer in time can't be reached;
   * whether it takes files stays unknown, and is left out.
   */
  async postProbeRequest(
    kind: ProbeKind,
    roots: ProbeRoot[],
    deadlineMs = PROBE_DEADLINE_MS,
  ): Promise<Map<string, boolean>> {
    const worker = await this.ensureWorker(roots.length)
    if (!worker) return new Map(roots.map(({ id }) => [id, true]))
    const requestId = ++this.lastRequestId
    const answers = new Map<string, boolean>()
    const outstanding = new Set(roots.map(({ id }) => id))
    const inTime = await new Promise<boolean>((resolve) => {
      // Behind a host that was busy for long the answers have come, and only wait to be read.
      const timer = setTimeout(() => setImmediate(resolve, false), deadlineMs)
      this.receivers.set(requestId, (id, available) => {
        if (!outstanding.delete(id)) return
        answers.set(id, available)
        if (outstanding.size) return
        clearTimeout(timer)
        resolve(true)
      })
      worker.process.send({ requestId, roots, kind } satisfies ProbeRequest, (error) => {
        if (!error) return
        clearTimeout(timer)
        resolve(false)
      })
    })
    this.receivers.delete(requestId)
    if (!inTime) this.kill(worker)
    if (kind === 'availability') for (const id of outstanding) answers.set(id, false)
    return answers
  }

  end(): void {
    if (this.worker) this.kill(this.worker)
  }

  private kill(worker: Worker): void {
    if (this.worker === worker) this.worker = null
    worker.process.kill('SIGKILL')
  }

  private async ensureWorker(rootCount: number): Promise<Worker | null> {
    const threads = Math.min(1024, Math.max(MIN_THREADS, rootCount * 2 + 8))
    if (this.worker && this.worker.threads < threads) {
      // Others may still wait for its answers.
      const outgrown = this.worker
      this.worker = null
      setTimeout(() => this.kill(outgrown), PROBE_DEADLINE_MS).unref()
    }
    try {
      this.worker ??= this.start(threads)
      const { worker } = this
      if (await worker.ready) return worker
      this.kill(worker)
      throw new Error('it did not come up')
    } catch (error) {
      if (!this.startFailureLogged)
        console.warn('[sharedProjects] availability worker unavailable; assuming reachable', error)
      this.startFailureLogged = true
      return null
    }
  }

  private start(threads: number): Worker {
    const worker = startWorker(
      this.startProcess(threads),
      threads,
      (message) => {
        const { requestId, id, available } = (message ?? {}) as Record<string, unknown>
        if (typeof requestId !== 'number' || typeof id !== 'string') return
        this.receivers.get(requestId)?.(id, available === true)
      },
      () => {
        if (this.worker === worker) this.worker = null
      },
    )
    return worker
  }
}
