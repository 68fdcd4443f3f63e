import { availableParallelism, loadavg } from 'node:os'
import { setTimeout as wait } from 'node:timers/promises'

export const sleep = (ms: number): Promise<void> => wait(ms)

const hung = Symbol('hung')
/** Limits are meant for a machine with a core to spare; one that has none gets up to three times as long. */
const slowness = () => Math.min(3, Math.max(1, loadavg()[0]! / availableParallelism()))

/** Repeats a check until it holds. A check that throws doesn't hold yet; its last error is told at the end. */
export async function within(seconds: number, check: () => unknown): Promise<void> {
  const start = performance.now()
  let until = start
  for (;;) {
    const began = performance.now()
    // The machine may become busy only meanwhile.
    until = Math.max(until, start + seconds * 1000 * slowness())
    let problem: unknown = null
    try {
      const left = wait(Math.max(0, until - performance.now()) + 1000, hung, { ref: false })
      const answer = await Promise.race([check(), left])
      if (answer === hung) throw new Error('the check itself never ended')
      if (answer) return
    } catch (error) {
      problem = error
    }
    if (performance.now() > until) {
      const reason = problem instanceof Error ? `: ${problem.message}` : ''
      throw new Error(`Not within ${seconds} s${reason}\n${check.toString()}`)
    }
    // A costly check would starve the program that it waits for.
    await wait(Math.min(1000, Math.max(50, 2 * (performance.now() - began))))
  }
}
