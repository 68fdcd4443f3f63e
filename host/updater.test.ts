import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, expect, it, onTestFinished, vi } from 'vitest'
import type { UpdateState } from '../bridge/areas/app.ts'
import { startInTestFolder } from './files/testFolders.ts'
import { releaseNotesToPlainText, truncate } from './releaseNotes.ts'
import { getUpdateChannel, initAutoUpdater, type UpdateFacility } from './updater.ts'
import { nextUpdateState, type UpdateEvent } from './updateState.ts'

afterEach(() => vi.restoreAllMocks())

const downloading: UpdateState = { status: 'downloading', updateVersion: '2.0.0', notes: 'New' }
const ready: UpdateState = { status: 'ready', updateVersion: '2.0.0', notes: 'New' }
it.each<[UpdateState, UpdateEvent, UpdateState]>([
  [{ status: 'error', error: 'x' }, { kind: 'checking' }, { status: 'checking' }],
  [{ status: 'checking' }, { kind: 'available', version: '2.0.0', notes: '**New**' }, downloading],
  [downloading, { kind: 'progress', percent: 33.4 }, { ...downloading, percent: 33 }],
  [downloading, { kind: 'none' }, { status: 'idle' }],
  [downloading, { kind: 'downloaded', version: '2.0.0' }, ready],
  [downloading, { kind: 'error', message: 'offline' }, { status: 'error', error: 'offline' }],
  [ready, { kind: 'checking' }, ready],
  [ready, { kind: 'error', message: 'offline' }, ready],
  [ready, { kind: 'available', version: '2.0.0' }, ready],
  [ready, { kind: 'available', version: '2.1.0' }, { status: 'downloading', updateVersion: '2.1.0' }],
])('from %j, %j leads to %j', (state, event, expected) => {
  expect(nextUpdateState(state, event)).toEqual(expected)
})

it('turns release notes into plain text of a fair length', () => {
  expect(releaseNotesToPlainText('## News\r\n\n\n- a **bold** [link](http://x.y) `code`  ')).toBe(
    'News\n\n• a bold link code',
  )
  expect(releaseNotesToPlainText([{ note: ' one ' }, { note: '' }, { note: 'two' }])).toBe('one\n\ntwo')
  const blankAt = (position: number) => `${'x'.repeat(position)} ${'x'.repeat(1599 - position)}`
  expect([1200, 500].map((position) => truncate(blankAt(position), 1500).length)).toEqual([1201, 1500])
})

it('reads any damaged or unknown channel as the stable one', () => {
  const folders = startInTestFolder()
  const channels = ['{"channel":"beta"}', '{"channel":"Beta"}', 'broken'].map((text) => {
    writeFileSync(folders.at('update-settings.json'), text)
    return getUpdateChannel(folders.at())
  })
  expect([...channels, getUpdateChannel(join(folders.at(), 'missing'))]).toEqual(['beta', 'latest', 'latest', 'latest'])
  return folders.end()
})

function startUpdater(facility: UpdateFacility | null) {
  const folders = startInTestFolder()
  const closings: (() => unknown)[] = []
  const leave = vi.fn(async () => {
    for (const close of closings) await close()
    return true
  })
  const atShutdown = (_step: string, close: () => unknown) => void closings.push(close)
  initAutoUpdater(
    { ...folders, userDataFolder: folders.at('data'), mainWindow: () => null, atShutdown, leave },
    facility,
  )
  onTestFinished(() => folders.end())
  return { page: folders.page, leave }
}

it('never looks for updates of a program that runs from its source', async () => {
  const { page } = startUpdater(null)
  const { version, ...state } = await page.updater.getState()
  expect(state).toEqual({ channel: 'latest', updatesAvailable: false, update: { status: 'idle' } })
  expect(await page.updater.checkNow()).toEqual({ available: false, version })
  await page.updater.setChannel('beta')
  expect((await page.updater.getState()).channel).toBe('beta')
})

it('installs a finished download only after everything else has ended', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  let raise = (_event: UpdateEvent): void => {}
  const facility = {
    start: (_log: unknown, onEvent: typeof raise) => (raise = onEvent),
    useChannel: vi.fn<UpdateFacility['useChannel']>(),
    check: vi.fn<UpdateFacility['check']>(async () => Promise.reject(new Error('offline'))),
    install: vi.fn<UpdateFacility['install']>(async () => {}),
  } satisfies UpdateFacility
  const { page, leave } = startUpdater(facility)
  await page.updater.restartAndInstall()
  expect(leave).not.toHaveBeenCalled()
  await page.updater.setChannel('beta')
  expect(facility.useChannel.mock.calls.at(-1)).toEqual(['beta', { allowDowngrade: false }])
  await expect(page.updater.checkNow()).rejects.toThrow('offline')
  raise({ kind: 'downloaded', version: '2.0.0' })
  await page.updater.restartAndInstall()
  expect(facility.install.mock.calls).toEqual([[{ restart: true }]])
})
