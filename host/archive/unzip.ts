import { isUtf8 } from 'node:buffer'
import { createWriteStream, type StatsFs } from 'node:fs'
import { mkdir, rename, statfs } from 'node:fs/promises'
import { dirname } from 'node:path'
import type { Readable } from 'node:stream'
import { buffer } from 'node:stream/consumers'
import { pipeline } from 'node:stream/promises'
import { crc32 } from 'node:zlib'
import { getFileNameLowLevel, openPromise, type Entry } from 'yauzl'
import type { UnpackRequest } from '../../bridge/areas/files.ts'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import { placeWhole } from '../files/moveAndCopy.ts'
import { inPathOrder } from '../files/pathOrder.ts'
import { containedEntryPath } from '../pathContainment.ts'
import { whileReporting } from './whileReporting.ts'

interface ArchiveEntry {
  name: string
  size: number
  checksum: number
  open(): Promise<Readable>
}

/** Macs write names in UTF-8 without saying so: read by the letter, "ü" would be two others. */
function nameOf({ generalPurposeBitFlag: flags, fileNameRaw, extraFields }: Entry): string {
  const utf8 = 0x800
  return getFileNameLowLevel(isUtf8(fileNameRaw) ? flags | utf8 : flags, fileNameRaw, extraFields, false)
}

async function* entriesOf(archivePath: string): AsyncGenerator<ArchiveEntry> {
  // Left to itself, the reader gives up the whole archive for one name that it dislikes.
  const zip = await openPromise(archivePath, { lazyEntries: true, decodeStrings: false })
  try {
    for await (const entry of zip.eachEntry()) {
      const { uncompressedSize: size, crc32: checksum } = entry
      yield { name: nameOf(entry), size, checksum, open: () => zip.openReadStreamPromise(entry) }
    }
  } finally {
    zip.close()
  }
}

const [sparedBytes, maxReadBytes] = [500_000_000, 200_000_000]
const inGigabytes = (bytes: number) => `${(bytes / 1e9).toFixed(1)} GB`
/** Of a folder that may still have to be made. */
const diskOf = (folder: string): Promise<StatsFs> =>
  statfs(folder).catch((error: unknown) => {
    if (dirname(folder) === folder) throw error
    return diskOf(dirname(folder))
  })
/** A disk that an archive has filled takes no saves any more. */
async function requireRoom(folder: string, bytes: number): Promise<void> {
  const { bavail, bsize } = await diskOf(folder)
  const free = Math.max(0, bavail * bsize - sparedBytes)
  if (bytes > free)
    throw new Error(
      `There isn't enough room on the disk: it takes ${inGigabytes(bytes)}, and ${inGigabytes(free)} are free.`,
    )
}

interface WriteOptions {
  onBytes?: (bytes: number) => void
  signal?: AbortSignal
}
/** A film that lost a part on its way would only be noticed when it plays. */
async function* checked(contents: Readable, { name, checksum }: ArchiveEntry): AsyncGenerator<Buffer> {
  let found = 0
  for await (const piece of contents as AsyncIterable<Buffer>) {
    found = crc32(piece, found)
    yield piece
  }
  if (found !== checksum) throw new Error(`"${name}" is damaged in this archive`)
}
/** A pack that comes again replaces a file only once the new one is whole. */
async function writeEntry(entry: ArchiveEntry, path: string, { onBytes, signal }: WriteOptions = {}): Promise<void> {
  const write = async (temporary: string) => {
    const contents = await entry.open()
    const target = createWriteStream(temporary, { flush: true })
    await whileReporting(pipeline(checked(contents, entry), target, { signal }), () => onBytes?.(target.bytesWritten))
  }
  await placeWhole(path, write, (temporary) => inPathOrder([path], () => rename(temporary, path)))
}

/** Unpacks an archive from the disk, entry by entry. Names that lead out of the folder are left out. */
export async function unzip(archivePath: string, folder: string, onRefused: (name: string) => void): Promise<void> {
  let totalBytes = 0
  for await (const { size } of entriesOf(archivePath)) totalBytes += size
  await requireRoom(folder, totalBytes)
  for await (const entry of entriesOf(archivePath)) {
    const path = containedEntryPath(entry.name, folder)
    if (!path) onRefused(entry.name)
    else if (entry.name.endsWith('/')) await mkdir(path, { recursive: true })
    else await writeEntry(entry, path)
  }
}

export async function listEntries(archivePath: string): Promise<string[]> {
  const names: string[] = []
  for await (const { name } of entriesOf(archivePath)) if (!name.endsWith('/')) names.push(name)
  return names
}

export async function readEntry(archivePath: string, wanted: string): Promise<Uint8Array | null> {
  for await (const entry of entriesOf(archivePath)) {
    if (entry.name !== wanted) continue
    // Few bytes can unpack to more than this one process holds.
    if (entry.size > maxReadBytes) throw new Error(`"${wanted}" is too large to be read`)
    return buffer(checked(await entry.open(), entry))
  }
  return null
}

/** Unpacks the chosen entries to the places that were chosen for them. */
export async function unpackEntries(
  { archivePath, folder, entries }: UnpackRequest,
  onProgress: (path: string, share: number) => void,
  signal: AbortSignal,
): Promise<void> {
  const places = new Map(entries.map(({ name, path }) => [name, { path, target: containedEntryPath(path, folder) }]))
  if ([...places.values()].some(({ target }) => !target)) throw new Error(ACCESS_DENIED)
  let totalBytes = 0
  for await (const { name, size } of entriesOf(archivePath)) if (places.has(name)) totalBytes += size
  await requireRoom(folder, totalBytes)
  let done = 0
  for await (const entry of entriesOf(archivePath)) {
    const place = places.get(entry.name)
    if (!place) continue
    const onBytes = (bytes: number) => onProgress(place.path, (done + bytes) / (totalBytes || 1))
    await writeEntry(entry, place.target!, { onBytes, signal })
    done += entry.size
  }
}
