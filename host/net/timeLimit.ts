/** Aborts the signal when the time is up, unless the task has ended or stopped the clock before. */
export async function withTimeLimit<T>(
  limitMs: number,
  task: (signal: AbortSignal, stopLimit: () => void) => Promise<T>,
): Promise<T> {
  const abort = new AbortController()
  const timer = setTimeout(() => abort.abort(), limitMs)
  const stopLimit = () => clearTimeout(timer)
  try {
    return await task(abort.signal, stopLimit)
  } finally {
    stopLimit()
  }
}
