import { constants } from 'node:fs'
import { access, readFile, stat } from 'node:fs/promises'
import type { PackRequest } from '../../bridge/areas/files.ts'
import { refuseUnread } from '../../src/services/projectFolder/packages/packageContent.ts'
import { stripShareOnlyFields } from '../../src/services/projectFolder/packages/shareFields.ts'
import { ACCESS_DENIED } from '../allowedPaths.ts'
import { containedEntryPath } from '../pathContainment.ts'
import { linksOutOfProject } from '../projectLinks.ts'
import { writeArchive } from './writeArchive.ts'

/** Null for what is no file or can't be read. */
async function readableSize(path: string): Promise<number | null> {
  try {
    await access(path, constants.R_OK)
    const found = await stat(path)
    return found.isFile() ? found.size : null
  } catch {
    return null
  }
}

async function findFiles({ sourceDir, files }: PackRequest) {
  const found: { name: string; path: string; size: number }[] = []
  const unread: string[] = []
  for (const name of files) {
    const path = containedEntryPath(name, sourceDir)
    if (!path) throw new Error(ACCESS_DENIED)
    if (await linksOutOfProject(path, sourceDir)) continue
    const size = await readableSize(path)
    if (size === null) unread.push(name)
    else found.push({ name, path, size })
  }
  // Before hours of video are packed for nothing.
  refuseUnread(unread)
  return found
}

/** Packs the named files of a project as they may leave the house. Holds no more than a document in memory. */
export async function packProject(
  request: PackRequest,
  onProgress: (name: string, share: number) => void,
  signal: AbortSignal,
) {
  const { outputPath, compressionLevel, provenance } = request
  const files = await findFiles(request)
  const totalBytes = files.reduce((sum, { size }) => sum + size, 0) || 1
  const pack = async (archive: Parameters<Parameters<typeof writeArchive>[1]>[0]) => {
    let done = 0
    for (const { name, path, size } of files) {
      signal.throwIfAborted()
      const report = (bytes: number) => onProgress(name, Math.min(1, (done + bytes) / totalBytes))
      if (name.endsWith('.hesk')) archive.addBytes(stripShareOnlyFields(name, await readFile(path), provenance), name)
      else if (!(await archive.addFile(path, name, report))) refuseUnread([name])
      done += size
      report(0)
    }
  }
  return writeArchive(outputPath, pack, { compressionLevel, signal })
}
