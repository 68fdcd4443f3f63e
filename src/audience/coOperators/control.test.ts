import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { consolePorts, ovcActivateSlide, ovcLoadActivePresentation } from '../../presenting/console/index.ts'
import { onCoOperatorRefusal } from '../../services/orvane/client/index.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { armAudienceDestination } from '../screens/pairedScreens.ts'
import { advanceSessionToSlide } from '../session/broadcast.ts'
import { ovBecomeHost } from './control.ts'
import { takeControlRefusal } from './messages.ts'
import { endCoOperating, freshCoOp } from './roles.ts'
import { parseShowState } from './showState.ts'

const { getState, setState } = useEditorStore
afterEach(() => {
  endCoOperating()
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovToken: null })
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

const outputsOf = (outputs: object[]) => parseShowState({ outputs })
const controlOf = (you: 'host' | 'viewer') => ({
  coOp: true,
  onlyMe: true,
  host: { name: 'First' },
  you,
  driving: false,
})
function startSecondMachine(): void {
  startConsole()
  Object.assign(globalThis.desktopAPI!, {
    fs: new FakeHostFiles().fs,
    getUserDataPath: async () => '/data',
    getDocumentsPath: async () => '/home',
    recording: { getHostname: async () => 'Second' },
  })
}

it('goes on with the paired screens that the former host had on, and leaves the others alone', async () => {
  startSecondMachine()
  vi.spyOn(consolePorts.audience, 'arm').mockImplementation(armAudienceDestination)
  const service = await startLiveSession()
  const screens = [service.pairScreen('Foyer').device, service.pairScreen('Nursery').device]
  const destinations = screens.map(({ deviceId, screenName: label }) => {
    return { id: label, label, kind: 'ov-device' as const, status: 'not-armed' as const, opts: { deviceId } }
  })
  const outputs = destinations.map((one) => ({ ...one, status: one.id === 'Foyer' ? 'armed' : 'not-armed' }))
  const { id: sessionId } = getState().ovSession!
  setState({
    ovcWorkspace: { ...getState().ovcWorkspace!, destinations },
    ovCoOp: freshCoOp({ sessionId, channel: 'co-op', control: controlOf('viewer'), mirror: outputsOf(outputs) }),
  })
  await ovBecomeHost()
  await vi.waitFor(() => expect(screens.map((screen) => screen.sessionId)).toEqual([sessionId, undefined]))
})

it('shows no fault on a machine that learns by a refusal that another one is host', async () => {
  startSecondMachine()
  onCoOperatorRefusal(takeControlRefusal)
  const service = await startLiveSession()
  const { id: sessionId } = getState().ovSession!
  setState({ ovCoOp: freshCoOp({ sessionId, channel: 'co-op', control: controlOf('host') }) })
  await ovcLoadActivePresentation(deckOf({ one: {}, two: {} }))
  const press = async (slideId: string) => {
    await ovcActivateSlide(slideId)
    await advanceSessionToSlide(getState().ovcLiveSlide!, {})
  }
  service.trouble.failing.set(/snapshot$/, 503)
  await press('one')
  expect(getState().ovError).toContain('behind')
  service.trouble.failing.clear()
  Object.assign(service.session(), {
    publisherKey: 'other',
    control: { host: { controllerId: 'other' }, onlyMe: true },
  })
  await press('two')
  expect(getState()).toMatchObject({ ovError: null, ovCoOp: { control: { you: 'viewer' } } })
})
