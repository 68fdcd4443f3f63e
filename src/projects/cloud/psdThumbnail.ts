const thumbnailIds = [1033, 1036]
const thumbnailHeaderBytes = 28
const shortestResource = 13
const even = (length: number) => length + (length % 2)

function findThumbnail(bytes: Uint8Array): Uint8Array | null {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const says = (at: number, word: string) => String.fromCharCode(...bytes.subarray(at, at + 4)) === word
  if (!says(0, '8BPS')) return null
  let at = 30 + view.getUint32(26) + 4
  const end = Math.min(bytes.length, at + view.getUint32(at - 4))
  while (at + shortestResource <= end && says(at, '8BIM')) {
    const start = at + 6 + even(view.getUint8(at + 6) + 1) + 4
    const length = view.getUint32(start - 4)
    if (thumbnailIds.includes(view.getUint16(at + 4))) {
      const isWhole = length > thumbnailHeaderBytes && start + length <= bytes.length
      return isWhole ? bytes.subarray(start + thumbnailHeaderBytes, start + length) : null
    }
    at = start + even(length)
  }
  return null
}

/** The small picture that a PSD file keeps near its start, as an address that the caller gives back. */
export function extractPsdThumbnail(bytes: Uint8Array): string | null {
  try {
    const picture = findThumbnail(bytes)
    return picture && URL.createObjectURL(new Blob([picture.slice()], { type: 'image/jpeg' }))
  } catch {
    // The bytes end in the middle of a number.
    return null
  }
}
