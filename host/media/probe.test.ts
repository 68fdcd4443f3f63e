import { execFileSync } from 'node:child_process'
import { writeFileSync } from 'node:fs'
import { afterEach, beforeEach, expect, it } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerMediaHandlers } from '../ipc/mediaHandlers.ts'
import { isMoovBeforeMdat, readTopLevelAtoms } from './movieBoxes.ts'
import { videoProbeFromFfprobe } from './probe.ts'

let host: ReturnType<typeof startInTestFolder>
beforeEach(() => {
  host = startInTestFolder()
  registerMediaHandlers(host)
})
afterEach(() => host.end())

it('tells size, length and sound of a clip, and refuses what is none or lies elsewhere', async () => {
  const { probe } = host.page.ffmpeg
  const clip = host.at('home', '-a clip.mp4')
  const input = ['-f', 'lavfi', '-i', 'testsrc=size=64x48:rate=10:duration=1', '-f', 'lavfi', '-i', 'sine=duration=1']
  execFileSync('ffmpeg', ['-v', 'error', ...input, '-c:v', 'mpeg4', '-c:a', 'aac', '-shortest', clip])
  const found = { width: 64, height: 48, fps: 10, codec: 'mpeg4', hasAudio: true, audioCodec: 'aac', moovAtEnd: true }
  const facts = await probe(clip)
  expect(facts).toMatchObject(found)
  expect(facts.duration).toBeCloseTo(1, 1)

  writeFileSync(host.at('home', 'words.mp4'), 'no clip')
  await expect(probe(host.at('home', 'words.mp4'))).rejects.toThrow('ffprobe failed')
  await expect(probe(host.at('outside.mp4'))).rejects.toThrow('Access denied')
})

it.each([
  [{ side_data_list: [{}, { rotation: -90 }] }, 1080],
  [{ tags: { rotate: '270' } }, 1080],
  [{ side_data_list: [{ rotation: 180 }] }, 1920],
  [{ tags: { rotate: 'left' } }, 1920],
])('gives the size as it is shown: %j', (turned, width) => {
  const stream = { codec_type: 'video', width: 1920, height: 1080, r_frame_rate: '0/0', ...turned }
  expect(videoProbeFromFfprobe({ streams: [stream] })).toMatchObject({ width, fps: 0, duration: 0, hasAudio: false })
})

const box = (type: string, size: number, length = Math.max(size, 8)) => {
  const bytes = Buffer.alloc(length)
  bytes.writeUInt32BE(size)
  bytes.write(type, 4, 'latin1')
  return bytes
}
const longBox = (type: string, size: bigint) => {
  const bytes = Buffer.concat([box(type, 1), Buffer.alloc(8)])
  bytes.writeBigUInt64BE(size, 8)
  return bytes
}
it.each([
  [[box('ftyp', 12), box('mdat', 20), box('moov', 9)], ['ftyp', 'mdat', 'moov'], false],
  [[box('ftyp', 12), box('moov', 9), box('mdat', 0, 30)], ['ftyp', 'moov', 'mdat'], true],
  [[box('ftyp', 12), longBox('mdat', 16n), box('free', 8)], ['ftyp', 'mdat', 'free'], false],
  [[box('moov', 8), box('odd ', 5), box('mdat', 8)], ['moov'], true],
  [[box('ftyp', 8), box('mdat', 1)], ['ftyp'], true],
])('walks the boxes of a film', async (parts, types, isIndexFirst) => {
  const bytes = Buffer.concat(parts)
  const read = async (offset: number, length: number) => bytes.subarray(offset, offset + length)
  const boxes = await readTopLevelAtoms({ size: bytes.length, read })
  expect(boxes.map(({ type }) => type)).toEqual(types)
  expect(isMoovBeforeMdat(boxes)).toBe(isIndexFirst)
})
