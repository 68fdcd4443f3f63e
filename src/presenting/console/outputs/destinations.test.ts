import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { DestinationKind, OutputDestination } from '../../../hooks/editorStore/consoleRecords.ts'
import { useEditorStore } from '../../../hooks/useEditorStore.ts'
import type { Layer } from '../../../layers/layer.ts'
import { ovcClearSlide } from '../air/clears.ts'
import { ovcNextSlide } from '../air/stepping.ts'
import { ovcLoadActivePresentation } from '../deck/deck.ts'
import {
  findDestination,
  ovcAddDestinationForRenderSource,
  ovcArmDestination,
  ovcDisarmDestination,
  ovcHoldDestination,
} from './destinations.ts'
import { startOutputs } from './outputReports.ts'
import { ovcRerenderLiveSlide } from '../air/repost.ts'
import { buildClearedDeck } from '../air/renderStates.ts'
import { screenHealthRecompute } from '../health/healthRecords.ts'
import { resumeSlideOnAir } from '../air/resumeSlideOnAir.ts'
import { createDefaultWorkspace } from './workspace.ts'

const { getState, setState } = useEditorStore
const events = new Map<string, (info: object) => void>()
const on = (name: string) => (listener: (info: object) => void) => (events.set(name, listener), () => {})
const outputs = {
  open: vi.fn<(id: string) => Promise<object>>(),
  close: vi.fn<(id: string) => Promise<object>>(),
  postSlide: vi.fn<(id: string, payload: object) => Promise<object>>(),
  listDisplays: vi.fn<() => Promise<object[]>>(),
  listRunning: async () => ['streams on'],
  startRtmp: async () => ({ ok: true, alreadyOpen: true }),
  requestCurrentPayload: vi.fn<(id: string) => Promise<object | null>>().mockResolvedValue(null),
  onOutputStats: on('stats'),
  onEncoderStopped: on('encoder'),
  onOutputTrace: on('trace'),
  onPopoutClosed: on('closed'),
  onOutputRecovery: on('recovery'),
  onOutputDisplayState: on('display'),
}
const output = (id: string, changes: Partial<OutputDestination> = {}): OutputDestination => ({
  id,
  kind: 'popout',
  label: id,
  status: 'not-armed',
  opts: {},
  ...changes,
})
const hold = (...destinations: OutputDestination[]) =>
  setState({ ovcWorkspace: { ...createDefaultWorkspace(), destinations } })
const putOnAir = (slideId: string) => {
  const { slide, file: empty } = buildClearedDeck('hd', { width: 1920, height: 1080 }, [])
  const file = { ...empty, slides: [{ ...slide, id: slideId }] }
  const entry = { id: slideId, name: slideId }
  const place = { entry, file, formatId: 'hd', projectPath: null, order: [entry], stepIndex: 0, buildStep: null }
  setState({ ovcLiveSlide: { slideId, themes: {}, pressedAt: 1, ...place } })
}

beforeEach(() => {
  for (const call of [outputs.open, outputs.close, outputs.postSlide]) call.mockReset().mockResolvedValue({ ok: true })
  const fs = { readFile: async () => null, writeFile: async () => {} }
  const getDocumentsPath = async () => '/home'
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, orvanePopout: outputs, fs, getDocumentsPath })
  setState({ ovcLiveSlide: null, ovcHeldDestinationIds: {} })
})
afterEach(() => vi.unstubAllGlobals())

it('shows a new output at once what is on air, and that one only', async () => {
  hold(output('old', { status: 'armed' }), output('new'))
  putOnAir('one')
  await ovcArmDestination('new')
  expect(outputs.postSlide.mock.calls).toEqual([['new', expect.objectContaining({ slideId: 'one' })]])
  expect(findDestination('new')).toMatchObject({ status: 'armed', armedIntent: true })
})

