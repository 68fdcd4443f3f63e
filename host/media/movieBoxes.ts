import { open } from 'node:fs/promises'

export interface MovieBox {
  type: string
  /** Bytes from the start of the file. */
  offset: number
  /** Bytes, with the header. */
  size: number
}
export interface ByteReader {
  size: number
  /** Fewer bytes when the file ends first. */
  read(offset: number, length: number): Promise<Buffer>
}

export const BOX_HEADER_LEN = 8
export const LARGE_BOX_HEADER_LEN = 16

/** 0 stands for "to the end of the file", 1 for a size that follows the type. Null when the header is cut off. */
function sizeOfBox(header: Buffer, bytesLeft: number): number | null {
  const size = header.readUInt32BE(0)
  if (size === 0) return bytesLeft
  if (size !== 1) return size
  return header.length < LARGE_BOX_HEADER_LEN ? null : Number(header.readBigUInt64BE(BOX_HEADER_LEN))
}

/** The outermost boxes of an MP4 file, read from their headers alone. */
export async function readTopLevelAtoms(file: ByteReader, maximum = 64): Promise<MovieBox[]> {
  const boxes: MovieBox[] = []
  let offset = 0
  while (offset + BOX_HEADER_LEN <= file.size && boxes.length < maximum) {
    const header = await file.read(offset, LARGE_BOX_HEADER_LEN)
    const size = header.length < BOX_HEADER_LEN ? null : sizeOfBox(header, file.size - offset)
    if (size === null || size < BOX_HEADER_LEN) break
    boxes.push({ type: header.toString('latin1', 4, 8), offset, size })
    offset += size
  }
  return boxes
}

export function isMoovBeforeMdat(boxes: readonly MovieBox[]): boolean {
  const [index, media] = ['moov', 'mdat'].map((type) => boxes.findIndex((box) => box.type === type))
  return media === -1 || (index !== -1 && index! < media!)
}

/** Whether a player has to fetch the whole file before it can start. False for what can't be read. */
export async function detectMoovAtEnd(path: string): Promise<boolean> {
  const file = await open(path).catch(() => null)
  if (!file) return false
  try {
    const read = async (offset: number, length: number) => {
      const { buffer, bytesRead } = await file.read(Buffer.alloc(length), 0, length, offset)
      return buffer.subarray(0, bytesRead)
    }
    return !isMoovBeforeMdat(await readTopLevelAtoms({ size: (await file.stat()).size, read }))
  } catch {
    return false
  } finally {
    await file.close().catch(() => {})
  }
}
