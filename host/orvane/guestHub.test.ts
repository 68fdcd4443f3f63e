import sharp from 'sharp'
import { afterEach, expect, it, vi } from 'vitest'
import type { GuestSlotConfig } from '../../bridge/areas/liveInputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import type { MessageMember, RequestMember } from '../../bridge/members.ts'
import { decodeFrame, encodeFrame } from '../../bridge/wire.ts'
import type { Host } from '../host.ts'
import { createRouter } from '../ipc/router.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import type { MemoryWin } from '../shell/memoryWindow.ts'
import { createFrameDistributor } from './frameDistributor.ts'
import { registerGuestHubHandlers } from './guestHubHandlers.ts'

const { guests, liveInputs } = desktopApi
const { guest } = liveInputs
const tick = () => new Promise((resolve) => setTimeout(resolve, 5))
afterEach(() => vi.unstubAllEnvs())

/** What the windows heard since the last look, by channel. */
function hear(win: MemoryWin, member: { channel: string }): unknown[] {
  const pushes = win.posted.map(decodeFrame).filter((one) => one.kind === 'push' && one.channel === member.channel)
  return pushes.flatMap((one) => (one.kind === 'push' ? one.values : []))
}
function say(win: MemoryWin, { kind, channel, names }: RequestMember | MessageMember, ...values: unknown[]): void {
  const sent = names.length ? [Object.fromEntries(names.map((name, at) => [name, values[at]]))] : values
  win.deliver(
    encodeFrame(kind === 'request' ? { kind, id: 1, channel, values: sent } : { kind, channel, values: sent }),
  )
}

async function startHub() {
  const [shell, router] = [new MemoryShell(), createRouter()]
  shell.onData((from, data) => void router.receive(from, data))
  const [operator, room] = [await shell.open({ url: 'http://x/' }), await shell.open({ url: 'http://x/#out' })]
  const pageAddress = (route = '') => `http://x/#${route}`
  const atShutdown = () => {}
  registerGuestHubHandlers({
    shell,
    router,
    pageAddress,
    atShutdown,
    mainWindow: () => operator,
  } as Partial<Host> as Host)
  const findHubs = (slot: number) => shell.windows().filter(({ url }) => url.endsWith(`#guest-hub?slot=${slot}`))
  const open = async (slot: number, more: Partial<GuestSlotConfig> = {}) => {
    say(operator, guests.openSlot, { sessionCode: 'ABCD', slot, channel: 'c', ...more })
    await tick()
    return findHubs(slot)
  }
  return { shell, operator, room, open, findHubs }
}

it('shows a guest to the operator alone until they are let in', async () => {
  const { operator, room, open } = await startHub()
  const [hub] = await open(1)
  const blank = { width: 16, height: 8, channels: 3, background: '#000' } as const
  const jpeg = await sharp({ create: blank }).jpeg().toBuffer()
  let paint = () => {}
  hub!.frames = async (...values: unknown[]) => {
    paint = () => (values[1] as (jpeg: Buffer) => void)(jpeg)
    return () => (paint = () => {})
  }
  for (const win of [operator, room]) say(win, guest.subscribe, 'ABCD', 1)
  say(hub!, guests.reportHubState, 'connected', true)
  await tick()
  const inputKey = 'guest:ABCD/1'
  paint()
  await vi.waitFor(() => expect(hear(operator, guest.onFrame)).toHaveLength(1))
  expect(hear(operator, guest.onFrame)[0]).toMatchObject({
    inputKey,
    seq: 1,
    xres: 16,
    yres: 8,
    buffer: new Uint8Array(jpeg),
  })
  expect(hear(room, guest.onFrame)).toEqual([])

  // Also when the picture stands still.
  say(operator, guests.setAdmitted, 'ABCD', 1, 1000)
  await vi.waitFor(() => expect(hear(room, guest.onFrame)).toHaveLength(1))
  say(operator, guests.setCaptureHold, true)
  say(hub!, guests.reportHubState, 'connecting', true)
  await tick()
  expect(hear(room, guest.onState).at(-1)).toMatchObject({ state: 'hidden-for-recording', admittedAt: 1000 })
  paint()
  say(operator, guests.setCaptureHold, false)
  await tick()
  expect(hear(room, guest.onState).at(-1)).toMatchObject({ state: 'connecting' })
  expect(hear(room, guest.onFrame)).toHaveLength(1)
})