it('stays off when it was turned off while it still opened', async () => {
  hold(output('a'))
  let opened = (_answer: object) => {}
  outputs.open.mockReturnValue(new Promise((resolve) => (opened = resolve)))
  const arming = ovcArmDestination('a')
  await ovcDisarmDestination('a')
  opened({ ok: true })
  await arming
  expect(findDestination('a')).toMatchObject({ status: 'not-armed', armedIntent: false })
})

it('turns on again what was on, but nothing public unless it still runs, and nothing that was closed by hand', async () => {
  const wasOn = (id: string, kind: DestinationKind = 'popout') => output(id, { kind, armedIntent: true })
  const streams = [wasOn('stream', 'rtmp'), wasOn('streams on', 'rtmp')]
  const destinations = [wasOn('window'), ...streams, output('off'), wasOn('broken')]
  const stored = new TextEncoder().encode(JSON.stringify({ ...createDefaultWorkspace(), destinations }))
  globalThis.desktopAPI!.fs.readFile = async () => stored
  outputs.open.mockImplementation(async (id) => {
    if (id === 'broken') throw new Error('no room')
    return { ok: true }
  })
  Object.assign(outputs, { startRtmp: async () => ({ ok: true, alreadyOpen: true, startedAtMs: 1000 }) })
  await startOutputs()
  const statuses = () => getState().ovcWorkspace!.destinations.map(({ status }) => status)
  expect(statuses()).toEqual(['armed', 'not-armed', 'armed', 'not-armed', 'error'])
  expect(findDestination('broken')!.errorMessage).toBe('Was armed — not available: no room')
  expect(findDestination('streams on')!.encoderStartedAtMs).toBe(1000)
  events.get('closed')!({ destinationId: 'window' })
  expect(findDestination('window')).toMatchObject({ status: 'not-armed', armedIntent: false })
})

it('does not take the reports of a card that refuses every picture for pictures', async () => {
  await startOutputs()
  hold(output('card', { kind: 'decklink', status: 'armed' }))
  const isStalled = (fps: number) => {
    events.get('stats')!({ destinationId: 'card', fps })
    screenHealthRecompute()
    return getState().screenHealthRows.find(({ id }) => id === 'card')!.stalled
  }
  expect([isStalled(0), isStalled(50)]).toEqual([true, false])
})

it('covers a display again that was unplugged, also when it returns with another id', async () => {
  await startOutputs()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  const opts = { displayId: 'before', displayLabel: 'Hall', fullscreen: true }
  hold(output('hall', { kind: 'native-display', label: 'Projector', status: 'armed', opts }))
  putOnAir('one')
  events.get('display')!({ destinationId: 'hall', displayName: 'Hall', covering: false, disconnected: true })
  const after = { id: 'after', label: 'Hall' }
  // Then it is the only one left, and the editor on it.
  for (const displays of [[{ id: 'desk', label: 'Desk' }], [{ ...after, hasEditorWindow: true }]]) {
    outputs.listDisplays.mockResolvedValue(displays)
    await vi.advanceTimersByTimeAsync(10_000)
    expect(outputs.open).not.toHaveBeenCalled()
  }
  outputs.listDisplays.mockResolvedValue([after])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(outputs.open.mock.calls).toEqual([['hall', expect.objectContaining({ displayId: 'after' })]])
  expect(outputs.postSlide).toHaveBeenCalledWith('hall', expect.objectContaining({ slideId: 'one' }))
})

it('covers a projector that is plugged in after its output was turned on', async () => {
  await startOutputs()
  vi.useFakeTimers()
  onTestFinished(() => void vi.useRealTimers())
  hold(output('late', { kind: 'native-display', label: 'Late', opts: { displayId: 'late' } }))
  outputs.open.mockResolvedValueOnce({ ok: true, fallback: true })
  outputs.listDisplays.mockResolvedValue([{ id: 'desk', label: 'Desk' }])
  await ovcArmDestination('late')
  await vi.advanceTimersByTimeAsync(10_000)
  expect(outputs.open).toHaveBeenCalledTimes(1)
  outputs.listDisplays.mockResolvedValue([{ id: 'late', label: 'Late' }])
  await vi.advanceTimersByTimeAsync(10_000)
  expect(outputs.open).toHaveBeenCalledTimes(2)
  expect(findDestination('late')).toMatchObject({ status: 'armed' })
})

