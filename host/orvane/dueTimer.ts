/**
 * Calls once in every period, aimed at the due times: an interval of whole milliseconds would gain or lose half a
 * minute an hour. What is missed is not made up. Answers its end.
 */
export function startDueTimer(periodMs: number, run: () => void): () => void {
  const startedAt = performance.now()
  let count = 0
  let timer: NodeJS.Timeout
  const wait = () => {
    const elapsed = performance.now() - startedAt
    count = Math.max(count + 1, Math.floor(elapsed / periodMs))
    timer = setTimeout(fire, Math.ceil(count * periodMs - elapsed))
  }
  const fire = () => {
    wait()
    run()
  }
  wait()
  return () => clearTimeout(timer)
}
