import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { rendererPorts } from '../../renderer/ports.ts'
import { toastService } from '../../services/app/toastService.ts'
import { recordUserAction } from '../../services/app/userActions.ts'
import { fileBugReport } from './fileBugReport.ts'
import { createJsonlBatcher } from './jsonlBatcher.ts'
import { readLastBugReport } from './lastBugReport.ts'
import { SessionRecorder } from './SessionRecorder.ts'

const files = new Map<string, string>()
const calls: string[] = []
const finalize = vi.fn()
const recording = {
  spoolBegin: async () => '/spool',
  spoolAppendText: async (_dir: string, file: string, text: string) =>
    void files.set(file, (files.get(file) ?? '') + text),
  spoolFinalize: finalize,
  spoolDiscard: async ({ dir }: { dir?: string }) => void calls.push(`discard ${dir}`),
  getHostname: async () => 'booth',
  onUploadProgress: () => () => void calls.push('progress ended'),
  uploadRecording: async () => ({ ok: false, error: 'Line dropped' }),
}
beforeEach(() => {
  files.clear()
  calls.length = 0
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, recording, getDocumentsPath: async () => '/home/ann/Documents' })
  for (const name of ['warn', 'error', 'log'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  // What only a page has: the recording goes on without it.
  vi.stubGlobal(
    'PerformanceObserver',
    class {
      observe = () => {}
      disconnect = () => {}
    },
  )
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('writes events in batches, in their order, also after a write that failed', async () => {
  vi.useFakeTimers()
  const written: string[] = []
  const write = async (text: string) => {
    if (text.startsWith('0')) throw new Error('disk full')
    written.push(text)
  }
  const batcher = createJsonlBatcher(write, { maxLines: 2 })
  for (const value of [0, 1, 2, 3, 4]) batcher.push(value)
  await vi.advanceTimersByTimeAsync(999)
  expect(written).toEqual(['2\n3\n'])
  await vi.advanceTimersByTimeAsync(1)
  expect(written).toEqual(['2\n3\n', '4\n'])
  batcher.push(5)
  await batcher.drain()
  expect(written.at(-1)).toBe('5\n')
})

it('keeps a session on the disk, and leaves nothing behind when it can not be finished', async () => {
  const answer = { zipPath: '/home/ann/a.zip', bytes: 5, savedDir: '/home/ann', usedFallback: true, digest: null }
  finalize.mockResolvedValueOnce(answer).mockRejectedValueOnce(new Error('disk full'))
  const notes: string[] = []
  const end = toastService.subscribe(({ message }) => void notes.push(message))
  const recorder = new SessionRecorder()
  const record = async () => {
    await recorder.start({ withVideo: false })
    recordUserAction('slide.add')
    rendererPorts.health.record('render.slow', { ms: 90 })
    return recorder.stop()
  }
  expect(await record()).toMatchObject({ kind: 'file', zipPath: '/home/ann/a.zip', traceEventCount: 3 })
  expect(files.get('trace.jsonl')).toContain('"name":"slide.add"')
  expect(files.get('trace.jsonl')).toContain('"name":"engine:render.slow","args":{"ms":90}')
  expect(finalize.mock.calls[0]![0]).toMatchObject({
    filename: expect.stringMatching(/^hesk-recording-[\dTZ-]+\.zip$/),
  })
  expect(notes).toEqual(["Recording folder wasn't writable — saved to /home/ann instead"])
  expect(await record()).toBeNull()
  expect([recorder.getStatus(), ...calls]).toEqual(['idle', 'discard /spool'])
  end()
})

it('files a report although its recording could not follow', async () => {
  const stored = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  })
  const sent: Record<string, unknown>[] = []
  vi.stubGlobal('fetch', async (address: string, { body }: { body: string }) => {
    sent.push(JSON.parse(body) as Record<string, unknown>)
    const issue = { id: 'r', reportDate: 'd', issueNumber: 7, issueUrl: 'https://issues.example/7' }
    return Response.json(address.endsWith('presign-recording') ? { url: 'u', key: 'k', contentType: 'c' } : issue)
  })
  const attached = {
    filename: 'a.zip',
    zipPath: '/a.zip',
    sizeBytes: 5,
    digest: { markerCount: 1 },
    machineClass: 'x64',
  }
  const input = { message: 'Black', screenshotDataUrl: null, recording: attached, onUpload: () => {} }
  expect(await fileBugReport({ ...input, uploadsRecording: true })).toMatchObject({
    issueNumber: 7,
    recordingUploaded: false,
    uploadError: 'Line dropped',
  })
  expect(sent[0]).toMatchObject({
    message: 'Black',
    machineClass: 'x64',
    recording: { markerCount: 1, willUpload: true },
  })
  expect(sent[0]).not.toHaveProperty('screenshotDataUrl')
  expect(readLastBugReport()).toMatchObject({ issueNumber: 7, recordingUploaded: false })
  expect(calls).toEqual(['progress ended'])
})
