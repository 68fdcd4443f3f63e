import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { FakeHostFiles } from '../projectFolder/storage/fakeHostFiles.ts'
import type { Schedule } from './schedules.ts'

beforeEach(() => {
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {} })
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: new FakeHostFiles().fs,
    getDocumentsPath: async () => '/d',
  })
})
afterEach(() => vi.unstubAllGlobals())

/** Each window has modules of its own. */
async function openWindow() {
  vi.resetModules()
  return import('./scheduleStore.ts')
}

it('plays what a second window saves', async () => {
  const [main, second] = [await openWindow(), await openWindow()]
  const changed = vi.fn<() => void>()
  main.subscribeSchedules(changed)
  expect(await main.loadScheduleRegistry()).toEqual([])
  await second.saveSchedule({ id: 'a', name: 'Early service' } as Schedule)
  await vi.waitFor(() => expect(changed).toHaveBeenCalled())
  expect(await main.loadScheduleRegistry()).toMatchObject([{ id: 'a' }])
})
