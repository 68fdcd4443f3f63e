import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { uyvyToPlanes } from './frameStream.ts'
import { LiveInputLeaseHolder } from './leaseHolder.ts'
import { LiveInputManager } from './liveInputManager.ts'
import type { Opener } from './openers.ts'

let present = () => {}
const element = {
  videoWidth: 4,
  videoHeight: 2,
  play: async () => {},
  requestVideoFrameCallback: (next: () => void) => (present = next),
}
beforeEach(() => {
  vi.useFakeTimers()
  vi.stubGlobal('document', { createElement: () => ({ ...element }) })
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

function setUp() {
  const close = vi.fn<() => void>()
  const open = vi.fn<Opener>(async () => ({ stream: {} as MediaStream, close }))
  return { close, open, manager: new LiveInputManager({ ndi: open }), key: 'ndi:PC (Cam: 1)' }
}

it('opens a source once for all owners, and closes it a while after the last', async () => {
  const { manager, open, close, key } = setUp()
  manager.setStoreConfigs([{ id: 'cam', name: 'Cam', kind: 'ndi', opts: { sourceName: 'PC (Cam: 1)' } }])
  expect(manager.acquire('unknown', 'one')).toBeNull()
  expect(manager.acquire('cam', 'one')).toMatchObject({ status: 'connecting', source: 'PC (Cam: 1)' })
  manager.release(key, 'one')
  await vi.advanceTimersByTimeAsync(2000)
  manager.acquire(key, 'two')
  await vi.advanceTimersByTimeAsync(60_000)
  present()
  expect([manager.status(key), open.mock.calls.length, close.mock.calls.length]).toEqual(['live', 1, 0])
  manager.release(key, 'two')
  await vi.advanceTimersByTimeAsync(3000)
  expect([manager.status(key), manager.peekElement(key), close.mock.calls.length]).toEqual(['offline', null, 1])
})

it('tries again ever more slowly, and from the start after a success', async () => {
  const { manager, open, key } = setUp()
  for (const _ of [1, 2, 3]) open.mockRejectedValueOnce(Object.assign(new Error('no'), { name: 'NotAllowedError' }))
  manager.acquire(key, 'one')
  await vi.advanceTimersByTimeAsync(7999)
  expect([manager.status(key), open.mock.calls.length]).toEqual(['permission-denied', 3])
  await vi.advanceTimersByTimeAsync(1)
  open.mock.lastCall![1].lost()
  expect(manager.peek(key)?.errorMessage).toBe('signal lost')
  await vi.advanceTimersByTimeAsync(1000)
  expect(open).toHaveBeenCalledTimes(5)
})

it('shows no picture of a source that asks to be hidden, even when a late frame comes', async () => {
  const { manager, open, key } = setUp()
  manager.acquire(key, 'one')
  await vi.advanceTimersByTimeAsync(0)
  present()
  expect(manager.peekElement(key)).not.toBeNull()
  open.mock.lastCall![1].report({ status: 'offline', hidesPicture: true })
  present()
  expect(manager.peekElement(key)).toBeNull()
})

it('closes what nobody renews, and plays a stream that stands in for the source', async () => {
  const { manager, open, close, key } = setUp()
  const holder = new LiveInputLeaseHolder('fills', manager)
  holder.setKeys([key, 'ndi:other'])
  manager.retain(key, 'drawing')
  await vi.advanceTimersByTimeAsync(7000)
  expect([manager.ownersOf(key), manager.ownersOf('ndi:other')]).toEqual([['fills'], ['fills']])
  const stub = {} as MediaStream
  manager.setStub(key, stub)
  await vi.advanceTimersByTimeAsync(0)
  expect(manager.peek(key)?.element?.srcObject).toBe(stub)
  expect([open.mock.calls.length, close.mock.calls.length]).toEqual([2, 1])
  holder.stop()
  await vi.advanceTimersByTimeAsync(4000)
  expect([manager.ownersOf(key), manager.status('ndi:other'), vi.getTimerCount()]).toEqual([[], 'offline', 0])
})

it('takes padded UYVY rows apart', () => {
  const rows = Uint8Array.from([1, 10, 2, 11, 0, 0, 3, 12, 4, 13, 0, 0])
  expect([...uyvyToPlanes(rows, 2, 2, 6)]).toEqual([10, 11, 12, 13, 1, 2])
})
