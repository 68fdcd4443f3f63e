import type { Size } from '../../layers/mask.ts'

const view = (bytes: Uint8Array) => new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
const textAt = (bytes: Uint8Array, at: number, length: number) =>
  String.fromCharCode(...bytes.subarray(at, at + length))

/** Whether a camera lay on its side: the orientation tag of an Exif segment that begins at `at`. */
function isTurned(bytes: Uint8Array, at: number): boolean {
  if (textAt(bytes, at, 4) !== 'Exif') return false
  const tiff = at + 6
  const data = view(bytes)
  const little = textAt(bytes, tiff, 2) === 'II'
  const directory = tiff + data.getUint32(tiff + 4, little)
  const entries = data.getUint16(directory, little)
  for (let entry = directory + 2; entry < directory + 2 + entries * 12; entry += 12)
    if (data.getUint16(entry, little) === 0x0112) return data.getUint16(entry + 8, little) >= 5
  return false
}

/** A segment that ends beyond the bytes at hand, or is damaged, says nothing. */
function saysTurned(bytes: Uint8Array, at: number): boolean {
  try {
    return isTurned(bytes, at)
  } catch {
    return false
  }
}

/** The size at which a JPEG is shown, from its first bytes; null when they don't tell. */
export function readJpegSize(bytes: Uint8Array): Size | null {
  const data = view(bytes)
  if (bytes.length < 4 || data.getUint16(0) !== 0xffd8) return null
  let turned = false
  for (let at = 2; at + 9 < bytes.length;) {
    const marker = bytes[at + 1]!
    if (bytes[at] !== 0xff) {
      at++
      continue
    }
    if (marker === 0xd8 || marker === 0x01 || (marker >= 0xd0 && marker <= 0xd7)) {
      at += 2
      continue
    }
    if (marker === 0xda || marker === 0xd9) return null
    const length = data.getUint16(at + 2)
    if (marker >= 0xc0 && marker <= 0xcf && ![0xc4, 0xc8, 0xcc].includes(marker)) {
      const [height, width] = [data.getUint16(at + 5), data.getUint16(at + 7)]
      // The decoder turns the picture, and would squash it into the size of the unturned one.
      return turned ? { width: height, height: width } : { width, height }
    }
    if (length < 2) return null
    if (marker === 0xe1) turned ||= saysTurned(bytes, at + 4)
    at += 2 + length
  }
  return null
}

const uint24 = (bytes: Uint8Array, at: number) => bytes[at]! | (bytes[at + 1]! << 8) | (bytes[at + 2]! << 16)

/** The size of a WebP from its first bytes; null for lossless ones, whose header hides it. */
export function readWebpSize(bytes: Uint8Array): Size | null {
  if (bytes.length < 30 || textAt(bytes, 0, 4) !== 'RIFF' || textAt(bytes, 8, 4) !== 'WEBP') return null
  const chunk = textAt(bytes, 12, 4)
  if (chunk === 'VP8X') return { width: 1 + uint24(bytes, 24), height: 1 + uint24(bytes, 27) }
  if (chunk !== 'VP8 ' || uint24(bytes, 23) !== 0x2a019d) return null
  const data = view(bytes)
  return { width: data.getUint16(26, true) & 0x3fff, height: data.getUint16(28, true) & 0x3fff }
}
