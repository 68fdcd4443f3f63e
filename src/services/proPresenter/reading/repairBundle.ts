const endRecord = { signature: 0x06054b50, length: 22, entries: 10, size: 12, offset: 16 }
const entry = { signature: 0x02014b50, length: 46, nameLength: 28, extraLength: 30, commentLength: 32 }

function findEndRecord(view: DataView): number | null {
  const last = view.byteLength - endRecord.length
  for (let at = last; at >= Math.max(0, last - 0xffff); at--)
    if (view.getUint32(at, true) === endRecord.signature) return at
  return null
}

function isWholeDirectory(view: DataView, offset: number, entries: number, end: number): boolean {
  let at = offset
  for (let count = 0; count < entries; count++) {
    if (at + entry.length > end || view.getUint32(at, true) !== entry.signature) return false
    const lengths = [entry.nameLength, entry.extraLength, entry.commentLength].map((field) =>
      view.getUint16(at + field, true),
    )
    at += lengths.reduce((sum, length) => sum + length, entry.length)
  }
  return at <= end
}

/** Some bundles overstate the size of their ZIP directory. Answers a mended copy of those, else the bytes given. */
export function repairBundleCentralDirectory(bytes: Uint8Array): Uint8Array {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const end = findEndRecord(view)
  if (end === null) return bytes
  const entries = view.getUint16(end + endRecord.entries, true)
  const size = view.getUint32(end + endRecord.size, true)
  const offset = view.getUint32(end + endRecord.offset, true)
  const isZip64 = entries === 0xffff || size === 0xffffffff || offset === 0xffffffff
  if (isZip64 || offset >= end || size <= end - offset || !isWholeDirectory(view, offset, entries, end)) return bytes
  const mended = new Uint8Array(bytes)
  new DataView(mended.buffer).setUint32(end + endRecord.size, end - offset, true)
  return mended
}
