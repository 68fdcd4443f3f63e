import type { FileKind, ProjectFileEntry } from '../../../model/records.ts'
import { fileThumbnailName, splitFilePath } from './projectLayout.ts'

export interface ReconcileReaders {
  readHeskFile(filename: string): Promise<{ id?: unknown; type?: unknown } | null | undefined>
  /** Paths below `previews/`. */
  relocateThumbnail?(from: string, to: string): Promise<void>
}
interface Pair {
  entry: ProjectFileEntry
  name: string
}

function groupBy<T, K>(list: readonly T[], keyOf: (item: T) => K): Map<K, T[]> {
  const groups = new Map<K, T[]>()
  for (const item of list) groups.set(keyOf(item), [...(groups.get(keyOf(item)) ?? []), item])
  return groups
}
const stemOf = (filename: string) => splitFilePath(filename).stem
/** Below `previews/`. */
export const thumbnailPath = (filename: string): string => {
  const { stem, folder } = splitFilePath(filename)
  return `files/${fileThumbnailName(stem, folder)}`
}

/** Of several entries with one id, those whose file is gone, when exactly one file is still there. */
function findStaleTwins(entries: ProjectFileEntry[], onDisk: Set<string>): Set<ProjectFileEntry> {
  const groups = groupBy(
    entries.filter((entry) => entry.id),
    (entry) => entry.id,
  )
  const stale = [...groups.values()].flatMap((group) => {
    const missing = group.filter((entry) => !onDisk.has(entry.filename))
    return group.length - missing.length === 1 ? missing : []
  })
  return new Set(stale)
}

async function pairById(entries: ProjectFileEntry[], names: string[], readId: (name: string) => Promise<unknown>) {
  const pairs: Pair[] = []
  const ids = new Map(await Promise.all(names.map(async (name) => [name, await readId(name)] as const)))
  for (const entry of entries.filter((candidate) => candidate.id)) {
    for (const name of names) if (ids.get(name) === entry.id) pairs.push({ entry, name })
  }
  const isOnce = <T>(list: T[]) => new Set(list).size === list.length
  const isClear = isOnce(pairs.map((pair) => pair.entry)) && isOnce(pairs.map((pair) => pair.name))
  return isClear ? pairs : []
}

/** Brings a manifest's file list in line with the files that are there, after somebody else moved, copied or added some. */
export async function reconcileManifestFiles(
  entries: ProjectFileEntry[],
  diskNames: readonly string[],
  readers: ReconcileReaders,
): Promise<{ files: ProjectFileEntry[]; changed: boolean }> {
  const read = async (name: string) => {
    try {
      return await readers.readHeskFile(name)
    } catch {
      return null
    }
  }
  const onDisk = new Set(diskNames)
  const stale = findStaleTwins(entries, onDisk)
  const kept = entries.filter((entry) => !stale.has(entry))
  const named = new Set(kept.map((entry) => entry.filename))
  const unlisted = diskNames.filter((name) => !named.has(name))
  const missing = groupBy(
    kept.filter((entry) => !onDisk.has(entry.filename)),
    (entry) => stemOf(entry.filename),
  )

  const pairs: Pair[] = []
  for (const [stem, names] of groupBy(unlisted, stemOf)) {
    const lost = missing.get(stem) ?? []
    if (lost.length === 1 && names.length === 1) pairs.push({ entry: lost[0]!, name: names[0]! })
    else if (lost.length) pairs.push(...(await pairById(lost, names, async (name) => (await read(name))?.id)))
  }
  // A file that was given another name keeps its id.
  const isPaired = (item: ProjectFileEntry | string) => pairs.some(({ entry, name }) => entry === item || name === item)
  const lost = [...missing.values()].flat().filter((entry) => !isPaired(entry))
  const unknown = unlisted.filter((name) => !isPaired(name))
  if (lost.length) pairs.push(...(await pairById(lost, unknown, async (name) => (await read(name))?.id)))
  for (const { entry, name } of pairs) {
    const [from, to] = [thumbnailPath(entry.filename), thumbnailPath(name)]
    entry.filename = name
    if (from !== to) await readers.relocateThumbnail?.(from, to).catch(() => {})
  }

  const paired = new Set(pairs.map((pair) => pair.name))
  const added: ProjectFileEntry[] = []
  for (const filename of unlisted.filter((name) => !paired.has(name))) {
    const type = (await read(filename))?.type
    const kind = (typeof type === 'string' ? type : 'design') as FileKind
    added.push({ filename, type: kind, order: kept.length + added.length })
  }
  return { files: [...kept, ...added], changed: stale.size + pairs.length + added.length > 0 }
}
