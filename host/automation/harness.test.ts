import { afterEach, expect, it, vi } from 'vitest'
import { desktopApi, internalApi } from '../../bridge/contract.ts'
import { createPageClient } from '../../bridge/pageClient.ts'
import { createRouter } from '../ipc/router.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import type { MemoryWin } from '../shell/memoryWindow.ts'
import { createFrameFanOut } from './frameFanOut.ts'
import { registerGuestTestRelay } from './guestTestRelay.ts'

afterEach(() => void vi.useRealTimers())

function start() {
  const shell = new MemoryShell()
  const router = createRouter()
  shell.onData((from, data) => void router.receive(from, data))
  return { shell, router, pageAddress: (route = '') => `${shell.ownOrigin}/#${route}` }
}
/** The page of a window, as far as it talks to the host. */
const clientOf = (win: MemoryWin) => {
  let receive = (_data: Uint8Array): void => {}
  vi.spyOn(win, 'post').mockImplementation((data) => (receive(data), true))
  return createPageClient({ send: (data) => win.deliver(data), onData: (listener) => (receive = listener) })
}

it('keeps one frame on its way to each output, and gives a lost one up after a second', async () => {
  vi.useFakeTimers()
  const host = start()
  const fanOut = createFrameFanOut(host)
  await fanOut.armOutputs(2, 4, 2)
  const [quick, silent] = host.shell.windows().map(clientOf)
  const seen: number[] = []
  const acknowledge = (seq: number) => quick!.send(internalApi.fanOutAck, [seq])
  quick!.subscribe(internalApi.fanOutFrame, (frame) => seen.push((frame as { seq: number }).seq))
  silent!.subscribe(internalApi.fanOutFrame, () => {})
  const paint = () => fanOut.distribute({ buffer: new Uint8Array(32), width: 4, height: 2 })

  paint()
  acknowledge(1)
  paint()
  // An old answer says nothing about the frame that is on its way now.
  acknowledge(1)
  paint()
  vi.advanceTimersByTime(1000)
  paint()
  expect(seen).toEqual([1, 2, 4])
  expect(fanOut.getStats().outputs).toEqual([
    { sent: 3, skipped: 1 },
    { sent: 2, skipped: 2 },
  ])
  await fanOut.stopAll()
  expect(host.shell.windows()).toEqual([])
})

it("passes messages between a test's pages, and closes their windows", async () => {
  const host = start()
  registerGuestTestRelay(host)
  const client = clientOf(await host.shell.open({ url: host.pageAddress() }))
  const { testRelay } = desktopApi.guests
  const heard: unknown[] = []
  client.subscribe(testRelay.onMessage, (message) => heard.push(message))
  client.send(testRelay.publish, ['', 'lost'])
  client.send(testRelay.publish, ['one', { a: 1 }])
  expect(heard).toEqual([{ channel: 'one', data: { a: 1 } }])
  const read = (channel: string) => client.request(testRelay.read, [channel])
  expect([await read('one'), await read('')]).toEqual([{ a: 1 }, null])

  await client.request(testRelay.openGuest, ['one'])
  await client.request(testRelay.openOutput, ['s 1', 2])
  const routes = host.shell.windows().map(({ url }) => new URL(url).hash)
  expect(routes).toEqual(['', '#/guest-harness?channel=one', '#/guest-output-harness?session=s+1&slot=2'])
  await client.request(testRelay.closeHarness, [])
  expect([host.shell.windows().length, await read('one')]).toEqual([1, null])
})
