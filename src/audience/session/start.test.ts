import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { startConsole } from '../../presenting/console/consoleFixture.ts'
import { serviceLimits } from '../../services/orvane/client/index.ts'
import { readLiveSessionPointer } from '../../services/orvane/livePointer.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { endCoOperating } from '../coOperators/roles.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { stopSessionServices } from './connection.ts'
import { ovEndSession, rememberSession } from './lifecycle.ts'
import { ovReconcileLaunchSession, ovStartSession } from './start.ts'

vi.mock('../../services/account/index.ts', async (load) => ({
  ...(await load<object>()),
  getSignedInUser: () => ({ email: 'media@church.example' }),
}))

const { getState, setState } = useEditorStore
afterEach(() => {
  stopSessionServices()
  endCoOperating()
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovError: null, ovToken: null })
  vi.unstubAllGlobals()
})

async function startHostedSession() {
  startConsole()
  vi.stubGlobal(
    'WebSocket',
    class SilentSocket {
      close() {}
    },
  )
  Object.assign(globalThis.desktopAPI!, {
    fs: new FakeHostFiles().fs,
    getUserDataPath: async () => '/data',
    getDocumentsPath: async () => '/home',
    recording: { getHostname: async () => 'Desk' },
  })
  return startLiveSession()
}
async function endWithoutNetwork() {
  const service = await startHostedSession()
  service.trouble.failing.set(/POST .*\/end$/, 503)
  await ovEndSession()
  expect(getState()).toMatchObject({ ovStatus: 'error', ovSession: { status: 'ended' } })
  expect(service.session().record.status).toBe('live')
  service.trouble.failing.clear()
  return service
}

it('ends a session for the phones once the service is back', async () => {
  const service = await endWithoutNetwork()
  await ovReconcileLaunchSession()
  expect(service.session().record.status).toBe('ended')
  expect(getState()).toMatchObject({ ovStatus: 'idle', ovError: null })
  expect(await readLiveSessionPointer()).toBeNull()
  const callsTo = (path: string) => service.callsTo(`/sessions/${service.session().id}/${path}`)
  await vi.waitFor(() => expect(['record', 'form-submissions'].map((path) => callsTo(path).length)).toEqual([1, 1]))
})

it('leaves a session alone that another machine has carried on meanwhile', async () => {
  const service = await endWithoutNetwork()
  service.session().control.host = { controllerId: 'second', name: 'Second' }
  await ovReconcileLaunchSession()
  expect(service.session().record.status).toBe('live')
  expect(await readLiveSessionPointer()).toBeNull()
})

it('goes on with the session that a crash cut off when "Go Live" is pressed, also if the network comes later', async () => {
  const service = await startHostedSession()
  const { id } = getState().ovSession!
  await rememberSession('broadcasting')
  setState({ ovSession: null, ovStatus: 'idle', ovBroadcasting: false })
  const mend = service.hang()
  serviceLimits.callMs = 50
  await ovStartSession()
  expect(getState().ovStatus).toBe('error')
  serviceLimits.callMs = 10_000
  mend()
  await ovStartSession()
  expect(getState()).toMatchObject({ ovStatus: 'live', ovBroadcasting: true, ovSession: { id } })
  expect(service.sessions.size).toBe(1)
})
