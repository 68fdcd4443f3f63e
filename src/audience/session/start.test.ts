import { afterEach, expect, it, vi } from 'vitest'
import { initialAudienceSession } from '../../hooks/editorStore/audienceSlice.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { startConsole } from '../../presenting/console/consoleFixture.ts'
import { readLiveSessionPointer } from '../../services/orvane/livePointer.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { startLiveSession } from '../../../tests/services/audience/liveSession.ts'
import { ovEndSession } from './lifecycle.ts'
import { ovReconcileLaunchSession } from './start.ts'

vi.mock('../../services/account/index.ts', async (load) => ({
  ...(await load<object>()),
  getSignedInUser: () => ({ email: 'media@church.example' }),
}))

const { getState, setState } = useEditorStore
afterEach(() => {
  setState({ ...initialAudienceSession(), ovSession: null, ovStatus: 'idle', ovError: null, ovToken: null })
  vi.unstubAllGlobals()
})

async function endWithoutNetwork() {
  startConsole()
  Object.assign(globalThis.desktopAPI!, {
    fs: new FakeHostFiles().fs,
    getUserDataPath: async () => '/data',
    getDocumentsPath: async () => '/home',
    recording: { getHostname: async () => 'Desk' },
  })
  const service = await startLiveSession()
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
