import { execFileSync } from 'node:child_process'
import { chmodSync, existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { basename, join } from 'node:path'
import { strFromU8, unzipSync } from 'fflate'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { findFfmpeg } from '../../scripts/findPrograms.mjs'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerRecordingHandlers } from '../ipc/recordingHandlers.ts'
import { startTestService } from '../net/testService.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import type { RecordingDigest } from './digest.ts'
import { extractSpoolSnapshots } from './traceLines.ts'

let folders: ReturnType<typeof startInTestFolder>
beforeEach(() => {
  folders = startInTestFolder()
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  vi.spyOn(console, 'log').mockImplementation(() => {})
})
afterEach(async () => {
  vi.unstubAllEnvs()
  await folders.end()
})
const lines = (...events: object[]) => events.map((event) => `${JSON.stringify(event)}\n`).join('')
const archiveAt = (path: string) => unzipSync(readFileSync(path))

/** As a page streams it: without its length. */
function makeVideo(): Buffer {
  const inputs = '-f lavfi -i color=red:s=64x64:d=1:r=5 -f lavfi -i sine=d=1'
  const values = `-v error ${inputs} -c:v libvpx -c:a libopus -f webm -live 1 pipe:1`.split(' ')
  return execFileSync(findFfmpeg()!, values)
}
const durationOf = (path: string) =>
  Number(execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'format=duration', '-of', 'csv=p=0', path]))

it('makes one archive of a recording, with its pictures, words and digest', async () => {
  // Writes what it was asked, in the place of what it heard.
  const whisper = folders.at('home/whisper')
  writeFileSync(whisper, '#!/bin/sh\ntest -s "$4" && echo "$7 $8" > "$6.txt"\n')
  chmodSync(whisper, 0o755)
  vi.stubEnv('WHISPER_CLI', whisper)
  vi.stubEnv('WHISPER_MODEL', whisper)
  registerRecordingHandlers({ ...folders, shell: new MemoryShell() })
  const { recording } = folders.page
  const picture = await sharp({ create: { width: 1600, height: 10, channels: 3, background: 'red' } })
    .png()
    .toBuffer()
  const dir = await recording.spoolBegin()
  const say = (file: string, text: string) => recording.spoolAppendText(dir, file, text)
  const actions = Array.from({ length: 45 }, (_, index) => ({ type: 'action', name: `a${index}`, t: index * 100 + 45 }))
  const problem = { type: 'console', level: 'error', args: ['Broken', { a: 1 }] }
  await say('trace.jsonl', lines(...actions) + '\n\r\nno event\n')
  await say('trace.jsonl', lines(problem, { type: 'error', message: 'Rare' }, problem))
  await say('trace.jsonl', lines({ type: 'snapshot', reason: 'marker', pngBase64: picture.toString('base64') }))
  await recording.spoolAppendBytes(dir, 'recording.webm', makeVideo())
  await expect(say('../evil', '')).rejects.toThrow('Access denied: unexpected spool file ../evil')
  await expect(recording.spoolAppendText(folders.at('home'), 'meta.json', '')).rejects.toThrow('not a recording spool')

  const request = { dir, metaJson: '{"durationMs":1000}', readme: 'Hello', filename: '../hesk-recording-1 ü.zip' }
  const answer = await recording.spoolFinalize(request)
  expect(answer).toMatchObject({ savedDir: folders.at('downloads'), usedFallback: false })
  expect(basename(answer.zipPath)).toBe('hesk-recording-1__.zip')
  expect(existsSync(dir)).toBe(false)

  const archive = archiveAt(answer.zipPath)
  const names = 'README.txt digest.json meta.json recording.webm snapshots/snap-00049.png trace.jsonl transcript.txt'
  expect(Object.keys(archive).toSorted().join(' ')).toBe(names)
  expect(strFromU8(archive['trace.jsonl']!)).toContain('"pngBase64":"snap-00049.png"')
  writeFileSync(folders.at('a.webm'), archive['recording.webm']!)
  expect(durationOf(folders.at('a.webm'))).toBeCloseTo(1, 0)

  const { recording: told, machineClass } = answer.digest as RecordingDigest
  expect(told).toMatchObject({ durationMs: 1000, sizeBytes: answer.bytes, markerCount: 1, willUpload: true })
  expect(told.transcript).toBe('--output-srt --output-txt')
  expect([told.actions!.length, told.actions![0]]).toEqual([40, '`0.5s` a5'])
  expect(told.consoleErrors).toEqual([
    { message: 'Broken {"a":1}', count: 2 },
    { message: 'Rare', count: 1 },
  ])
  const small = await sharp(Buffer.from(told.markerSnapshots![0]!, 'base64')).metadata()
  expect([small.width, machineClass]).toEqual([800, expect.stringMatching(/ · \d+ cores · \d+ GB$/)])
  expect(JSON.parse(strFromU8(archive['digest.json']!))).toMatchObject({ machineClass, recording: { sizeBytes: 0 } })

  await recording.spoolDiscard({ zipPath: answer.zipPath })
  expect(existsSync(answer.zipPath)).toBe(false)
})

