import { once } from 'node:events'
import { open, rename, stat, type FileHandle } from 'node:fs/promises'
import type { Readable } from 'node:stream'
import { pipeline } from 'node:stream/promises'
import { ZipFile } from 'yazl'
import { levelFor } from '../../src/services/projectFolder/packages/packageContent.ts'
import { placeWhole } from '../files/moveAndCopy.ts'
import { inPathOrder } from '../files/pathOrder.ts'
import { whileReporting } from './whileReporting.ts'

export interface ArchiveWriter {
  /** Answers after its last byte; false for a file that is gone. */
  addFile(path: string, name: string, onBytes?: (bytes: number) => void): Promise<boolean>
  addBytes(bytes: Uint8Array, name: string): void
}
export interface WriteArchiveOptions {
  compressionLevel?: number
  signal?: AbortSignal
}
type Fill = (archive: ArchiveWriter) => Promise<void>

/** From here on an archive needs the larger fields, and has to say so before a file's last byte is read. */
const largeFileBytes = 0xf000_0000

const openIfThere = (path: string): Promise<FileHandle | null> =>
  open(path).catch((error: NodeJS.ErrnoException) => {
    if (error.code === 'ENOENT') return null
    throw error
  })

async function writeTo(temporary: string, outputPath: string, fill: Fill, options: WriteArchiveOptions) {
  const { signal } = options
  const output = await open(temporary, 'w')
  const own = [await output.stat(), await stat(outputPath).catch(() => null)]
  const zip = new ZipFile()
  const target = output.createWriteStream({ flush: true })
  const packed = zip.outputStream as Readable
  zip.once('error', (error: Error) => packed.destroy(error))
  const written = pipeline(packed, target, { signal })
  // Awaited below; a full disk may fail it while a file is still being opened.
  written.catch(() => {})

  const levelOf = (name: string) => ({ compressionLevel: levelFor(name, options.compressionLevel) })
  let entries = 0
  const addFile: ArchiveWriter['addFile'] = async (path, name, onBytes = () => {}) => {
    signal?.throwIfAborted()
    const file = await openIfThere(path)
    if (!file) return false
    const { dev, ino, size, mtime, mode } = await file.stat()
    // An archive that lies in the folder would pack itself.
    if (own.some((one) => one?.dev === dev && one.ino === ino)) return file.close().then(() => true)
    const contents = file.createReadStream()
    zip.addReadStream(contents, name, { mtime, mode, ...levelOf(name), forceZip64Format: size > largeFileBytes })
    try {
      const isRead = Promise.race([once(contents, 'close'), written])
      await whileReporting(isRead, () => onBytes(contents.bytesRead))
    } finally {
      contents.destroy()
    }
    entries += 1
    return true
  }
  const addBytes = (bytes: Uint8Array, name: string) => {
    zip.addBuffer(Buffer.from(bytes.buffer, bytes.byteOffset, bytes.length), name, levelOf(name))
    entries += 1
  }
  try {
    await fill({ addFile, addBytes })
    zip.end()
    await written
  } catch (error) {
    packed.destroy()
    await written.catch(() => {})
    throw error
  }
  return { bytes: target.bytesWritten, entries }
}

/** The archive appears under its name only when it is whole; one that failed or was cancelled leaves nothing. */
export async function writeArchive(outputPath: string, fill: Fill, options: WriteArchiveOptions = {}) {
  let result = { bytes: 0, entries: 0 }
  await placeWhole(
    outputPath,
    async (temporary) => void (result = await writeTo(temporary, outputPath, fill, options)),
    (temporary) => inPathOrder([outputPath], () => rename(temporary, outputPath)),
  )
  return result
}
