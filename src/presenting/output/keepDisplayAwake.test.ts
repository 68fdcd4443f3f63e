import { afterEach, expect, it, vi } from 'vitest'
import { keepDisplayAwake } from './keepDisplayAwake.ts'

afterEach(() => vi.unstubAllGlobals())

it('keeps the display awake again after its window was hidden, until the output ends', async () => {
  const page = Object.assign(new EventTarget(), { visibilityState: 'hidden' })
  const release = vi.fn(async () => {})
  const request = vi.fn(async () => ({ release }))
  vi.stubGlobal('document', page)
  vi.stubGlobal('navigator', { wakeLock: { request } })
  const end = keepDisplayAwake()
  for (const visibilityState of ['visible', 'hidden', 'visible']) {
    page.visibilityState = visibilityState
    page.dispatchEvent(new Event('visibilitychange'))
  }
  expect(request.mock.calls).toEqual([['screen'], ['screen']])
  end()
  await vi.waitFor(() => expect(release).toHaveBeenCalledOnce())
})

it('lets an output show its slides where nothing keeps the display awake', () => {
  vi.stubGlobal('document', Object.assign(new EventTarget(), { visibilityState: 'visible' }))
  vi.stubGlobal('navigator', {})
  expect(() => keepDisplayAwake()()).not.toThrow()
})
