import { afterEach, expect, it, vi } from 'vitest'
import { attachDeviceLostRecovery } from '../output/deviceRecovery.ts'
import { startOutputPicture } from './outputPicture.ts'

const renderer = { start: vi.fn(async () => {}), restart: vi.fn(async () => {}), stop: async () => {} }
vi.mock('../output/liveRenderer.ts', () => ({ createLiveRenderer: () => renderer }))

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('draws again after a while when the graphics process was not back at once', async () => {
  vi.useFakeTimers()
  vi.stubGlobal('location', { hash: '', search: '' })
  vi.spyOn(console, 'error').mockImplementation(() => {})
  let lose = (_reason: string) => {}
  const onDeviceLost = (handler: typeof lose) => ((lose = handler), () => {})
  const picture = startOutputPicture({ element: {} as HTMLElement, surface: 'room', fps: 60 })
  attachDeviceLostRecovery(
    { onDeviceLost },
    { surface: 'room', onRecover: () => Promise.reject(new Error('No WebGL')) },
  )
  lose('the graphics process ended')
  await vi.advanceTimersByTimeAsync(5000)
  expect(renderer.restart).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(5000)
  expect(renderer.restart).toHaveBeenCalledOnce()
  picture.stop()
})
