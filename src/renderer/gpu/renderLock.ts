export interface LockWait {
  waitedMs: number
  /** Who held the lock when the wait began. */
  heldBy: string | null
}

let tail: Promise<unknown> = Promise.resolve()
let holder: string | null = null

/** All engines of a window share one GPU thread of work: passes, prewarms, exports and teardowns take turns. */
export function withRenderLock<T>(label: string, work: (wait: LockWait) => Promise<T> | T): Promise<T> {
  const heldBy = holder
  const askedAt = performance.now()
  const turn = tail.then(async () => {
    holder = label
    try {
      return await work({ waitedMs: performance.now() - askedAt, heldBy })
    } finally {
      holder = null
    }
  })
  tail = turn.catch(() => {})
  return turn
}
