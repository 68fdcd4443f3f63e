import type { ThemeCover } from './themeRecords.ts'

type Job<T> = () => Promise<T | null>
interface Entry<T> {
  job: Job<T>
  settle: (result: T | null) => void
}
const idleTimeoutMs = 1000

/** Jobs that wait until the window is idle, one at a time, and one for each key. */
export class ThemeCoverGenerationQueue<T = ThemeCover> {
  private readonly waiting: Entry<T>[] = []
  private readonly results = new Map<string, Promise<T | null>>()
  private isDraining = false

  /** The result of the job under this key that is waiting or running already, else of this one. */
  enqueue(key: string, job: Job<T>): Promise<T | null> {
    const known = this.results.get(key)
    if (known) return known
    const result = new Promise<T | null>((settle) => this.waiting.push({ job, settle }))
    this.results.set(key, result)
    void result.then(() => this.results.delete(key))
    this.scheduleDrain()
    return result
  }
  scheduleDrain(): void {
    if (this.isDraining || !this.waiting.length) return
    const start = () => void this.drain()
    if ('requestIdleCallback' in globalThis) requestIdleCallback(start, { timeout: idleTimeoutMs })
    else setTimeout(start, 0)
  }
  async drain(): Promise<void> {
    if (this.isDraining) return
    this.isDraining = true
    for (let entry = this.waiting.shift(); entry; entry = this.waiting.shift()) {
      entry.settle(
        await Promise.resolve()
          .then(entry.job)
          .catch(() => null),
      )
    }
    this.isDraining = false
  }
  getQueueStatus = () => ({ pending: this.waiting.length, isProcessing: this.isDraining })
}

let queue: ThemeCoverGenerationQueue<Blob> | undefined
/** The window's one queue; its jobs draw the pictures of themes that have none. */
export const getThemeCoverGenerationQueue = (): ThemeCoverGenerationQueue<Blob> =>
  (queue ??= new ThemeCoverGenerationQueue())
export const enqueueThemeCoverGeneration = (key: string, job: Job<Blob>): Promise<Blob | null> =>
  getThemeCoverGenerationQueue().enqueue(key, job)
