import { execFileSync } from 'node:child_process'
import { mkdirSync, readFileSync, readdirSync, symlinkSync, writeFileSync } from 'node:fs'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerMediaHandlers } from '../ipc/mediaHandlers.ts'
import { shippedProgram } from './programs.ts'
import { buildRenditionTranscodeArgs, buildTranscodeArgs, buildTvBakeArgs } from './renditionArguments.ts'

let host: ReturnType<typeof startInTestFolder>
let source: string
const work = (name: string) => host.at('home', '100% work', name)
beforeEach(() => {
  host = startInTestFolder()
  registerMediaHandlers(host)
  mkdirSync(work(''))
  vi.spyOn(console, 'error').mockImplementation(() => {})
  source = work('source.mov')
  // Red on the left, blue on the right, with odd sides and sound that no browser plays.
  const picture = 'color=blue:s=90x50:r=10:d=2,drawbox=w=45:h=50:c=red:t=fill,scale=91:51'
  const input = ['-f', 'lavfi', '-i', picture, '-f', 'lavfi', '-i', 'sine=d=2']
  execFileSync('ffmpeg', ['-v', 'error', ...input, '-c:v', 'qtrle', '-c:a', 'pcm_s16le', source])
})
afterEach(() => host.end())

const box = { width: 64, height: 64, fps: 10, totalDurationSec: 2 }
async function leftColorAt(path: string, seconds: number): Promise<number[]> {
  await host.page.ffmpeg.still(path, work('frame.png'), seconds)
  const pixels = await sharp(readFileSync(work('frame.png')))
    .extract({ left: 4, top: 10, width: 1, height: 1 })
    .raw()
    .toBuffer()
  return Array.from(pixels.subarray(0, 3), (value) => Math.round(value / 128))
}

it.each([
  ['transcode', {}, { width: 64, height: 64, codec: 'h264', audioCodec: 'aac' }],
  ['transcode', { codec: 'hevc', maxBitrate: '1M' }, { codec: 'hevc' }],
  ['transcodeRendition', {}, { width: 64, height: 36, codec: 'h264', pixFmt: 'yuv420p', audioCodec: 'aac' }],
  ['transcodePhoneRendition', {}, { width: 64, height: 36, hasAudio: false }],
] as const)('%s %j makes a film that starts at once', async (member, more, facts) => {
  const outputPath = work('made/film.mp4')
  await host.page.ffmpeg[member]({ inputPath: source, outputPath, ...box, ...more })
  expect(await host.page.ffmpeg.probe(outputPath)).toMatchObject({ ...facts, moovAtEnd: false })
})

it('burns a trim, a speed, a flip and a fade in, and counts progress by the film that comes out', async () => {
  const { transcodeTvBake, onTranscodeTvBakeProgress, probe } = host.page.ffmpeg
  const outputPath = work('baked.mp4')
  const percents: number[] = []
  onTranscodeTvBakeProgress((percent, path) => path === outputPath && percents.push(percent))
  const edit = { startTime: 1, endTime: 1.5, playbackRate: 0.5, flipX: true, fadeIn: 0.3 }
  await transcodeTvBake({ inputPath: source, outputPath, ...box, edit })
  expect((await probe(outputPath)).duration).toBeCloseTo(1, 0)
  expect(await leftColorAt(source, 0)).toEqual([2, 0, 0])
  expect(await leftColorAt(outputPath, 0)).toEqual([0, 0, 0])
  expect(await leftColorAt(outputPath, 0.6)).toEqual([0, 0, 2])
  expect(Math.max(...percents)).toBeGreaterThan(80)
})

it('moves the index to the front, and cuts a small silent preview', async () => {
  const { remuxFaststart, preview, probe } = host.page.ffmpeg
  const late = work('late.mp4')
  execFileSync('ffmpeg', ['-v', 'error', '-f', 'lavfi', '-i', 'color=s=32x32:r=5:d=1', '-c:v', 'mpeg4', late])
  expect((await probe(late)).moovAtEnd).toBe(true)
  await remuxFaststart({ inputPath: late, outputPath: work('early.mp4') })
  expect(await probe(work('early.mp4'))).toMatchObject({ codec: 'mpeg4', moovAtEnd: false })
  await preview({ inputPath: source, outputPath: work('small.webm'), offset: 1, duration: 0.4, fps: 5 })
  expect(await probe(work('small.webm'))).toMatchObject({ codec: 'vp9', width: 640, height: 360, hasAudio: false })
})