it('tells an output that crashed where its clips are', async () => {
  await startOutputs()
  hold(output('room', { status: 'armed' }))
  putOnAir('one')
  const recover = () => events.get('recovery')!({ destinationId: 'room', phase: 'recovered' })
  recover()
  const fills = [{ id: 'film', type: 'video', visible: true, video: { src: 'film.mp4' } }]
  const layers = [{ id: 'film', type: 'shape', shape: { type: 'rect', fills } }] as unknown as Layer[]
  setState(({ ctrlActiveRenderState }) => ({ ctrlActiveRenderState: { ...ctrlActiveRenderState, layers } }))
  recover()
  await vi.waitFor(() => expect(outputs.postSlide).toHaveBeenCalledOnce())
  expect(outputs.postSlide).toHaveBeenCalledWith('room', expect.objectContaining({ slideId: 'one' }))
})

it('goes on behind the slide that the outputs still show, after the editor was loaded anew', async () => {
  await startOutputs()
  hold(output('held', { status: 'armed' }), output('room', { status: 'armed' }))
  const { slide, file } = buildClearedDeck('hd', { width: 1920, height: 1080 }, [])
  const slides = ['one', 'two', 'three'].map((id, order) => ({ ...slide, id, name: id, order }))
  setState({ ovcActiveSlideId: null, ovcActiveStepIndex: null })
  await ovcLoadActivePresentation({ ...file, slides }, {}, { isPrepared: true })
  const sea = { id: 'sea', tier: 'background' }
  const shown = { cueAt: 5, slideKey: `${file.id}:two`, width: 1920, height: 1080, layers: [sea] }
  const newest = { slideId: 'two', renderState: shown }
  const held = { slideId: 'one', renderState: { ...shown, cueAt: 4 } }
  outputs.requestCurrentPayload.mockImplementation(async (id) => (id === 'room' ? newest : held))
  await resumeSlideOnAir()
  expect(getState().ovcLiveSlide?.slideId).toBe('two')
  // Its clips go on by their cue, and it may have its background from a slide before.
  expect(outputs.postSlide.mock.calls.find(([id]) => id === 'room')![1]).toMatchObject({
    renderState: { cueAt: 5, layers: [sea] },
  })
  await ovcNextSlide()
  expect(getState().ovcLiveSlide?.slideId).toBe('three')

  // A held output shows its slide still: that must not come back to the others.
  await ovcClearSlide()
  for (const deck of [null, { ...file, slides }]) await ovcLoadActivePresentation(deck, {}, { isPrepared: true })
  await resumeSlideOnAir()
  expect(getState().ovcLiveSlide).toBe(null)
})

it('leaves a held output alone, and brings it up to date when it is released', async () => {
  hold(output('a', { status: 'armed' }))
  putOnAir('one')
  await ovcHoldDestination('a')
  await ovcRerenderLiveSlide()
  expect(outputs.postSlide.mock.calls.splice(0)).toEqual([['a', { transport: 'hold' }]])
  await ovcHoldDestination('a')
  expect(outputs.postSlide.mock.calls).toEqual([['a', expect.objectContaining({ slideId: 'one' })]])
})

it('tells why an output can not be turned on', async () => {
  Object.assign(desktopAPI!.orvanePopout, { startNdi: () => Promise.reject(new Error('No runtime')) })
  const made = await ovcAddDestinationForRenderSource('program', 'ndi')
  expect(findDestination(made!)!.errorMessage).toBe('No runtime')
  vi.stubGlobal('desktopAPI', undefined)
  await ovcArmDestination(made!)
  expect(findDestination(made!)!.errorMessage).toBe('This output requires the desktop app')
})
