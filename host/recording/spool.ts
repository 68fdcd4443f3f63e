import { appendFile } from 'node:fs/promises'
import { basename, join, resolve } from 'node:path'
import { isDestPathSafe } from '../pathContainment.ts'

export const SPOOL_PREFIX = 'hesk-rec-spool-'
const recordingPrefix = 'hesk-recording-'
const pageFiles = new Set(['trace.jsonl', 'rrweb.jsonl', 'recording.webm', 'meta.json', 'README.txt'])

const isNamed = (path: unknown, folder: string, prefix: string): path is string =>
  isDestPathSafe(path, folder) && basename(resolve(path as string)).startsWith(prefix)

/** Pages name the folder that is written and removed: only one that a recording made may be meant. */
export function assertSpoolDir(dir: unknown, temporaryFolder: string): string {
  if (!isNamed(dir, temporaryFolder, SPOOL_PREFIX)) throw new Error('Access denied: not a recording spool directory')
  return resolve(dir)
}
export function assertRecordingZipPath(zipPath: unknown, home: string, written: ReadonlySet<string>): string {
  // The person may keep recordings outside the home folder.
  const isKnown = typeof zipPath === 'string' && written.has(resolve(zipPath))
  if (!isKnown && !isNamed(zipPath, home, recordingPrefix)) throw new Error('Access denied: not a recording zip')
  return resolve(zipPath as string)
}

export function appendToSpool(dir: string, file: string, data: string | Uint8Array): Promise<void> {
  if (!pageFiles.has(file)) throw new Error(`Access denied: unexpected spool file ${file}`)
  return appendFile(join(dir, file), data)
}
