import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { startConsole } from '../../presenting/console/consoleFixture.ts'
import { consolePorts } from '../../presenting/console/index.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { armAudienceDestination } from '../screens/pairedScreens.ts'
import { ovBecomeHost } from './control.ts'
import { endCoOperating, freshCoOp } from './roles.ts'
import { parseShowState } from './showState.ts'

const { getState, setState } = useEditorStore
afterEach(() => {
  endCoOperating()
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovToken: null })
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
})

it('goes on with the paired screens that the former host had on, and leaves the others alone', async () => {
  startConsole()
  Object.assign(globalThis.desktopAPI!, {
    fs: new FakeHostFiles().fs,
    getUserDataPath: async () => '/data',
    getDocumentsPath: async () => '/home',
    recording: { getHostname: async () => 'Second' },
  })
  vi.spyOn(consolePorts.audience, 'arm').mockImplementation(armAudienceDestination)
  const service = await startLiveSession()
  const screens = [service.pairScreen('Foyer').device, service.pairScreen('Nursery').device]
  const destinations = screens.map(({ deviceId, screenName: label }) => {
    return { id: label, label, kind: 'ov-device' as const, status: 'not-armed' as const, opts: { deviceId } }
  })
  const outputs = destinations.map((one) => ({ ...one, status: one.id === 'Foyer' ? 'armed' : 'not-armed' }))
  const { id: sessionId } = getState().ovSession!
  const control = { coOp: true, onlyMe: true, host: { name: 'First' }, you: 'viewer' as const, driving: false }
  setState({
    ovcWorkspace: { ...getState().ovcWorkspace!, destinations },
    ovCoOp: freshCoOp({ sessionId, channel: 'co-op', control, mirror: parseShowState({ outputs }) }),
  })
  await ovBecomeHost()
  await vi.waitFor(() => expect(screens.map((screen) => screen.sessionId)).toEqual([sessionId, undefined]))
})
