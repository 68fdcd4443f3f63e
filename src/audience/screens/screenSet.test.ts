import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { consolePorts, ovcActivateSlide, ovcLoadActivePresentation } from '../../presenting/console/index.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { pushCurrentScreenSets, resetScreenSets } from './screenSet.ts'

const { getState, setState } = useEditorStore
afterEach(() => {
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovToken: null })
  resetScreenSets()
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('holds a paired screen on the slide that it showed, though the next one is pressed at once', async () => {
  startConsole()
  vi.spyOn(consolePorts.audience, 'isLive').mockReturnValue(true)
  const { device } = (await startLiveSession()).pairScreen('Foyer')
  const { deviceId } = device
  const foyer = { id: 'foyer', kind: 'ov-device', label: 'Foyer', status: 'armed', opts: { deviceId } } as const
  setState({ ovcWorkspace: { ...getState().ovcWorkspace!, destinations: [foyer] } })
  await ovcLoadActivePresentation(deckOf({ one: {}, two: {} }))
  await ovcActivateSlide('one')
  setState({ ovcHeldDestinationIds: { foyer: true } })
  pushCurrentScreenSets()
  await ovcActivateSlide('two')
  pushCurrentScreenSets()
  await vi.waitFor(() => expect(getState().ovScreenSets['foyer']).toMatchObject({ ok: true, slideId: 'one' }))
  expect(device.screenSet).toMatchObject({ slideId: 'one' })
})
