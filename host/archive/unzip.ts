import { createWriteStream } from 'node:fs'
import { mkdir } from 'node:fs/promises'
import { dirname } from 'node:path'
import { pipeline } from 'node:stream/promises'
import { getFileNameLowLevel, openPromise } from 'yauzl'
import { containedEntryPath } from '../pathContainment.ts'

/** Unpacks an archive from the disk, entry by entry. Names that lead out of the folder are left out. */
export async function unzip(archivePath: string, folder: string, onRefused: (name: string) => void): Promise<void> {
  // Left to itself, the reader gives up the whole archive for one name that it dislikes.
  const zip = await openPromise(archivePath, { lazyEntries: true, decodeStrings: false })
  for await (const entry of zip.eachEntry()) {
    const name = getFileNameLowLevel(entry.generalPurposeBitFlag, entry.fileNameRaw, entry.extraFields, false)
    const path = containedEntryPath(name, folder)
    if (!path) onRefused(name)
    else if (name.endsWith('/')) await mkdir(path, { recursive: true })
    else {
      await mkdir(dirname(path), { recursive: true })
      await pipeline(await zip.openReadStreamPromise(entry), createWriteStream(path))
    }
  }
}