it.each(['home/file/x', 'home/taken'])('saves a recording whatever else fails, also in %s', async (saveDir) => {
  registerRecordingHandlers({ ...folders, shell: new MemoryShell() }, { ffmpeg: null })
  const { recording } = folders.page
  const dir = await recording.spoolBegin()
  await recording.spoolAppendBytes(dir, 'recording.webm', new Uint8Array([1, 2]))
  writeFileSync(folders.at('home/file'), '')
  mkdirSync(folders.at('home/taken/a.zip'), { recursive: true })
  const request = { dir, metaJson: 'none', readme: '', filename: 'a.zip', saveDir: folders.at(saveDir) }
  const closingWarnings = new Set<unknown>()
  vi.mocked(console.warn).mockImplementation(() => void closingWarnings.add(folders.closingWarning()))
  const answer = await recording.spoolFinalize(request)
  expect([...closingWarnings, folders.closingWarning()]).toEqual(['A recording is still being saved.', undefined])
  expect(answer).toMatchObject({ savedDir: folders.at('downloads'), usedFallback: true, digest: null })
  expect(archiveAt(answer.zipPath)['recording.webm']).toHaveLength(2)
})

it('takes pictures out of a trace once, and leaves all else as it was', async () => {
  const dir = folders.at('spool')
  mkdirSync(dir)
  const trace = join(dir, 'trace.jsonl')
  const separator = JSON.stringify({ type: 'action', name: 'a\u2028b' })
  const odd = JSON.stringify({ type: 'snapshot', pngBase64: 'abcde' })
  writeFileSync(trace, `\n${separator}\r\n${odd}\n${lines({ type: 'snapshot', pngBase64: 'AAAA' })}`)
  const expected = `${separator}\n${odd}\n${lines({ type: 'snapshot', pngBase64: 'snap-00002.png' })}`
  for (const _turn of [1, 2]) {
    await extractSpoolSnapshots(dir)
    expect(readFileSync(trace, 'utf8')).toBe(expected)
    expect(readdirSync(join(dir, 'snapshots'))).toEqual(['snap-00002.png'])
  }
  writeFileSync(trace, ' \n\n')
  await extractSpoolSnapshots(dir)
  expect(readFileSync(trace, 'utf8')).toBe(' \n\n')
})

it('sends recordings to the storage service, again when it stumbles', async () => {
  const statuses = [503, 503, 403, 200]
  const { send } = await startTestService((request, response) => {
    request.resume().on('end', () => response.writeHead(statuses.shift()!).end('Why'))
  })
  registerRecordingHandlers({ ...folders, shell: new MemoryShell() }, { send })
  const { recording } = folders.page
  const zipPath = folders.at('home/hesk-recording-1.zip')
  writeFileSync(zipPath, Buffer.alloc(500_000))
  const percents: unknown[] = []
  recording.onUploadProgress(({ uploadId, percent }) => percents.push([uploadId, percent]))
  const upload = (url = 'https://bucket.s3.amazonaws.com/a', path = zipPath, sizeBytes = 500_000) =>
    recording.uploadRecording({ zipPath: path, url, sizeBytes, contentType: 'application/zip', uploadId: 'u' })

  expect(await upload()).toEqual({ ok: false, status: 503, attempts: 2, error: 'S3 503: Why' })
  expect(await upload()).toEqual({ ok: false, status: 403, attempts: 1, error: 'S3 403: Why' })
  percents.length = 0
  expect(await upload()).toEqual({ ok: true, status: 200, attempts: 1 })
  expect(percents.at(-1)).toEqual(['u', 100])
  expect(new Set(percents.map(String)).size).toBe(percents.length)
  // Else the service would wait for the rest.
  expect(await upload(undefined, undefined, 600_000)).toMatchObject({ ok: false, attempts: 2 })

  const foreign = 'Access denied: upload URL is not an S3 destination'
  await expect(upload('http://bucket.s3.amazonaws.com/a')).rejects.toThrow(foreign)
  await expect(upload('https://evilamazonaws.com/a')).rejects.toThrow(foreign)
  await expect(upload('bucket')).rejects.toThrow('Access denied: malformed upload URL')
  await expect(upload(undefined, folders.at('home/taxes.zip'))).rejects.toThrow('Access denied: not a recording zip')
})
