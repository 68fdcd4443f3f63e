import { unzipSync } from 'fflate'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache } from '../../services/app/config.ts'
import {
  machineClass,
  operatingSystemName,
  presignRecordingUpload,
  setBugReportEndpoint,
  submitBugReport,
} from './bugReports.ts'
import { captureConsoleToTrace } from './consoleCapture.ts'
import { scrubEvent } from './crashReports.ts'
import { abbreviateHomePath, cacheHomeFolder, getDisplayWorkspaceRoot } from './recordingPlace.ts'
import { buildRecordingZip } from './recordingZip.ts'
import { SessionRecordingTrace } from '../../services/app/SessionRecordingTrace.ts'
import { getRecentUserActions, recordUserAction, setActiveSessionRecorder } from '../../services/app/userActions.ts'
import { setUsageConsent } from './usageConsent.ts'

const stored = new Map<string, string>()
beforeEach(() => {
  stored.clear()
  _resetCache()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  })
})
afterEach(() => vi.unstubAllGlobals())

it('keeps the last twenty actions, and their arguments only in a recording', () => {
  const trace = new SessionRecordingTrace()
  recordUserAction('before')
  trace.start()
  setActiveSessionRecorder(trace)
  for (let index = 0; index < 20; index++) recordUserAction(`a${index}`, { words: 'Amen' })
  setActiveSessionRecorder(null)
  expect(getRecentUserActions()).toHaveLength(20)
  expect(getRecentUserActions()[0]).toBe('a0')
  expect(trace.getTrace()[0]).toMatchObject({ type: 'action', name: 'a0', args: { words: 'Amen' } })
})

it('ignores events outside the session and the second loss of a video', () => {
  const trace = new SessionRecordingTrace()
  trace.push({ type: 'early' })
  trace.start()
  trace.markVideoLost('screen closed')
  trace.markVideoLost('again')
  trace.push({ type: 'in' })
  const meta = trace.finalize({ app: 'Hesk Editor' })
  trace.push({ type: 'late' })
  expect(trace.getCounts()).toEqual({ trace: 1, replay: 0 })
  expect(meta).toMatchObject({
    videoLostReason: 'screen closed',
    videoMimeType: null,
    machine: 'unknown',
    schemaVersion: 1,
  })
})

it('sends no words, paths or addresses, and nothing at all after a no', () => {
  const event = {
    type: undefined,
    exception: { values: [{ type: 'Error', value: 'Can\'t read "Amazing Grace" in /home/anna/Sunday/files/a.hesk' }] },
    request: { url: 'http://hesk.localhost/?token=secret' },
    breadcrumbs: [{ message: 'Amazing Grace' }],
    contexts: { app: { userAction: 'Open https://x.org/?key=secret', editorState: { layerCount: 3 }, extra: 'Grace' } },
  }
  const sent = JSON.stringify(scrubEvent(event))
  expect(sent).not.toMatch(/Grace|anna|Sunday|secret/)
  expect(sent).toContain('"layerCount":3')
  expect(sent).toContain('"consent":"undecided"')
  setUsageConsent(false)
  expect(scrubEvent(event)).toBeNull()
})

it.each([
  ['Mozilla (Macintosh; Linux)', 'macOS'],
  ['Mozilla (X11; Linux)', 'Linux'],
  ['Mozilla (Beos)', 'unknown'],
])('reads the system from "%s"', (agent, name) => expect(operatingSystemName(agent)).toBe(name))

it('files reports at the chosen address and says what the service answered', async () => {
  const calls: { address: string; body: Record<string, unknown> }[] = []
  let status = 200
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    calls.push({ address, body: JSON.parse(body) })
    return new Response('{"id":"7"}', { status })
  })
  setBugReportEndpoint('http://127.0.0.1/api/bug-report//')
  expect(await submitBugReport({ app: 'a', version: '1', channel: 'beta', message: 'm' })).toEqual({ id: '7' })
  await presignRecordingUpload({ reportId: '7', reportDate: 'd', sizeBytes: 9 })
  expect(calls[1]!.address).toBe('http://127.0.0.1/api/bug-report/presign-recording')
  expect(calls[1]!.body.anonymousId).toBe(calls[0]!.body.anonymousId)
  expect(calls[0]!.body.machineClass).toBe(machineClass())
  status = 503
  await expect(submitBugReport({ app: 'a', version: '1', channel: 'beta', message: 'm' })).rejects.toThrow(
    'Bug report failed: 503',
  )
})

it('records the console without disturbing it', () => {
  const printed = vi.spyOn(console, 'info').mockImplementation(() => {})
  const push = vi.fn()
  const stop = captureConsoleToTrace({ push })
  const cycle: Record<string, unknown> = { name: 'c', big: 1n }
  cycle.self = cycle
  console.info('shown', cycle, new Error('lost'))
  stop()
  console.info('after')
  expect(printed).toHaveBeenCalledTimes(2)
  expect(push).toHaveBeenCalledTimes(1)
  expect(push.mock.calls[0]![0].args).toMatchObject([
    'shown',
    { name: 'c', big: '1', self: '<cycle>' },
    { message: 'lost' },
  ])
  printed.mockRestore()
})

it('packs a recording with its pictures as files', async () => {
  const trace = new SessionRecordingTrace()
  trace.start()
  const meta = { ...trace.finalize({ app: 'a' }), startedAtIso: '2024-05-01T10:20:30.456Z', durationMs: 1234 }
  const packed = await buildRecordingZip({
    meta,
    trace: [
      { t: 0, type: 'action' },
      { t: 1, type: 'console' },
      { t: 2, type: 'snapshot', reason: 'marker', pngBase64: btoa('png') },
    ],
    replayEvents: [{ t: 0, type: 4, data: {} }],
    videoBlob: null,
  })
  expect(packed.filename).toBe('hesk-recording-2024-05-01T10-20-30-456Z.zip')
  const files = unzipSync(new Uint8Array(await packed.blob.arrayBuffer()))
  const text = (name: string) => new TextDecoder().decode(files[name])
  expect(Object.keys(files).sort()).toEqual(
    ['README.txt', 'meta.json', 'rrweb.json', 'snapshots/snap-00002.png', 'trace.json'].sort(),
  )
  expect(text('snapshots/snap-00002.png')).toBe('png')
  expect(JSON.parse(text('trace.json'))[2].pngBase64).toBe('snap-00002.png')
  expect(text('README.txt')).toMatch(/Duration: 1\.2s[^]*No video\./)
})

it('shortens the home folder, and not the one of a longer name', async () => {
  stored.set('vty_app_config', '{"libraryPath":"/home/anna/w"}')
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    getDocumentsPath: async () => '/home/ann/Dokumente/',
    fs: { readFile: async () => null },
  })
  await cacheHomeFolder()
  expect(['/home/ann/x', '/home/anna/x', '/home/ann', ''].map(abbreviateHomePath)).toEqual([
    '~/x',
    '/home/anna/x',
    '~',
    '',
  ])
  expect(await getDisplayWorkspaceRoot()).toBe('/home/anna/w')
})
