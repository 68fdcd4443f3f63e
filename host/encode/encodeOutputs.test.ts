import { execFileSync, spawn } from 'node:child_process'
import { mkdtempSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { createServer, type AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import type { Writable } from 'node:stream'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import type { RecordingAnswer } from '../../bridge/areas/outputs.ts'
import { desktopApi } from '../../bridge/contract.ts'
import { startOutputs } from '../orvane/outputsFixture.ts'
import { buildEncodeArgs } from './encodeArguments.ts'
import { FfmpegFeed } from './ffmpegFeed.ts'

const api = desktopApi.orvanePopout
const small = { width: 64, height: 64, fps: 10 }
const probe = (path: string) =>
  execFileSync('ffprobe', ['-v', 'error', '-show_entries', 'stream=codec_name,color_space', '-of', 'csv=p=0', path], {
    encoding: 'utf8',
    stdio: 'pipe',
  })

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => vi.restoreAllMocks())

it.each([
  [{}, 'h264'],
  [{ videoCodec: 'hevc' }, 'hevc'],
  [{ container: 'mov', videoCodec: 'prores', proresProfile: '4444' }, 'prores'],
])(
  'records %j beside a take of the same name, and finishes it when the program ends',
  async (kind, codec) => {
    const { ask, folder, host, editor, shell } = await startOutputs()
    const filePath = join(folder, 'Take.mp4')
    writeFileSync(filePath, 'the first take')
    const start = () =>
      ask<RecordingAnswer>(api.startRecord, { destinationId: 'a', opts: { ...small, ...kind, filePath } })
    const [first, again] = await Promise.all([start(), start()])
    expect([first.filePath, again.alreadyOpen]).toEqual([join(folder, 'Take 2.mp4'), true])
    await new Promise((resolve) => setTimeout(resolve, 500))
    expect((await start()).startedAtMs).toBe(first.startedAtMs)
    expect(await editor.close()).toBe(false)
    expect(shell.asked).toMatchObject([{ message: 'A recording is running.' }])
    await host.quit()
    expect(readFileSync(filePath, 'utf8')).toBe('the first take')
    expect(probe(first.filePath)).toMatch(new RegExp(`^${codec},bt709[^]*aac`))
  },
  60_000,
)

it('keeps a take that can be played at any moment of it', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-take-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  const path = join(folder, 'take.mp4')
  const values = buildEncodeArgs({ ...small, encoder: 'libx264', target: { kind: 'file', path } })
  const child = spawn('ffmpeg', values, { stdio: ['pipe', 'ignore', 'ignore', 'pipe'] })
  onTestFinished(() => void child.kill('SIGKILL'))
  for (const pipe of child.stdio) pipe?.on('error', () => {})
  const [picture, second] = [Buffer.alloc(64 * 64 * 4), Buffer.alloc(48_000 * 2 * 4)]
  for (let at = 0; at < 12; at++) {
    for (let frame = 0; frame < small.fps; frame++) child.stdin!.write(picture)
    ;(child.stdio[3] as Writable).write(second)
  }
  await vi.waitFor(() => expect(probe(path)).toMatch(/h264[^]*aac/), 30_000)
}, 60_000)

it.each([
  [{ videoCodec: 'prores', proresProfile: '422' }, 'ProRes needs a MOV container.'],
  [{ videoCodec: 'prores', container: 'mov' }, 'Choose a ProRes profile.'],
  [{ container: 'hls' }, 'Choose MP4 or MOV'],
  [{ filePath: '/etc/take.mp4' }, 'Access denied'],
  [{ filePath: 'take.mp4' }, 'Access denied'],
])('refuses to record %j', async (wrong, message) => {
  const { ask, folder, shell } = await startOutputs()
  const opts = { ...small, filePath: join(folder, 'takes/Take.mp4'), ...wrong }
  await expect(ask(api.startRecord, { destinationId: 'a', opts })).rejects.toThrow(message)
  expect([shell.windows().length, readdirSync(folder).includes('takes')]).toEqual([1, false])
})

it('tells why a stream ended, and lets its key reach no window, log or file', async () => {
  const { ask, folder, editor, pushed, shell } = await startOutputs()
  const refusing = createServer((socket) => socket.destroy()).listen(0, '127.0.0.1')
  onTestFinished(() => void refusing.close())
  const stream = (url: string) =>
    ask(api.startRtmp, { destinationId: 'a', opts: { ...small, url, streamKeyRef: 'ref' } })
  await expect(stream('rtmp://127.0.0.1/live')).rejects.toThrow('Stream key not set')
  await ask(desktopApi.streamKeys.set, { ref: 'ref', key: 'very-secret-key' })
  await expect(stream(folder)).rejects.toThrow('must begin with rtmp://')
  await stream(`rtmp://127.0.0.1:${(refusing.address() as AddressInfo).port}/live///`)
  await vi.waitFor(() => expect(pushed(api.onEncoderStopped)).toHaveLength(1), 30_000)
  expect(pushed(api.onEncoderStopped)).toEqual([{ destinationId: 'a', reason: expect.stringContaining('/live/••••') }])
  expect(shell.windows()).toHaveLength(1)
  const seen = [
    Buffer.concat(editor.posted),
    readFileSync(join(folder, 'secrets.json')),
    vi.mocked(console.error).mock.calls,
  ]
  expect(seen.join()).not.toContain('very-secret')
  await ask(desktopApi.streamKeys.clear, { ref: 'ref' })
  expect(await ask(desktopApi.streamKeys.has, { ref: 'ref' })).toBe(false)
}, 60_000)

it('checks the certificate of a secure ingest', () => {
  const values = buildEncodeArgs({
    ...small,
    encoder: 'libx264',
    target: { kind: 'rtmp', url: 'rtmps://a/live/', streamKey: ' key ' },
  })
  expect(values.slice(-5)).toEqual(['-tls_verify', '1', '-f', 'flv', 'rtmps://a/live/key'])
})

it.each([
  ['takes longer than a stream may', 'cat >/dev/null; sleep 4', null],
  ['finds the disk full', 'cat >/dev/null; echo "Error writing trailer: No space left on device" >&2', 'No space left'],
])(
  'waits for an ffmpeg that %s at the end of a file',
  async (_what, script, failure) => {
    const feed = new FfmpegFeed({
      ...small,
      program: 'sh',
      values: ['-c', script],
      hasSound: false,
      filePath: '/none',
      onDied() {},
    })
    const outcome = await feed.stop().then(() => null, String)
    expect(outcome).toEqual(failure && expect.stringContaining(failure))
  },
  60_000,
)
