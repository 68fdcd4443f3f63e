import { getWorkspaceRoot } from '../app/workspaceRoot.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { getPackRegistryPath } from '../projectFolder/project/workspaceFolders.ts'
import { loadPackRegistry } from '../projectFolder/project/workspaceListings.ts'
import { DesktopStorageBackend } from '../projectFolder/storage/desktopStorageBackend.ts'
import { readRecord } from '../projectFolder/storage/readRecord.ts'
import { packVersionStamp, type CatalogPack } from './catalogClient.ts'

export interface MotionsHandOff {
  enabled: boolean
  /** The copies in the motions folder. */
  movedFiles: string[]
}
export type InstalledPackEntry = {
  name: string
  contentHints: string[]
  downloadedAt: string
  versions: { local: string; remote: string }
  downloadedVariants: string[]
  totalSize: number
  ppSync: MotionsHandOff | null
  hydration: 'full' | 'partial' | 'previews'
  /** Files that were fetched one by one, by their path in the pack. */
  items: Record<string, { size: number; downloadedAt: string }>
}
export type InstalledPacks = Record<string, InstalledPackEntry>

/** For a pack of which nothing more is known. */
export const createPackEntry = (name: string): InstalledPackEntry => ({
  name,
  contentHints: [],
  downloadedAt: new Date().toISOString(),
  versions: { local: '1', remote: '1' },
  downloadedVariants: [],
  totalSize: 0,
  ppSync: null,
  hydration: 'previews',
  items: {},
})

export async function readInstalledPacks(): Promise<InstalledPacks> {
  const { packs } = await loadPackRegistry(await getWorkspaceRoot())
  return Object.fromEntries(
    Object.entries(packs).map(([slug, entry]) => [slug, { ...createPackEntry(slug), ...entry }]),
  )
}
export const entryOf = (packs: InstalledPacks, slug: string): InstalledPackEntry | undefined =>
  Object.hasOwn(packs, slug) ? packs[slug] : undefined

/** The only writer of the registry: one change at a time, each from what the file holds, whose other fields stay. Undefined removes the entry. */
export async function changePackEntry<Entry extends InstalledPackEntry | undefined>(
  slug: string,
  change: (former: InstalledPackEntry | undefined) => Entry,
): Promise<Entry> {
  const path = getPackRegistryPath(await getWorkspaceRoot())
  const disk = new DesktopStorageBackend('')
  return withKeyLock(`registry ${path}`, async () => {
    const stored = await readRecord(disk, path)
    if (stored.state === 'unreadable') throw new UnreadableFileError(path)
    const packs = await readInstalledPacks()
    const entry = change(entryOf(packs, slug))
    await disk.writeJSON(path, { ...(stored.state === 'ok' && stored.value), packs: { ...packs, [slug]: entry } })
    return entry
  })
}

/** Previews alone are there for browsing. */
export const isPackInstalled = (entry: InstalledPackEntry | undefined): entry is InstalledPackEntry =>
  entry !== undefined && entry.hydration !== 'previews'

/** A copy whose version nobody noted is as new as the day it came. */
export function isNewerThanCopy(pack: CatalogPack, version: string | null | undefined, downloadedAt: string): boolean {
  const copied = version && /^\d{4}-/.test(version) ? version : downloadedAt
  return Date.parse(packVersionStamp(pack) ?? '') > Date.parse(copied)
}
export const hasPackUpdate = (entry: InstalledPackEntry, pack: CatalogPack): boolean =>
  isNewerThanCopy(pack, entry.versions.local, entry.downloadedAt)
