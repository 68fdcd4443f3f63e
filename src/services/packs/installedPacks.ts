import { loadConfig } from '../app/config.ts'
import { getWorkspaceRoot } from '../app/workspaceRoot.ts'
import { freeName, toSafeName } from '../projectFolder/fileNames.ts'
import { isAtOrBelow } from '../projectFolder/library/folderPaths.ts'
import type { ProjectManifest } from '../../model/records.ts'
import { completeManifest } from '../projectFolder/project/openManifest.ts'
import { projectPorts } from '../projectFolder/project/projectPorts.ts'
import { getDownloadsPath, hostFs, isOnDisk, listFolder } from '../projectFolder/project/workspaceFolders.ts'
import { listDownloadedPackFiles, type PackLocalFile } from '../projectFolder/project/workspaceListings.ts'
import { hasParentSegment } from '../projectFolder/storage/storageBackend.ts'
import { findPackFolder, notifyPackInstalled, packFolderPath } from './packFolder.ts'
import { healPackManifestId, manifestOf } from './packManifest.ts'
import {
  changePackEntry,
  createPackEntry,
  entryOf,
  readInstalledPacks,
  type InstalledPackEntry,
  type InstalledPacks,
} from './packRegistry.ts'
import { indexPackFolder } from './packSync.ts'

export const hintsOf = (manifest: ProjectManifest | null): string[] | undefined =>
  Array.isArray(manifest?.['contentHints']) ? (manifest['contentHints'] as string[]) : undefined

/** Also for a folder that somebody copied there, or that an older version left with `project.json` alone. */
async function inspectFolder(name: string, registered: InstalledPackEntry | undefined) {
  const folder = await findPackFolder(name)
  const older = await folder.storage.readJSON<ProjectManifest>('project.json')
  await healPackManifestId(folder, older && completeManifest(older, name)).catch((error: unknown) =>
    console.warn(`[packHydration] id self-heal for "${name}" failed`, error),
  )
  const manifest = await manifestOf(folder).read()
  if (registered || !manifest) return registered
  if (manifest.type !== 'project')
    await manifestOf(folder)
      .change((fresh) => completeManifest(fresh, name))
      .catch((error: unknown) => console.warn(`[packHydration] could not heal legacy pack "${name}"`, error))
  await indexPackFolder(folder)
  return {
    ...createPackEntry(manifest.name || name),
    contentHints: hintsOf(manifest) ?? [],
    downloadedAt: manifest.createdAt ?? new Date(0).toISOString(),
    hydration: (await isOnDisk(`${folder.path}/exports`)) ? 'full' : 'previews',
  } satisfies InstalledPackEntry
}

/** The packs that really lie among the downloads, by their folders' names. The registry is not written. */
export async function rebuildInstalledPacks(): Promise<InstalledPacks> {
  const [registered, root] = await Promise.all([readInstalledPacks(), getWorkspaceRoot()])
  const found: [string, InstalledPackEntry][] = []
  for (const { name, isDirectory } of await listFolder(getDownloadsPath(root))) {
    const entry = isDirectory && !name.startsWith('.') && (await inspectFolder(name, entryOf(registered, name)))
    if (entry) found.push([name, entry])
  }
  return Object.fromEntries(found)
}

export const listPackLocalFiles = async (slug: string): Promise<PackLocalFile[]> =>
  (await listDownloadedPackFiles(await getWorkspaceRoot(), slug))?.files ?? []

export const isVideoType = (type: string): boolean => ['mp4', 'webm', 'mov'].includes(type)

async function findMotionsFolder(): Promise<string> {
  const { motionsFolder } = await loadConfig()
  // Without a chosen workspace the configuration names none, or one at the root of the disk.
  const folder = ['', '/Motions'].includes(motionsFolder) ? `${await getWorkspaceRoot()}/Motions` : motionsFolder
  await hostFs()!.addAllowedPath(folder)
  return folder
}

/** Only what lies in the motions folder: the registry may come from another machine. */
async function deleteMotionCopies({ ppSync }: InstalledPackEntry): Promise<void> {
  if (!ppSync?.enabled || !ppSync.movedFiles.length) return
  const motions = await findMotionsFolder()
  for (const path of ppSync.movedFiles)
    if (isAtOrBelow(path, motions) && !hasParentSegment(path) && (await isOnDisk(path)))
      await hostFs()!.deleteFile(path)
}

/** Copies a pack's clips to where other programs look for motions; moved, they would be missing from its slides. */
export async function syncPackToMotionsFolder(
  slug: string,
  { enabled }: { enabled: boolean },
): Promise<InstalledPackEntry> {
  const entry = entryOf(await rebuildInstalledPacks(), slug)
  if (!entry) throw new Error(`Pack "${slug}" is not installed.`)
  await deleteMotionCopies(entry)
  const [source, target] = [await packFolderPath(slug), `${await findMotionsFolder()}/${toSafeName(entry.name, slug)}`]
  const isWanted = ({ path, type }: PackLocalFile) =>
    enabled && !isAtOrBelow(path, `${source}/previews`) && isVideoType(type)
  const taken = (await listFolder(target)).map(({ name }) => name)
  const movedFiles: string[] = []
  const record = () => changePackEntry(slug, (fresh = entry) => ({ ...fresh, ppSync: { enabled, movedFiles } }))
  try {
    for (const { path, name } of (await listPackLocalFiles(slug)).filter(isWanted)) {
      const free = freeName(name, taken)
      await hostFs()!.mkdir(target)
      await hostFs()!.copyFile(path, `${target}/${free}`)
      taken.push(free)
      movedFiles.push(`${target}/${free}`)
    }
  } catch (error) {
    await record()
    throw error
  }
  return record()
}

/** With everything in its folder. A failure leaves it listed. */
export async function uninstallPack(slug: string): Promise<void> {
  const fs = hostFs()
  if (!fs) throw new Error('Removing installed packs requires the desktop app')
  const entry = entryOf(await rebuildInstalledPacks(), slug)
  if (!entry) return
  const path = await packFolderPath(slug)
  await projectPorts.whileReleased(path, async () => {
    await deleteMotionCopies(entry)
    await fs.rmdir(path)
    return null
  })
  await changePackEntry(slug, () => undefined)
  notifyPackInstalled(slug)
}
