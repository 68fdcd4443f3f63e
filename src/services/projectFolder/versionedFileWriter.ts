import { isJunkName } from './junkNames.ts'
import { randomBase36 } from '../../model/ids.ts'
import { ChangedElsewhereError } from './storage/storageBackend.ts'

/** The few file operations that the writer needs; the host and every storage place bring their own. */
export interface VersionedFs {
  /** Null on any failure. */
  readFile(path: string): Promise<Uint8Array | null>
  /** Creates the parent folders. */
  writeFile(path: string, data: Uint8Array): Promise<void>
  /** Where one call already lands whole or not at all: two would leave a temporary file when the page ends in between. */
  writeWhole?(path: string, data: Uint8Array): Promise<void>
  /** Replaces an existing target. */
  rename(from: string, to: string): Promise<void>
  /** Ignores failures. */
  deleteFile(path: string): Promise<void>
  fileExists(path: string): Promise<boolean>
  /** What lies there is another computer's work, which this one never wrote over yet: it is kept, whatever the time. */
  isForeign?(path: string): boolean
  /** Empty on any failure. */
  listDirectory(path: string): Promise<string[]>
}
export interface FileVersionEntry {
  id: string
  /** ISO time, or empty for a name of another form. */
  timestamp: string
  path: string
}

export const MAX_VERSIONS_PER_FILE = 10
export const SNAPSHOT_DEBOUNCE_MS = 300_000

const split = (path: string) => {
  const clean = path.replaceAll('\\', '/')
  const at = clean.lastIndexOf('/')
  return { folder: at < 0 ? '' : clean.slice(0, at), name: clean.slice(at + 1) }
}
const join = (folder: string, name: string) => (folder ? `${folder}/${name}` : name)
/** Where the earlier states of a file lie. */
export const versionsFolder = (path: string): string => {
  const { folder, name } = split(path)
  return join(folder, `.hesk-versions/${name}`)
}
const versionName = (at: number) => `${new Date(at).toISOString().replace(/[:.]/g, '-')}.hesk`
const timestampOf = (name: string) => {
  const parts = /^(\d{4}-\d\d-\d\dT\d\d)-(\d\d)-(\d\d)-(\d{3}Z)\.hesk$/.exec(name)
  return parts ? `${parts[1]}:${parts[2]}:${parts[3]}.${parts[4]}` : ''
}
const toBytes = (data: string | Uint8Array) => (typeof data === 'string' ? new TextEncoder().encode(data) : data)

/** A reader sees the old content or the new, never a part: the bytes land beside the target and are renamed over it. */
export async function atomicWriteFile(fs: VersionedFs, targetPath: string, data: string | Uint8Array): Promise<void> {
  if (fs.writeWhole) return fs.writeWhole(targetPath, toBytes(data))
  const { folder, name } = split(targetPath)
  const temporary = join(folder, `.${name}.tmp-${randomBase36(8)}`)
  try {
    // On a full disk the part that still fitted would keep the next save from fitting.
    await fs.writeFile(temporary, toBytes(data))
    await fs.rename(temporary, targetPath)
  } catch (error) {
    await fs.deleteFile(temporary)
    throw error
  }
}

const lastSnapshots = new WeakMap<VersionedFs, Map<string, number>>()
const snapshotTimes = (fs: VersionedFs) => {
  const times = lastSnapshots.get(fs) ?? new Map<string, number>()
  lastSnapshots.set(fs, times)
  return times
}

const listNames = async (fs: VersionedFs, targetPath: string) =>
  (await fs.listDirectory(versionsFolder(targetPath)))
    .filter((name) => name.endsWith('.hesk') && !isJunkName(name))
    .sort()
    .reverse()

async function snapshotNow(fs: VersionedFs, targetPath: string, now: number): Promise<boolean> {
  const current = await fs.readFile(targetPath)
  if (!current) return false
  // Whole or not at all: a version cut short would be listed, and restored, like any other.
  await atomicWriteFile(fs, `${versionsFolder(targetPath)}/${versionName(now)}`, current)
  snapshotTimes(fs).set(targetPath, now)
  const names = await listNames(fs, targetPath)
  // After the clock was set back, the newest would have the oldest name, and go at once.
  const isEarlier = (name: string) => name <= versionName(now)
  const inOrder = [...names.filter(isEarlier), ...names.filter((name) => !isEarlier(name))]
  const tooMany = inOrder.slice(MAX_VERSIONS_PER_FILE)
  for (const name of tooMany) await fs.deleteFile(`${versionsFolder(targetPath)}/${name}`)
  return true
}

/** Takes a version at once, whatever the last one's age. False when there is nothing to copy. */
export const snapshotFileNow = (fs: VersionedFs, targetPath: string): Promise<boolean> =>
  snapshotNow(fs, targetPath, Date.now())

/** An atomic write that first keeps what it replaces, at most once every five minutes per file. */
export async function versionedWrite(fs: VersionedFs, targetPath: string, data: string | Uint8Array): Promise<void> {
  const now = Date.now()
  const last = snapshotTimes(fs).get(targetPath)
  // Also when the clock was set back: it may take long to reach the last one again.
  if (last === undefined || Math.abs(now - last) >= SNAPSHOT_DEBOUNCE_MS || fs.isForeign?.(targetPath)) {
    try {
      await snapshotNow(fs, targetPath, now)
    } catch (error) {
      console.warn('[versionedWrite] snapshot failed (save continues):', targetPath, error)
    }
  }
  try {
    await atomicWriteFile(fs, targetPath, data)
  } catch (error) {
    // What the other computer wrote is kept before the next write replaces it.
    if (error instanceof ChangedElsewhereError) snapshotTimes(fs).delete(targetPath)
    throw error
  }
}

/** Newest first. */
export async function listFileVersions(fs: VersionedFs, targetPath: string): Promise<FileVersionEntry[]> {
  const folder = versionsFolder(targetPath)
  const names = await listNames(fs, targetPath)
  return names.map((name) => ({ id: name, timestamp: timestampOf(name), path: `${folder}/${name}` }))
}

/**
 * After a file was renamed: people look for its versions under the new name. Those of another file that had it before
 * would be taken for its own, so then both stay where they are.
 */
export async function moveFileVersions(fs: VersionedFs, from: string, to: string): Promise<void> {
  if ((await listNames(fs, to)).length) return
  for (const name of await listNames(fs, from))
    await fs.rename(`${versionsFolder(from)}/${name}`, `${versionsFolder(to)}/${name}`)
}

export async function restoreFileVersion(fs: VersionedFs, targetPath: string, versionId: string): Promise<void> {
  // Read first: the snapshot of the current content may prune the version that is being restored.
  const bytes = await fs.readFile(`${versionsFolder(targetPath)}/${versionId}`)
  if (!bytes) throw new Error(`Version not found: ${versionId} for ${targetPath}`)
  await snapshotFileNow(fs, targetPath)
  await atomicWriteFile(fs, targetPath, bytes)
}

/** Keeps rich-text trees free of empty attribute records. Use it as the replacer of `JSON.stringify`. */
export function stripNullAttrsReplacer(key: string, value: unknown): unknown {
  if (key !== 'attrs' || !value || typeof value !== 'object' || Array.isArray(value)) return value
  const kept = Object.entries(value).filter(([, attr]) => attr !== null && attr !== undefined)
  return kept.length ? Object.fromEntries(kept) : undefined
}
