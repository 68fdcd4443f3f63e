import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import { attachDeviceLostRecovery, onRecoveryEvent, type RecoveryEvent } from './deviceRecovery.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('starts a surface anew three times a minute, then leaves it to the operator', async () => {
  vi.useFakeTimers()
  const error = vi.spyOn(console, 'error').mockImplementation(() => {})
  const phases: RecoveryEvent['phase'][] = []
  onTestFinished(onRecoveryEvent(({ phase }) => phases.push(phase)))
  let lose: (reason: string) => void = () => {}
  const onDeviceLost = (handler: typeof lose) => {
    lose = handler
    return () => {}
  }
  const onRecover = vi.fn(async () => {})
  attachDeviceLostRecovery({ onDeviceLost }, { surface: 'hall', onRecover })
  for (let loss = 0; loss < 4; loss++) lose('driver reset')
  expect(onRecover).toHaveBeenCalledTimes(3)
  expect(phases.slice(-2)).toEqual(['lost', 'failed'])
  expect(error.mock.calls).toEqual([[expect.stringContaining('hall: 3 auto-recoveries in 0s — giving up')]])

  vi.advanceTimersByTime(61_000)
  onRecover.mockRejectedValue(new Error('no graphics'))
  lose('driver reset')
  await vi.waitFor(() => expect(phases.slice(-3)).toEqual(['lost', 'recovering', 'failed']), 10_000)
})
