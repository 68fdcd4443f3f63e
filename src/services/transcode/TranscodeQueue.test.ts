import { expect, it, vi } from 'vitest'
import { holdBusy, isBusy, isBusyExcept, onBusyChange } from '../app/busyGate.ts'
import { classifyVideoProbe, renditionSizeFor } from './renditionPolicy.ts'
import { TranscodeQueue, transcodeLimits, type TranscodeJob } from './TranscodeQueue.ts'

const job = (assetHash: string, more: Partial<TranscodeJob> = {}) =>
  ({ assetHash, destDirAbsPath: '/', fileSizeBytes: 1, estimatedOutputBytes: 1, ...more }) as TranscodeJob
function makeQueue() {
  const log: string[] = []
  const queue = new TranscodeQueue({
    isBusy,
    isBusyForPriority: () => isBusyExcept('live-session'),
    onBusyChange,
    freeDiskSpaceBytes: async (folder) => {
      if (folder === '/silent') throw new Error('no answer')
      return transcodeLimits.freeBytes + 10
    },
    async transcode({ assetHash }) {
      if (assetHash === 'broken') throw new Error('exited')
    },
    onJobDone: (hash) => log.push(hash),
    onJobError: (hash, error) => log.push(`${hash}: ${error.message}`),
    onJobSkipped: (hash, reason) => log.push(`${hash}: ${reason}`),
  })
  return { queue, log }
}

it('holds jobs back for a live session, but for those that came during it, and all for an export', async () => {
  const { queue, log } = makeQueue()
  const [endSession, endExport] = [holdBusy('live-session'), holdBusy('export')]
  for (const one of [job('a'), job('b'), job('c', { priority: true }), job('d', { priority: true })]) queue.enqueue(one)
  await new Promise((resolve) => setTimeout(resolve))
  expect(log).toEqual([])
  endExport()
  await vi.waitFor(() => expect(log).toEqual(['c', 'd']))
  expect(queue.pending).toBe(2)
  endSession()
  await vi.waitFor(() => expect(log).toEqual(['c', 'd', 'a', 'b']))
})

it('goes on after every job that can not be done', async () => {
  const { queue, log } = makeQueue()
  expect(queue.enqueue(job('large', { fileSizeBytes: transcodeLimits.sourceBytes + 1 }))).toBe('source-too-large')
  expect(queue.enqueue(job('long', { durationSec: transcodeLimits.sourceSec + 1 }))).toBe('source-too-long')
  queue.enqueue(job('full', { estimatedOutputBytes: 11 }))
  queue.enqueue(job('broken'))
  queue.enqueue(job('last', { destDirAbsPath: '/silent', fileSizeBytes: transcodeLimits.sourceBytes }))
  await vi.waitFor(() => expect(log.slice(2)).toEqual(['full: insufficient-disk-space', 'broken: exited', 'last']))
})

const played = { extension: '.MP4', videoCodec: 'h264', hasAudio: true, audioCodec: 'aac', width: 2, height: 2 }
it.each([
  [{}, 'conforming'],
  [{ extension: 'webm', videoCodec: 'vp9', audioCodec: 'opus' }, 'conforming'],
  [{ moovAtEnd: true, hasAudio: false, audioCodec: null }, 'needs-remux'],
  [{ moovAtEnd: true, audioCodec: 'ac3' }, 'needs-rendition'],
  [{ videoCodec: 'prores' }, 'needs-rendition'],
  [{ extension: 'avi' }, 'needs-rendition'],
])('takes a clip with %j as %s', (facts, verdict) =>
  expect(classifyVideoProbe({ ...played, duration: 1, ...facts })).toBe(verdict),
)
it.each([
  [3840, 2160, 1920, 1080],
  [2160, 3840, 1080, 1920],
  [3840, 360, 3840, 360],
  [721, 405, 722, 406],
])('makes of %d by %d a rendition of %d by %d', (width, height, ...size) =>
  expect(Object.values(renditionSizeFor({ width, height }))).toEqual(size),
)
