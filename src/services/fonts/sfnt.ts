import { unzlibSync } from 'fflate'

/** Reads big-endian numbers of a font table; beyond its end they are missing. */
export function tableReader(table: Uint8Array | undefined) {
  const view = table && new DataView(table.buffer, table.byteOffset, table.byteLength)
  const within = (at: number, size: number) => view !== undefined && at + size <= view.byteLength
  return {
    length: view?.byteLength ?? 0,
    int16: (at: number) => (within(at, 2) ? view!.getInt16(at) : undefined),
    uint16: (at: number) => (within(at, 2) ? view!.getUint16(at) : undefined),
    uint32: (at: number) => (within(at, 4) ? view!.getUint32(at) : undefined),
    byte: (at: number) => (within(at, 1) ? view!.getUint8(at) : undefined),
  }
}

export const fontSignature = (bytes: Uint8Array): string => String.fromCharCode(...bytes.subarray(0, 4))

interface TableEntry {
  tag: Uint8Array
  checksum: number
  data: Uint8Array
}

function readWoffTables(bytes: Uint8Array): TableEntry[] {
  const view = new DataView(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  return Array.from({ length: view.getUint16(12) }, (_, index) => {
    const at = 44 + index * 20
    const [offset, packed, length] = [view.getUint32(at + 4), view.getUint32(at + 8), view.getUint32(at + 12)]
    const stored = bytes.subarray(offset, offset + packed)
    const data = packed < length ? unzlibSync(stored, { out: new Uint8Array(length) }) : stored
    return { tag: bytes.subarray(at, at + 4), checksum: view.getUint32(at + 16), data }
  })
}

/** A WOFF file as the plain font file that it packs. */
function unpackWoff(bytes: Uint8Array): Uint8Array {
  const tables = readWoffTables(bytes)
  const padded = (length: number) => (length + 3) & ~3
  const head = 12 + tables.length * 16
  const font = new Uint8Array(tables.reduce((total, { data }) => total + padded(data.length), head))
  const view = new DataView(font.buffer)
  const power = 31 - Math.clz32(tables.length)
  font.set(bytes.subarray(4, 8))
  view.setUint16(4, tables.length)
  view.setUint16(6, 16 << power)
  view.setUint16(8, power)
  view.setUint16(10, tables.length * 16 - (16 << power))
  let offset = head
  tables.forEach(({ tag, checksum, data }, index) => {
    const at = 12 + index * 16
    font.set(tag, at)
    view.setUint32(at + 4, checksum)
    view.setUint32(at + 8, offset)
    view.setUint32(at + 12, data.length)
    font.set(data, offset)
    offset += padded(data.length)
  })
  return font
}

/** The plain font file, which the shaper wants. WOFF2 needs `unpackWebFont` first. */
export const toSfnt = (bytes: Uint8Array): Uint8Array => (fontSignature(bytes) === 'wOFF' ? unpackWoff(bytes) : bytes)
