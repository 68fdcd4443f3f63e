let tail: Promise<unknown> = Promise.resolve()
let holder: string | null = null

/** All engines of a window share one GPU thread of work: passes, prewarms, exports and teardowns take turns. */
export function withRenderLock<T>(label: string, work: () => Promise<T> | T): Promise<T> {
  const turn = tail.then(async () => {
    holder = label
    try {
      return await work()
    } finally {
      holder = null
    }
  })
  tail = turn.catch(() => {})
  return turn
}
export const renderLockHolder = (): string | null => holder
