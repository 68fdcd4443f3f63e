import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, layerOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { ovcActivateSlide, ovcLoadActivePresentation, ovcToggleOverlay } from '../../presenting/console/index.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { advanceSessionToSlide, ovSetOverlay, resetBroadcast } from './broadcast.ts'

afterEach(() => {
  useEditorStore.setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovToken: null })
  vi.unstubAllGlobals()
})

it('takes phones through a presentation that is too long for one message to the service', async () => {
  startConsole()
  const service = await startLiveSession()
  const layers = [layerOf('plate', { name: 'long '.repeat(2000) })]
  const slides = Array.from({ length: 60 }, (_, at) => [`slide ${at}`, { layers }])
  const names = Array.from({ length: 30 }, (_, at) => [`name ${at}`, { layers, tier: 'overlay' }])
  await ovcLoadActivePresentation(deckOf(Object.fromEntries([...slides, ...names]) as Parameters<typeof deckOf>[0]))
  const press = async (at: number) => {
    await ovcActivateSlide(`slide ${at}`)
    await advanceSessionToSlide(useEditorStore.getState().ovcLiveSlide!, {})
    expect(service.session().pointers['orvane-fluid']).toMatchObject({ slideId: `slide ${at}` })
  }
  for (const at of [59, 30, 0]) await press(at)
  // From one to the next, each is there before its press.
  for (let at = 1; at <= 15; at++) await press(at)
  expect(service.callsTo(`/sessions/${useEditorStore.getState().ovSession!.id}/advance`)).toHaveLength(15)
  await ovcToggleOverlay('name 29')
  await ovSetOverlay({ action: 'show', slideId: 'name 29' })
  expect(service.session().overlays).toEqual(['name 29'])
  expect(service.session().snapshot.overlaySlides!.map(({ id }) => id)).toContain('name 29')
})

it('takes an overlay from the phones that was on before a crash, with the first slide after it', async () => {
  startConsole()
  const service = await startLiveSession()
  service.session().overlays = ['from before']
  resetBroadcast({ leavesAlone: true })
  await ovcLoadActivePresentation(deckOf({ one: {} }))
  await ovcActivateSlide('one')
  await advanceSessionToSlide(useEditorStore.getState().ovcLiveSlide!, {})
  await vi.waitFor(() => expect(service.session().overlays).toEqual([]))
})
