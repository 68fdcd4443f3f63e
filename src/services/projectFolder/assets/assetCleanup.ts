import { ensureLibraryReady } from '../library/libraryReady.ts'
import { getLibraryService } from '../library/LibraryService.ts'
import { ProjectPaths } from '../project/projectLayout.ts'
import { folderKey, scopeStorageBackend } from '../storage/scopeBackend.ts'
import type { AssetService } from './AssetService.ts'
import type { AssetEntry } from './assetRecords.ts'
import { AssetCensusAbort, takeAssetCensus } from './assetUsage.ts'
import { renditionKeys } from './renditions.ts'

export interface UnusedAssets {
  /** Without renditions: they go with their originals. */
  unused: AssetEntry[]
  scannedFiles: number
  totalBytes: number
}

const projectOf = (assets: AssetService) => scopeStorageBackend(assets.getStorageBackend(), assets.getProjectPath())

/** What is dropped on a slide of another project stays in this one, and that slide points here. */
async function readBorrowers(assets: AssetService): Promise<string[]> {
  const fs = globalThis.desktopAPI?.fs
  const id = (await projectOf(assets).readJSON<{ id?: string }>(ProjectPaths.PROJECT_HESK))?.id
  if (!fs || !id) return []
  await ensureLibraryReady()
  const library = getLibraryService()
  const folder = assets.getFolderPath()
  const own = `${folderKey(folder)}/`
  // Also in an address of the host's, as layers keep it that were pasted there.
  const names = [id, folder, folder.split('/').map(encodeURIComponent).join('/')]
  const texts: string[] = []
  for (const { origin, filePath, name } of library.listAllFiles()) {
    // Shared projects get copies.
    if (origin === 'shared' || folderKey(filePath).startsWith(own)) continue
    const bytes = await fs.readFile(filePath)
    if (!bytes && (await fs.exists(filePath)))
      throw new AssetCensusAbort(`"${name}" can't be read right now, and may show media of this project.`)
    const text = new TextDecoder().decode(bytes ?? undefined)
    if (names.some((one) => text.includes(one))) texts.push(text)
  }
  return texts
}

const sizeOf = (entries: readonly AssetEntry[]) => entries.reduce((sum, { fileSize }) => sum + (fileSize || 0), 0)

async function findUnused(assets: AssetService) {
  const { usedHashes, filesScanned } = await takeAssetCensus(projectOf(assets), await readBorrowers(assets))
  const entries = await assets.getAllAssets()
  if (entries.length && !usedHashes.size)
    throw new AssetCensusAbort(
      `The census found zero asset references across ${filesScanned.length} file(s), but the project's assets folder is not empty. This looks like an unrecognized project layout, not a project with no assets in use — aborting rather than offer to delete everything.`,
    )
  const renditions = new Set(entries.flatMap(renditionKeys))
  const needed = new Set(entries.filter(({ hash }) => usedHashes.has(hash)).flatMap(renditionKeys))
  const isFree = ({ hash }: AssetEntry) => !usedHashes.has(hash) && !needed.has(hash)
  const withRenditions = (originals: readonly AssetEntry[]) => {
    const keys = new Set(originals.flatMap(renditionKeys))
    return [...originals, ...entries.filter((entry) => keys.has(entry.hash) && isFree(entry))]
  }
  const unused = entries.filter((entry) => isFree(entry) && !renditions.has(entry.hash))
  return { unused, withRenditions, scannedFiles: filesScanned.length }
}

export async function scanUnusedAssets(assets: AssetService): Promise<UnusedAssets> {
  const { unused, withRenditions, scannedFiles } = await findUnused(assets)
  return { unused, scannedFiles, totalBytes: sizeOf(withRenditions(unused)) }
}

/** Counts anew, and deletes only what the person was shown and is still unused. */
export async function deleteScannedAssets(assets: AssetService, shown: readonly AssetEntry[]) {
  const { unused, withRenditions } = await findUnused(assets)
  const doomed = unused.filter(({ hash }) => shown.some((entry) => entry.hash === hash))
  const all = withRenditions(doomed)
  for (const { hash } of all) await assets.deleteAsset(hash, true)
  return { deletedCount: doomed.length, freedBytes: sizeOf(all) }
}

export async function screenRenditionStats(assets: AssetService): Promise<{ count: number; totalBytes: number }> {
  const renditions = await assets.listVideoRenditions()
  return { count: renditions.length, totalBytes: sizeOf(renditions) }
}
