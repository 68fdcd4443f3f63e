import { stillKey, type StillAddress } from './stillFiles.ts'

export interface PreviewQueueDeps {
  ensureFn(address: StillAddress): Promise<unknown>
  /** Awaited before each slide. */
  whenFree(): Promise<void>
}

/** Sees to it that slides have their large stills before anybody asks, one at a time. */
export class ProactivePreviewQueue {
  private readonly deps: PreviewQueueDeps
  private queue: StillAddress[] = []
  private isProcessing = false
  private generation = 0
  constructor(deps: PreviewQueueDeps) {
    this.deps = deps
  }

  /** In place of all that still waits. */
  enqueueAll(items: readonly StillAddress[]): void {
    this.generation++
    const whole = items.filter(({ fileId, slideId, formatId }) => fileId && slideId && formatId)
    this.queue = [...new Map(whole.map((item) => [stillKey(item), item])).values()]
    if (!this.isProcessing) void this.drain()
  }
  cancelAll = (): void => this.enqueueAll([])
  getQueueStatus = () => ({ pending: this.queue.length, isProcessing: this.isProcessing, generation: this.generation })

  private async drain(): Promise<void> {
    this.isProcessing = true
    while (this.queue.length) {
      await this.deps.whenFree()
      const next = this.queue.shift()
      // Whoever needs that picture asks for it again.
      if (next) await this.deps.ensureFn(next).catch(() => {})
    }
    this.isProcessing = false
  }
}
