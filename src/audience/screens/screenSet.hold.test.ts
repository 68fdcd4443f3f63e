import { afterEach, expect, it, vi } from 'vitest'
import { account, startAudienceService } from '../../../tests/services/audience/index.ts'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { consolePorts, ovcActivateSlide, ovcLoadActivePresentation } from '../../presenting/console/index.ts'
import { createSession, loginWithWordPress } from '../../services/orvane/client/index.ts'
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
  const service = await startAudienceService()
  const { device } = service.pairScreen('Foyer')
  const { token } = await loginWithWordPress(service.address, account.token)
  const chat = { enabled: true, mode: 'open', filter: 'off' } as const
  const ovSession = await createSession({ baseUrl: service.address, token }, 'Sunday', chat)
  setState({ ovBaseUrl: service.address, ovToken: token, ovSession, ovStatus: 'live', ovBroadcasting: true })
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
