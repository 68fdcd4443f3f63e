import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { desktopApi } from '../../bridge/contract.ts'
import { encodeFrame } from '../../bridge/wire.ts'
import type { OutputSlidePayload } from '../../src/layers/renderState.ts'
import { MemoryWin } from '../shell/memoryWindow.ts'
import { lastingHangMs } from '../windows/recovery.ts'
import { desk, hall, startOutputs } from './outputsFixture.ts'
import { startingPage } from './renderWindows.ts'

const api = desktopApi.orvanePopout
const slide = { slideId: 'one', renderState: { layers: [{ id: 'words' }] } } as OutputSlidePayload

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

it('ends with what was asked for last, however fast an output is turned on and off', async () => {
  const { open, close, outputs } = await startOutputs()
  await Promise.all([open('a'), close('a'), open('a')])
  expect(outputs()).toHaveLength(1)
  expect(await open('a')).toEqual({ ok: true, alreadyOpen: true })
  await Promise.all([close('a'), open('a'), close('a')])
  expect(outputs()).toEqual([])
})

it('tells the console of every closing that it did not ask for, and of no other', async () => {
  const { open, close, outputs, pushed, shell, host } = await startOutputs()
  await open('asked')
  await close('asked')
  await open('by hand')
  await outputs()[0]!.close()
  await open('escape')
  const values = [{ destinationId: 'escape' }]
  outputs()[0]!.deliver(encodeFrame({ kind: 'request', id: 1, channel: api.close.channel, values }))
  await vi.waitFor(() => expect(outputs()).toEqual([]), 10_000)
  await open('panic', { displayId: 'Hall', fullscreen: true })
  const panic = Array.from(shell.heldKeys.values())
  expect(panic).toHaveLength(1)
  panic[0]!()
  await vi.waitFor(() => expect(outputs()).toEqual([]), 10_000)
  expect(shell.heldKeys.size).toBe(0)
  await open('on to the end')
  await host.quit()
  expect(pushed(api.onPopoutClosed)).toEqual(['by hand', 'escape', 'panic'].map((destinationId) => ({ destinationId })))
})

it('closes an output by the panic key that only opens yet', async () => {
  const { open, outputs, pushed, shell } = await startOutputs()
  vi.spyOn(MemoryWin.prototype, 'show').mockImplementationOnce(async () => shell.heldKeys.values().next().value!())
  await open('a', { displayId: 'Hall', fullscreen: true })
  await vi.waitFor(() => expect(outputs()).toEqual([]), 10_000)
  expect(pushed(api.onPopoutClosed)).toEqual([{ destinationId: 'a' }])
})

it('tells the console of an output that was closed by Escape while it still opened', async () => {
  const { open, outputs, pushed } = await startOutputs()
  const values = [{ destinationId: 'a' }]
  vi.spyOn(MemoryWin.prototype, 'run').mockImplementationOnce(async () => {
    outputs()[0]!.deliver(encodeFrame({ kind: 'request', id: 1, channel: api.close.channel, values }))
  })
  await open('a')
  await vi.waitFor(() => expect(outputs()).toEqual([]), 10_000)
  expect(pushed(api.onPopoutClosed)).toEqual(values)
})

it.each([
  ['another display', {}, { x: 100, width: 1440 }, 'normal', true],
  ["the editor's display", { displayId: 'Desk' }, { x: 100, width: 1440 }, 'normal', false],
  ['that display, chosen in so many words', { displayId: 'Desk', allowEditorDisplay: true }, {}, 'normal', true],
  ['a display that the editor reaches into', {}, { x: 1000, width: 1440 }, 'normal', false],
  ['the display beside a maximised editor', {}, { x: -8, width: 1936 }, 'maximized', true],
  ['a display that is gone', { displayId: 'Gone' }, {}, 'normal', false],
] as const)('full screen on %s', async (_what, opts, bounds, state, covers) => {
  const { open, outputs, editor, pushed } = await startOutputs()
  await editor.setBounds(bounds)
  vi.spyOn(editor, 'state').mockResolvedValue(state)
  const answer = await open('a', { displayId: 'Hall', fullscreen: true, ...opts })
  const isGone = 'displayId' in opts && opts.displayId === 'Gone'
  expect(answer).toMatchObject({ fallback: isGone, refusedEditorDisplay: !covers && !isGone })
  const [win] = outputs()
  expect(await win!.state()).toBe(covers ? 'fullscreen' : 'normal')
  expect(new URLSearchParams(win!.url.split('?').at(-1)).get('kiosk')).toBe(covers ? '1' : null)
  const told = covers ? { covering: true } : { covering: false, refusedEditorDisplay: true }
  expect(pushed(api.onOutputDisplayState)).toEqual(isGone ? [] : [expect.objectContaining(told)])
})

