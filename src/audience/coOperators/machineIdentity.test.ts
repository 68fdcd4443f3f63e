import { afterEach, expect, it, vi } from 'vitest'
import { writeLiveSessionPointer, type LiveSessionPointer } from '../../services/orvane/livePointer.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'

afterEach(() => vi.unstubAllGlobals())

const switchOn = (host: FakeHostFiles) =>
  vi.stubGlobal('desktopAPI', {
    fs: host.fs,
    getUserDataPath: async () => '/data',
    recording: { getHostname: async () => 'Media.local' },
  })
async function identityOf(host: FakeHostFiles) {
  switchOn(host)
  vi.resetModules()
  const { machineIdentity } = await import('./machineIdentity.ts')
  const [first, second] = await Promise.all([machineIdentity(), machineIdentity()])
  expect(second).toEqual(first)
  return first
}

it('keeps one id for a computer, and another for its twin of the same name', async () => {
  const [one, twin] = [new FakeHostFiles(), new FakeHostFiles()]
  const { controllerId, name } = await identityOf(one)
  expect(name).toBe('Media')
  expect((await identityOf(one)).controllerId).toBe(controllerId)
  expect((await identityOf(twin)).controllerId).not.toBe(controllerId)
})

it('stays the host of a session that began before ids were kept', async () => {
  const host = new FakeHostFiles()
  switchOn(host)
  await writeLiveSessionPointer({ sessionId: 's' } as LiveSessionPointer)
  // Of "Media.local /data", as the service has it.
  expect((await identityOf(host)).controllerId).toBe('bff54dfb25e072e0625bf601')
})
