import { expect, it, onTestFinished, vi } from 'vitest'
import { TriviaGameRunner } from './TriviaGameRunner.ts'

it('counts down, keeps what is left of a step through a pause, and stops at the end', () => {
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  let step = 0
  const advance = () => (++step < 3 ? runner.reschedule() : runner.gameFinal())
  const runner = new TriviaGameRunner({
    getCountdownSeconds: () => 2,
    onCountdownElapsed: advance,
    advance,
    readHandoff: () => 4000,
    onPhaseChange() {},
  })
  const stepAfter = (ms: number) => vi.advanceTimersByTime(ms) && step
  runner.start()
  expect([stepAfter(1999), stepAfter(1), stepAfter(3000)]).toEqual([0, 1, 1])
  runner.pause()
  expect(stepAfter(60_000)).toBe(1)
  runner.resume()
  expect([stepAfter(999), stepAfter(1)]).toEqual([1, 2])
  runner.next()
  expect([stepAfter(60_000), runner.getState().phase]).toEqual([3, 'complete'])
})
