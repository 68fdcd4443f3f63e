import type { CatalogPack } from '../../services/packs/catalogClient.ts'
import type { MirrorOptions } from '../../services/packs/mirrorPackFiles.ts'
import { findPackFolder, notifyPackInstalled, packFolderPath, packProjectId } from '../../services/packs/packFolder.ts'
import { stampPackOrigin, type PackOrigin } from '../../services/packs/packManifest.ts'
import { entryOf, isNewerThanCopy, type InstalledPackEntry } from '../../services/packs/packRegistry.ts'
import { syncPackToLibrary } from '../../services/packs/packSync.ts'
import { isOnDisk } from '../../services/projectFolder/project/workspaceFolders.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { findCatalogPack, readLatestCatalog, refreshInstalledPacks } from './catalog.ts'
import { hydratePack, runPackTask, type HydrationLevel } from './packHydration.ts'

export type PackUpdateCheck = 'current' | 'update-available' | 'offline'
const { getState } = useEditorStore

const readLatest = async (slug: string): Promise<CatalogPack | undefined> =>
  (await readLatestCatalog()).find((pack) => pack.slug === slug)

function levelOf({ hydration, items }: InstalledPackEntry): HydrationLevel {
  const chosen = Object.entries(items).map(([relPath, { size }]) => ({ relPath, sizeBytes: size }))
  if (hydration === 'full') return 'full'
  return hydration === 'partial' && chosen.length ? { items: chosen } : 'previews'
}

/** Brings the installed copy to the catalogue's version, as much of it as was there. It tells its own failures. */
export function runPackUpdate(slug: string): Promise<void> {
  const label = `Updating "${findCatalogPack(slug)?.name ?? slug}"`
  const task = { slug, prefix: 'pack-update', kind: 'sync', label, failureText: 'Pack update failed' } as const
  return runPackTask(task, async (options) => {
    await refreshInstalledPacks()
    const entry = entryOf(getState().installedPacks, slug)
    if (!entry) throw new Error(`Pack "${slug}" is not installed.`)
    if (!(await readLatest(slug))) throw new Error(`Pack "${slug}" is no longer available on Vantry.`)
    await hydratePack(slug, levelOf(entry), { ...options, force: true })
    return `"${getState().installedPacks[slug]!.name}" updated.`
  })
}

export async function checkPackUpdate({ packSlug, originVersion, downloadedAt }: PackOrigin): Promise<PackUpdateCheck> {
  try {
    const pack = await readLatest(packSlug)
    return pack && isNewerThanCopy(pack, originVersion, downloadedAt) ? 'update-available' : 'current'
  } catch {
    return 'offline'
  }
}

/** The latest version in a new folder: the project that somebody works in stays as it is. */
export async function downloadPackUpdateCopy(slug: string, options: MirrorOptions = {}) {
  let folderName = `${slug}-updated`
  for (let count = 2; await isOnDisk(await packFolderPath(folderName)); count++) folderName = `${slug}-updated-${count}`
  const folder = await findPackFolder(folderName)
  await syncPackToLibrary(slug, { ...options, folder, force: true })
  await stampPackOrigin(folder, slug, findCatalogPack(slug))
  notifyPackInstalled(folderName)
  return { projectPath: folder.path, projectId: packProjectId(folderName), folderName }
}