it('follows its display, and becomes a window on the first one when that is unplugged', async () => {
  const { open, outputs, shell, pushed } = await startOutputs()
  await open('a', { displayId: 'Hall', fullscreen: true })
  const [win] = outputs()
  const moved = { ...hall, bounds: { x: 1920, y: 0, width: 1280, height: 720 } }
  shell.setDisplays([desk, moved])
  await vi.waitFor(async () => expect(await win!.bounds()).toEqual(moved.bounds), 10_000)
  await win!.setBounds({ x: 2000 })
  await vi.waitFor(async () => expect(await win!.bounds()).toEqual(moved.bounds), 10_000)

  shell.setDisplays([desk])
  await vi.waitFor(() => expect(pushed(api.onOutputDisplayState).at(-1)).toMatchObject({ disconnected: true }), 10_000)
  // After a crash of the editor's page, which then has to wait for the display.
  expect(await open('a', { displayId: 'Hall', fullscreen: true })).toMatchObject({ alreadyOpen: true, fallback: true })
  expect(await win!.bounds()).toEqual({ x: 320, y: 180, width: 1280, height: 720 })
  expect([await win!.state(), shell.heldKeys.size]).toEqual(['normal', 0])
})

it('keeps the last picture for a page that comes back, and leaves one down that goes on crashing', async () => {
  const { ask, open, post, currentPayload, outputs, pushed } = await startOutputs()
  await open('a')
  expect(await ask(api.listRunning, {})).toEqual(['a'])
  await post('a', slide)
  await post('a', { transport: { play: true } })
  expect([await currentPayload('screen:a'), await currentPayload('a')]).toEqual([slide, slide])
  for (let crash = 0; crash < 4; crash++) {
    outputs()[0]!.raise('crashed', { reason: 'crashed' })
    await vi.waitFor(() => expect(pushed(api.onOutputRecovery)).toHaveLength(Math.min(crash * 2 + 2, 7)), 10_000)
  }
  const phases = pushed(api.onOutputRecovery).map((notice) => (notice as { phase: string }).phase)
  expect(phases).toEqual(['lost', 'recovered', 'lost', 'recovered', 'lost', 'recovered', 'failed'])
  expect(await currentPayload('screen:a')).toEqual(slide)
})

it('loads an output anew that stays hung, and leaves one alone that comes back by itself or has just started', async () => {
  const { open, outputs, pushed } = await startOutputs()
  await open('a')
  const output = outputs()[0]!
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  output.raise('hung')
  await vi.advanceTimersByTimeAsync(2 * lastingHangMs)
  output.raise('responsive')
  await vi.advanceTimersByTimeAsync(startingPage.forMs)
  output.raise('hung')
  output.raise('responsive')
  await vi.advanceTimersByTimeAsync(lastingHangMs)
  expect(pushed(api.onOutputRecovery)).toEqual([])
  output.raise('hung')
  await vi.advanceTimersByTimeAsync(lastingHangMs)
  expect(pushed(api.onOutputRecovery)).toMatchObject([{ phase: 'lost', reason: 'hung' }, { phase: 'recovered' }])
})

it('asks before the editor takes a slide on air with it, and not after that was cleared', async () => {
  const { open, post, shell, editor } = await startOutputs()
  await open('a')
  await post('a', slide)
  expect(await editor.close()).toBe(false)
  expect(shell.asked).toMatchObject([{ message: 'A slide is on air.', buttons: expect.arrayContaining(['Close all']) }])
  await post('a', { renderState: { layers: [] } } as unknown as OutputSlidePayload)
  expect(await editor.close()).toBe(true)
  expect(shell.asked).toHaveLength(1)
})
