export interface TranscodeJob {
  /** Of the source. */
  assetHash: string
  sourceAbsPath: string
  outputAbsPath: string
  destDirAbsPath: string
  width: number
  height: number
  fps: number
  durationSec: number
  hasAudio: boolean
  fileSizeBytes: number
  estimatedOutputBytes: number
  kind: 'remux' | 'rendition'
  /** Came during a live session, which is waiting for it. */
  priority: boolean
}
type Refusal = 'source-too-large' | 'source-too-long'
export type SkipReason = Refusal | 'insufficient-disk-space'

export interface TranscodeQueueDeps {
  isBusy(): boolean
  isBusyForPriority?(): boolean
  onBusyChange(listener: () => void): () => void
  freeDiskSpaceBytes(folder: string): Promise<number>
  transcode(job: TranscodeJob, onProgress: (percent: number) => void): Promise<void>
  onJobSkipped?(assetHash: string, reason: SkipReason, job: TranscodeJob): void
  onJobProgress?(assetHash: string, percent: number, job: TranscodeJob): void
  onJobDone?(assetHash: string, job: TranscodeJob): void
  onJobError?(assetHash: string, error: Error, job: TranscodeJob): void
}

const gigabyte = 1024 ** 3
export const transcodeLimits = { sourceBytes: 200 * gigabyte, sourceSec: 4 * 3600, freeBytes: gigabyte }

/** Makes screen renditions one at a time, when nothing more pressing goes on and the disk has room. */
export class TranscodeQueue {
  private readonly deps: TranscodeQueueDeps
  private readonly queue: TranscodeJob[] = []
  private active: { assetHash: string; percent: number } | null = null
  private running = false
  private wake: (() => void) | null = null
  constructor(deps: TranscodeQueueDeps) {
    this.deps = deps
  }

  get pending(): number {
    return this.queue.length
  }
  getActive = (): { assetHash: string; percent: number } | null => this.active

  enqueue(job: TranscodeJob): 'queued' | Refusal {
    const isTooLong = job.durationSec > transcodeLimits.sourceSec
    const refusal =
      job.fileSizeBytes > transcodeLimits.sourceBytes ? 'source-too-large' : isTooLong && 'source-too-long'
    if (refusal) {
      this.deps.onJobSkipped?.(job.assetHash, refusal, job)
      return refusal
    }
    const firstOrdinary = job.priority ? this.queue.findIndex(({ priority }) => !priority) : -1
    this.queue.splice(firstOrdinary === -1 ? this.queue.length : firstOrdinary, 0, job)
    this.wake?.()
    if (!this.running) void this.work()
    return 'queued'
  }

  private async work(): Promise<void> {
    this.running = true
    try {
      for (let head = this.queue[0]; head; head = this.queue[0]) {
        const isBusy = head.priority && this.deps.isBusyForPriority ? this.deps.isBusyForPriority() : this.deps.isBusy()
        await (isBusy ? this.nextChange() : this.run(head))
      }
    } finally {
      this.running = false
    }
  }
  private async nextChange(): Promise<void> {
    let end = () => {}
    await new Promise<void>((resolve) => {
      this.wake = resolve
      end = this.deps.onBusyChange(resolve)
    })
    this.wake = null
    end()
  }

  private async run(job: TranscodeJob): Promise<void> {
    const { deps } = this
    const { assetHash } = job
    // A disk that doesn't tell: the job itself finds out.
    const free = await deps.freeDiskSpaceBytes(job.destDirAbsPath).catch(() => Infinity)
    this.queue.splice(this.queue.indexOf(job), 1)
    if (free - job.estimatedOutputBytes < transcodeLimits.freeBytes)
      return deps.onJobSkipped?.(assetHash, 'insufficient-disk-space', job)
    this.active = { assetHash, percent: 0 }
    try {
      await deps.transcode(job, (percent) => {
        this.active = { assetHash, percent }
        deps.onJobProgress?.(assetHash, percent, job)
      })
      deps.onJobDone?.(assetHash, job)
    } catch (error) {
      deps.onJobError?.(assetHash, error instanceof Error ? error : new Error(String(error)), job)
    } finally {
      this.active = null
    }
  }
}