it('draws pictures of a clip in the format that their names say', async () => {
  const { thumbnail, still, filmstrip, waveform } = host.page.ffmpeg
  await Promise.all([
    thumbnail(source, work('a.webp'), 1),
    still(source, work('b.jpg'), 1),
    filmstrip(source, work('c.jpg'), 2, 4, 20, 10),
    waveform(source, work('d.png'), 100, 20, '#ff8800@0.5'),
  ])
  const facts = await Promise.all(['a.webp', 'b.jpg', 'c.jpg', 'd.png'].map((name) => sharp(work(name)).metadata()))
  expect(facts.map(({ format, width }) => `${format} ${width}`)).toEqual(['webp 480', 'jpeg 91', 'jpeg 80', 'png 100'])
})

it('leaves nothing behind when a job fails or the program ends, and never touches the source', async () => {
  const { transcodeRendition, still, waveform } = host.page.ffmpeg
  const before = readFileSync(source)
  const job = { inputPath: source, outputPath: work('film.mp4'), ...box }
  await expect(transcodeRendition({ ...job, outputPath: source })).rejects.toThrow('its own source')
  await expect(transcodeRendition({ ...job, outputPath: host.at('out.mp4') })).rejects.toThrow('Access denied')
  await expect(transcodeRendition({ ...job, inputPath: work('none.mov') })).rejects.toThrow(
    /^ffmpeg rendition transcode exited with code \d+\n.*No such file/s,
  )
  await expect(transcodeRendition({ ...job, width: '64,movie=x' as never })).rejects.toThrow('must be numbers')
  await expect(waveform(source, work('d.png'), 10, 10, 'red;amovie=x')).rejects.toThrow('is no colour')
  await expect(still(source, work('late.jpg'), 9)).rejects.toThrow('ffmpeg still failed:')
  const endless = transcodeRendition({ ...job, width: 4000, height: 4000, fps: 1000 }).catch(String)
  await vi.waitFor(() => expect(readdirSync(work(''))).toHaveLength(2))
  await host.shutDown()
  expect(await endless).toContain('it was ended')
  expect(readdirSync(work(''))).toEqual(['source.mov'])
  expect(readFileSync(source).equals(before)).toBe(true)
})

const paths = { inputPath: 'in', outputPath: 'out', width: 1280, height: 720, fps: 29.97 }
it.each([
  [buildRenditionTranscodeArgs('x', paths), /-b:v 2000k .* -g 60 .* -c:a aac/],
  [buildRenditionTranscodeArgs('x', { ...paths, width: 1080, height: 1920, hasAudio: false }), /-b:v 5000k .* -an/],
  [buildTranscodeArgs('x', { ...paths, maxBitrate: '8M' }), /-b:v 8000k -maxrate 9600k -bufsize 16000k/],
  [buildTvBakeArgs('x', { ...paths, edit: { endTime: 3, fadeOut: 5 } }), /fade=t=out:st=0.000:d=3.000/],
  [
    buildTvBakeArgs('x', { ...paths, edit: { startTime: 0.01, playbackRate: -1, fadeOut: 2 } }),
    /^(?!.*(-ss|-t |setpts|atempo|fade))/,
  ],
])('chooses rates and edits %#', (values, pattern) => expect(values.join(' ')).toMatch(pattern))

it.each([
  ['  configuration: --enable-shared', true],
  ['configuration: --enable-gplv3', false],
  ['ffmpeg version 7', false],
])('takes a shipped build that says "%s": %s', (version, isTaken) => {
  vi.spyOn(console, 'log').mockImplementation(() => {})
  writeFileSync(work('ffmpeg'), `#!/bin/sh\necho "${version}"\n`, { mode: 0o755 })
  expect(shippedProgram('ffmpeg', work(''))).toBe(isTaken ? work('ffmpeg') : null)
})

it("draws no picture of a private film that a project's clip only points at", async () => {
  execFileSync('ffmpeg', [
    '-v',
    'error',
    '-i',
    source,
    '-c:v',
    'mpeg2video',
    '-r',
    '25',
    '-an',
    host.at('home/private.ts'),
  ])
  mkdirSync(work('assets'))
  const playlist =
    '#EXTM3U\n#EXT-X-TARGETDURATION:2\n#EXT-X-MEDIA-SEQUENCE:0\n#EXTINF:2,\n../../private.ts\n#EXT-X-ENDLIST\n'
  writeFileSync(work('assets/list.mp4'), playlist)
  symlinkSync(host.at('home/private.ts'), work('assets/link.mp4'))
  await host.page.ffmpeg.still(host.at('home/private.ts'), work('own.jpg'), 0)
  for (const name of ['assets/list.mp4', 'assets/link.mp4']) {
    await expect(host.page.ffmpeg.still(work(name), work('frame.jpg'), 0), name).rejects.toThrow()
    await expect(host.page.ffmpeg.probe(work(name)), name).rejects.toThrow()
  }
})