it('keeps one window for a guest who is invited again, and tells it the newest of what came too early', async () => {
  const { operator, open } = await startHub()
  const [hub] = await open(1)
  for (const text of ['first', 'second']) say(operator, guests.sendNote, 'ABCD', 1, { id: text, text })
  say(operator, guests.setReturnFeedSource, 'ABCD', 1, 'presenter-camera')
  expect(await open(1, { channel: 'new' })).toEqual([hub])
  expect(hear(hub!, guests.onConfigUpdated)).toMatchObject([{ channel: 'new' }])
  expect(hear(hub!, guests.onNote)).toEqual([])
  say(hub!, guests.reportHubState, 'waiting', false)
  await tick()
  expect(hear(hub!, guests.onNote)).toEqual([{ id: 'second', text: 'second' }])
  expect(hear(hub!, guests.onReturnFeedSource)).toEqual(['presenter-camera'])
  expect(hear(operator, guests.programFeed.onSetActive)).toEqual([true, false])
  say(operator, guests.closeSlot, 'ABCD', 1)
  await tick()
  expect([hub!.destroyed, hear(operator, guest.onState).at(-1)]).toMatchObject([true, { state: 'dropped' }])
})

it('opens another window for a guest whose page crashed, but not for one that keeps crashing', async () => {
  const { operator, open, findHubs } = await startHub()
  const [hub] = await open(1)
  say(operator, guests.setAdmitted, 'ABCD', 1, 1000)
  hub!.raise('crashed', { reason: 'crashed', exitCode: 1 })
  await vi.waitFor(() => expect(findHubs(1).map(({ destroyed }) => destroyed)).toEqual([false]))
  const [second] = findHubs(1)
  say(second!, guests.reportHubState, 'connected', true)
  await tick()
  expect(hear(second!, guest.onState).at(-1)).toMatchObject({ state: 'connected', admittedAt: 1000 })
  second!.raise('crashed', { reason: 'crashed', exitCode: 1 })
  await tick()
  expect(findHubs(1)).toEqual([])
  expect(await open(1)).toHaveLength(1)
})

it('lets guests hear the room and each other, but not themselves, and nobody who still waits', async () => {
  const { operator, open } = await startHub()
  const [[first], [second], [waiting]] = [await open(1), await open(2), await open(3)]
  for (const slot of [1, 2]) say(operator, guests.setAdmitted, 'ABCD', slot, 1000)
  for (const win of [operator, first!, waiting!]) say(win, guests.sendReturnAudio, { data: Uint8Array.of(1) })
  await tick()
  const speakers = (win: MemoryWin) =>
    hear(win, guests.onReturnAudio).map((one) => (one as { producerId: string }).producerId)
  expect([first!, second!, waiting!].map(speakers)).toEqual([['program'], ['program', 'guest:ABCD/1'], []])
})

it('opens nothing where guests are switched off or not named', async () => {
  const { open } = await startHub()
  expect(await open(0)).toEqual([])
  vi.stubEnv('ORVANE_DISABLE_GUESTS', '1')
  expect(await open(1)).toEqual([])
})

it('gives a slow window the newest frame when it is done, or one a second', async () => {
  const shell = new MemoryShell()
  const [fast, slow] = [await shell.open({ url: 'http://x/' }), await shell.open({ url: 'http://x/' })]
  let now = 0
  const frames = createFrameDistributor(guest.onFrame, 'k', () => now)
  const seen = (win: MemoryWin) => hear(win, guest.onFrame).map((frame) => (frame as { seq: number }).seq)
  for (const win of [fast, slow]) expect([frames.add(win, true), frames.add(win, true)]).toEqual([true, false])
  for (const at of [0, 400, 900, 1000]) {
    now = at
    frames.distribute({ width: 1, height: 1, buffer: new Uint8Array(4) })
    frames.ack(fast, seen(fast).at(-1)!)
  }
  expect([seen(fast), seen(slow)]).toEqual([
    [1, 2, 3, 4],
    [1, 4],
  ])
  frames.ack(slow, 1)
  expect(frames.distribute({ width: 1, height: 1, buffer: new Uint8Array(4) })).toBe(1)
  await fast.close(true)
  frames.ack(slow, 4)
  expect(seen(slow).at(-1)).toBe(5)
  frames.ack(slow, 5)
  expect(frames.distribute({ width: 1, height: 1, buffer: new Uint8Array(4) })).toBe(1)
  expect(frames.size()).toBe(1)
  slow.takesPictures = false
  now = 3000
  expect(frames.distribute({ width: 1, height: 1, buffer: new Uint8Array(4) })).toBe(0)
  slow.takesPictures = true
  await vi.waitFor(() => expect(seen(slow).at(-1)).toBe(7))
})
