import { expect, it } from 'vitest'
import { readJpegSize, readWebpSize } from './imageHeaders.ts'

const bytes = (...parts: (string | number[])[]) =>
  new Uint8Array(
    parts.flatMap((part) => (typeof part === 'string' ? Array.from(part, (letter) => letter.charCodeAt(0)) : part)),
  )
const segment = (marker: number, ...content: (string | number[])[]) => {
  const body = bytes(...content)
  return [0xff, marker, (body.length + 2) >> 8, (body.length + 2) & 0xff, ...body]
}
const start = [0xff, 0xd8]
const tables = [...segment(0xdb, Array(65).fill(1)), ...segment(0xc4, Array(20).fill(1))]
const frame = (marker: number) => segment(marker, [8, 0, 20, 0, 40, 3, 1, 0x11, 0, 2, 0x11, 0])
const scan = segment(0xda, Array(12).fill(0))
const exif = (orientation: number) =>
  segment(0xe1, 'Exif', [0, 0], 'II', [42, 0, 8, 0, 0, 0, 1, 0, 0x12, 1, 3, 0, 1, 0, 0, 0, orientation, 0, 0, 0])
const wide = { width: 40, height: 20 }

it.each([
  ['a baseline JPEG', [start, tables, frame(0xc0), scan], wide],
  ['a progressive JPEG', [start, frame(0xc2), scan], wide],
  ['a photo of an upright camera', [start, exif(3), frame(0xc0), scan], wide],
  ['a photo of a camera on its side', [start, exif(6), tables, frame(0xc0), scan], { width: 20, height: 40 }],
  ['a JPEG with a damaged Exif segment', [start, segment(0xe1, 'Exif'), frame(0xc0), scan], wide],
  ['a JPEG whose scan comes first', [start, tables, scan, frame(0xc0)], null],
  ['something else', [[0x89, 0x50, 0x4e, 0x47, 0, 0, 0, 0]], null],
])('reads the size of %s', (_what, parts, size) => expect(readJpegSize(bytes(...parts))).toEqual(size))

const webp = (chunk: string, ...rest: number[]) => bytes('RIFF', [0, 0, 0, 0], 'WEBP', chunk, rest)

it.each([
  ['extended', webp('VP8X', ...Array(8).fill(0), 0x7f, 7, 0, 0x37, 4, 0), { width: 1920, height: 1080 }],
  ['lossy', webp('VP8 ', ...Array(7).fill(0), 0x9d, 1, 0x2a, 0x80, 0x47, 0x38, 4), { width: 1920, height: 1080 }],
  ['lossless', webp('VP8L', ...Array(14).fill(0)), null],
])('reads the size of an %s WebP', (_what, file, size) => expect(readWebpSize(file)).toEqual(size))
