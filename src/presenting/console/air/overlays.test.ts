import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import { deckOf, layerOf, layersOn, screens, startConsole } from '../consoleFixture.ts'
import { ovcLoadActivePresentation } from '../deck/deck.ts'
import { ovcHoldDestination } from '../outputs/destinations.ts'
import { consolePorts } from '../ports.ts'
import { ovcActivateSlide } from './activation.ts'
import { ovcClearAll, ovcClearSlide } from './clears.ts'
import { ovcClearOverlays, ovcOverlayVisibilityFromSession, ovcShowOverlayFor, ovcToggleOverlay } from './overlays.ts'

const { getState } = useEditorStore
const room = () => screens.get('room')!.state
const overlaysOn = () => room().overlayLayers?.map(({ id }) => id) ?? []
const leavingIn = (id: string, durationMs: number) => {
  const textBuild = { type: 'fade', params: { 'out.c.alpha.from': 0, 'out.durationMs': durationMs } }
  return {
    tier: 'overlay',
    layers: [layerOf(id, { type: 'text', visible: true, text: { content: id }, textBuild } as never)],
  }
}

beforeEach(async () => {
  startConsole()
  vi.useFakeTimers()
  const overlays = { logo: { tier: 'overlay' }, name: leavingIn('name', 600), verse: leavingIn('verse', 900) }
  await ovcLoadActivePresentation(deckOf({ a: {}, b: {}, ...overlays }))
  await ovcActivateSlide('a')
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('keeps an overlay over slides, clears and other presentations until all is cleared', async () => {
  await ovcActivateSlide('logo')
  expect([layersOn('room'), overlaysOn(), getState().ovcLiveSlide?.slideId]).toEqual([['a-words'], ['logo-words'], 'a'])
  await ovcClearSlide()
  expect([layersOn('room'), overlaysOn()]).toEqual([[], ['logo-words']])
  await ovcLoadActivePresentation(deckOf({ x: {} }, 'other'))
  await ovcActivateSlide('x')
  expect([layersOn('room'), overlaysOn()]).toEqual([['x-words'], ['logo-words']])
  await ovcClearAll()
  expect(overlaysOn()).toEqual([])
})

it('lets words leave before their overlay goes, and come back on the way', async () => {
  await ovcToggleOverlay('name')
  await ovcToggleOverlay('name')
  expect(room().overlayLeave?.entries).toMatchObject([{ slideId: 'name', layerIds: ['name'] }])
  await vi.advanceTimersByTimeAsync(500)
  await ovcToggleOverlay('name')
  await vi.advanceTimersByTimeAsync(5000)
  expect([overlaysOn(), room().overlayLeave]).toEqual([['name'], undefined])
  await ovcToggleOverlay('name')
  await vi.advanceTimersByTimeAsync(600)
  expect([overlaysOn(), getState().ovcActiveOverlayIds]).toEqual([[], []])
})

it('stacks overlays as they were shown, and clears them at one time', async () => {
  for (const id of ['verse', 'logo', 'name']) await ovcToggleOverlay(id)
  expect(room().overlayLayers!.map(({ zIndex }) => zIndex)).toEqual([0, 1, 2])
  await ovcToggleOverlay('name')
  await ovcClearOverlays()
  await vi.advanceTimersByTimeAsync(890)
  expect(overlaysOn()).toHaveLength(3)
  await vi.advanceTimersByTimeAsync(10)
  expect(overlaysOn()).toEqual([])
})

it('takes the join code off the screens with the overlays, and with all', async () => {
  const hide = vi.spyOn(consolePorts.audience, 'hideJoinCode')
  await ovcClearOverlays()
  expect(hide).toHaveBeenCalledTimes(1)
  await ovcClearAll()
  expect(hide).toHaveBeenCalledTimes(2)
  hide.mockRestore()
})

it('hides a timed overlay by itself, but not one that was shown again by hand', async () => {
  await ovcShowOverlayFor('logo', 5000)
  await vi.advanceTimersByTimeAsync(5000)
  expect(overlaysOn()).toEqual([])
  await ovcShowOverlayFor('logo', 5000)
  await ovcShowOverlayFor('logo', 5000)
  await ovcToggleOverlay('logo')
  await vi.advanceTimersByTimeAsync(9000)
  expect(overlaysOn()).toEqual(['logo-words'])
})

it('hides a timed overlay that another machine shows', async () => {
  const relay = vi.spyOn(consolePorts, 'relay').mockReturnValue(true)
  await ovcShowOverlayFor('logo', 5000)
  await ovcOverlayVisibilityFromSession('logo', true)
  await vi.advanceTimersByTimeAsync(5000)
  expect(relay.mock.calls).toEqual(Array(2).fill([{ id: 'ov_toggle_overlay', args: { slideId: 'logo' } }]))
  relay.mockRestore()
})

it('gives a held screen slide and overlays when it is released', async () => {
  await ovcHoldDestination('room')
  await ovcToggleOverlay('logo')
  await ovcActivateSlide('b')
  expect([layersOn('room'), overlaysOn()]).toEqual([['a-words'], []])
  await ovcHoldDestination('room')
  expect([layersOn('room'), overlaysOn()]).toEqual([['b-words'], ['logo-words']])
})
