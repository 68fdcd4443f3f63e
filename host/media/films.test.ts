import { execFileSync } from 'node:child_process'
import { existsSync, mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import sharp from 'sharp'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { CutResolution } from '../../bridge/areas/media.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerMediaHandlers } from '../ipc/mediaHandlers.ts'
import { runFfmpeg } from './ffmpegRunner.ts'
import { atempoChain, estimateHighQualityBitrateKbps, selectH264Level } from './videoArguments.ts'

let host: ReturnType<typeof startInTestFolder>
beforeEach(() => {
  host = startInTestFolder()
  registerMediaHandlers(host)
  mkdirSync(host.at('home', 'work'))
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => host.end())

const size = { width: 64, height: 36, fps: 10 }
const work = (name: string) => host.at('home', 'work', name)
const colors = ['#ff0000', '#00ff00', '#0000ff']
const draw = (path: string, color: string) =>
  sharp({ create: { ...size, channels: 3, background: color } })
    .png()
    .toFile(path)

/** The mean colour of a film at one moment. */
async function colorAt(path: string, seconds: number): Promise<number[]> {
  const frame = ['-v', 'error', '-ss', String(seconds), '-i', path, '-frames:v', '1', '-f', 'image2pipe', '-c:v', 'png']
  const { channels } = await sharp(execFileSync('ffmpeg', [...frame, 'pipe:1'])).stats()
  return channels.slice(0, 3).map(({ mean }) => Math.round(mean / 64))
}

it('joins more parts than it may hold open, with cuts and fades at their times', async () => {
  const { quickExportBakeStill, quickExportFold, onQuickExportProgress } = host.page.ffmpeg
  const percents: number[] = []
  onQuickExportProgress((jobId, percent) => jobId === 'film' && percents.push(percent))
  const baked = colors.map((_color, index) => work(`it's ${index}.mp4`))
  for (const [index, color] of colors.entries()) {
    const framePath = work(`${index}.png`)
    await draw(framePath, color)
    await quickExportBakeStill({ jobId: 'film', ...size, framePath, outputPath: baked[index]!, durationSec: 1 })
  }
  const parts = Array.from({ length: 14 }, (_none, index) => baked[index % 3]!)
  const fade: CutResolution = { kind: 'xfade', name: 'fade', durationSec: 0.2 }
  const cuts = parts.slice(1).map((_part, index): CutResolution => (index ? fade : { kind: 'cut' }))
  const outputPath = host.at('home', 'film.mp4')
  const segmentDurationsSec = parts.map(() => 1)
  await quickExportFold({ jobId: 'film', ...size, segmentPaths: parts, segmentDurationsSec, cuts, outputPath })
  const { duration, hasAudio, width } = await host.page.ffmpeg.probe(outputPath)
  expect([width, hasAudio]).toEqual([64, true])
  expect(duration).toBeCloseTo(14 - 12 * 0.2, 1)
  expect(await colorAt(outputPath, 0.5)).toEqual([4, 0, 0])
  expect(await colorAt(outputPath, 1.5)).toEqual([0, 4, 0])
  expect(await colorAt(outputPath, 10.3)).toEqual([4, 0, 0])
  expect(await colorAt(outputPath, 11.2)).toEqual([0, 4, 0])
  expect(Math.max(...percents)).toBeGreaterThan(50)
})

it('brings clips of any shape, speed and sound to one size and length', async () => {
  const { quickExportBakeClip, probe } = host.page.ffmpeg
  const inputPath = work('tall.mp4')
  const input = ['-f', 'lavfi', '-i', 'color=red:s=36x64:r=25:d=3', '-f', 'lavfi', '-i', 'sine=d=1']
  execFileSync('ffmpeg', ['-v', 'error', ...input, '-c:v', 'mpeg4', '-q:v', '1', '-c:a', 'aac', inputPath])
  const clip = { jobId: 'clip', inputPath, ...size, startSec: 0.5, endSec: 2.5, rate: 2 }
  for (const [hasAudio, fit] of [
    [true, 'cover'],
    [false, 'contain'],
  ] as const) {
    const outputPath = work(`${fit}.mp4`)
    await quickExportBakeClip({ ...clip, outputPath, hasAudio, fit })
    const facts = await probe(outputPath)
    expect(facts).toMatchObject({ width: 64, height: 36, hasAudio: true, fps: 10 })
    expect(facts.duration).toBeCloseTo(1, 0)
    expect((await colorAt(outputPath, 0.5))[0]).toBe(fit === 'cover' ? 4 : 1)
  }
})

it('shows the part of a clip that its slide shows', async () => {
  const inputPath = work('halves.mp4')
  const input = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=10:d=1', '-f', 'lavfi', '-i', 'color=blue:s=64x36:r=10:d=1']
  execFileSync('ffmpeg', [
    '-v',
    'error',
    ...input,
    '-filter_complex',
    'hstack',
    '-c:v',
    'mpeg4',
    '-q:v',
    '1',
    inputPath,
  ])
  const clip = { jobId: 'clip', inputPath, ...size, endSec: 1, hasAudio: false }
  const colorOf = async (name: string, more: object) => {
    await host.page.ffmpeg.quickExportBakeClip({ ...clip, ...more, outputPath: work(name) })
    return colorAt(work(name), 0.5)
  }
  const large = { x: 0, y: 0, width: 2, height: 1 }
  expect(await colorOf('flipped.mp4', { fit: 'cover', box: large, flipX: true })).toEqual([0, 0, 4])
  expect(await colorOf('right.mp4', { fit: 'cover', box: { ...large, x: -1 } })).toEqual([0, 0, 4])
  expect(await colorOf('aligned.mp4', { fit: 'cover', align: { x: 1, y: 0.5 } })).toEqual([0, 0, 4])
})

it('holds a clip where it was cut, with its fades and its volume', async () => {
  const inputPath = work('two colours.mp4')
  const input = ['-f', 'lavfi', '-i', 'color=red:s=64x36:r=10:d=2', '-f', 'lavfi', '-i', 'color=blue:s=64x36:r=10:d=2']
  const join = ['-filter_complex', '[0][1]concat=n=2[v]', '-map', '[v]', '-map', '2:a', '-c:v', 'mpeg4', '-q:v', '1']
  execFileSync('ffmpeg', ['-v', 'error', ...input, '-f', 'lavfi', '-i', 'sine=d=4', ...join, '-c:a', 'aac', inputPath])
  const loudest = (path: string) => {
    const sound = execFileSync('ffmpeg', ['-v', 'error', '-i', path, '-vn', '-f', 's16le', '-ac', '1', 'pipe:1'])
    return Math.max(...new Int16Array(new Uint8Array(sound).buffer))
  }
  const clip = { jobId: 'clip', inputPath, ...size, startSec: 0.5, endSec: 1.5, lengthSec: 3, hasAudio: true }
  const [held, faded] = [work('held.mp4'), work('faded.mp4')]
  await host.page.ffmpeg.quickExportBakeClip({ ...clip, outputPath: held })
  await host.page.ffmpeg.quickExportBakeClip({
    ...clip,
    outputPath: faded,
    volume: 0.25,
    fadeInSec: 0.4,
    fadeOutSec: 0.4,
  })
  expect((await host.page.ffmpeg.probe(held)).duration).toBeCloseTo(3, 0)
  expect(await colorAt(held, 2.5)).toEqual([4, 0, 0])
  expect(await Promise.all([0, 0.5, 2.5].map((seconds) => colorAt(faded, seconds)))).toEqual([
    [0, 0, 0],
    [4, 0, 0],
    [0, 0, 0],
  ])
  expect(loudest(faded) / loudest(held)).toBeCloseTo(0.25, 1)
})

it('makes a film of numbered pictures, and leaves the former one when it fails', async () => {
  const { encodeFrames, probe, quickExportFold, quickExportCancel } = host.page.ffmpeg
  const frameDir = work('100% done')
  mkdirSync(frameDir)
  for (const [index, color] of colors.entries()) await draw(`${frameDir}/frame-0000${index}.png`, color)
  const outputPath = host.at('home', 'film.mp4')
  const job = { frameDir, framePattern: 'frame-%05d.png', outputPath, ...size, fps: 3 }
  await encodeFrames(job)
  expect((await probe(outputPath)).duration).toBeCloseTo(1, 1)

  const before = readFileSync(outputPath)
  await expect(encodeFrames({ ...job, framePattern: 'none-%05d.png' })).rejects.toThrow('exited with code')
  await expect(encodeFrames({ ...job, framePattern: '../%05d.png' })).rejects.toThrow('unexpected frame pattern')
  await expect(encodeFrames({ ...job, outputPath: host.at('elsewhere.mp4') })).rejects.toThrow('Access denied')
  writeFileSync(work('broken.mp4'), 'no film')
  const fold = { jobId: 'broken', ...size, outputPath, segmentPaths: [work('broken.mp4')], cuts: [] }
  await expect(quickExportFold({ ...fold, segmentDurationsSec: [1] })).rejects.toThrow('exited with code')
  await quickExportCancel('gone')
  const cancelled = quickExportFold({ ...fold, jobId: 'gone', segmentDurationsSec: [1] })
  await expect(cancelled).rejects.toThrow('Quick export cancelled')
  expect(readFileSync(outputPath).equals(before)).toBe(true)
  expect(readdirSync(host.at('home')).filter((name) => name.includes('.tmp-'))).toEqual([])
  expect(existsSync(host.at('elsewhere.mp4'))).toBe(false)
})

it('takes no half film for a whole one', async () => {
  const told = 'Error writing trailer of film.mp4: No space left on device'
  writeFileSync(work('ffmpeg'), `#!/bin/sh\necho "${told}" >&2\n`, { mode: 0o755 })
  await expect(runFfmpeg(work('ffmpeg'), 'ffmpeg', [])).rejects.toThrow(told)
})

it.each([
  [{ width: 3840, height: 2160, fps: 60 }, '5.2', 50_000],
  [{ width: 1920, height: 1080, fps: 30 }, '4.1', 9331],
  [{ width: 320, height: 240, fps: 10 }, '4.1', 2000],
])('chooses level and rate for %j', (frames, level, kbps) => {
  expect([selectH264Level(frames), estimateHighQualityBitrateKbps(frames)]).toEqual([level, kbps])
})
it.each([
  [3, ['atempo=2.0', 'atempo=1.500000']],
  [0.25, ['atempo=0.5', 'atempo=0.500000']],
])('keeps the pitch at %d times the speed', (rate, filters) => expect(atempoChain(rate)).toEqual(filters))
