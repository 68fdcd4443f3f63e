import type { AssetService } from '../projectFolder/assets/AssetService.ts'
import { storedAssetSource, type AssetEntry } from '../projectFolder/assets/assetRecords.ts'
import { getAssetServiceForProjectPath } from '../projectFolder/assets/assetServices.ts'
import { assetHashOf } from '../projectFolder/assets/mediaSwatches.ts'
import { getExtensionFromMimeType } from '../projectFolder/assets/mediaTypes.ts'
import { copyProvenance } from '../projectFolder/assets/projectCopies.ts'
import { collectSlideAssetRefs } from '../projectFolder/project/folderReaders.ts'
import { hostFs } from '../projectFolder/project/workspaceFolders.ts'
import { loadThemeSwatches } from './themeContent.ts'

async function copyAsset(source: AssetService, target: AssetService, entry: AssetEntry): Promise<string | null> {
  const { hash, originalName, mimeType, dimensions, duration } = entry
  const bytes = await source.getAssetData(hash)
  if (!bytes) return null
  const provenance = copyProvenance({ sourceProjectPath: source.getFolderPath(), sourcePath: storedAssetSource(entry) })
  await target.commitImport({
    hash,
    originalName,
    mimeType,
    fileSize: bytes.byteLength,
    extension: getExtensionFromMimeType(mimeType),
    write: (relPath) => target.getStorageBackend().writeFile(target.getPath(relPath), bytes),
    extra: { provenance, ...(dimensions && { dimensions }), ...(duration !== undefined && { duration }) },
  })
  return entry.storedName || hash
}

/** Brings the pictures and clips that slides use into another project. Answers the names of those that it lacked. */
export async function copyAssetsForSlides(
  sourcePath: string,
  targetPath: string,
  slides: readonly unknown[],
): Promise<string[]> {
  const [source, target] = [getAssetServiceForProjectPath(sourcePath), getAssetServiceForProjectPath(targetPath)]
  if (!hostFs() || !source || !target || source === target) return []
  const { assetHashes, swatchIds } = collectSlideAssetRefs(slides)
  if (swatchIds.size) {
    const swatches = await loadThemeSwatches(sourcePath).catch(() => ({}) as Record<string, never>)
    for (const id of swatchIds) {
      const hash = swatches[id] && assetHashOf(swatches[id])
      if (hash) assetHashes.add(hash)
    }
  }
  if (!assetHashes.size) return []
  const { assets } = await source.loadManifest()
  const copied: string[] = []
  for (const hash of assetHashes) {
    if (!Object.hasOwn(assets, hash) || (await target.getAssetEntry(hash))) continue
    const name = await copyAsset(source, target, assets[hash]!)
    if (name) copied.push(name)
  }
  return copied
}

export async function storeFileAsProjectAsset(projectPath: string, file: File): Promise<{ hash: string } | null> {
  const assets = hostFs() && getAssetServiceForProjectPath(projectPath)
  return assets ? { hash: (await assets.importAsset(file)).hash } : null
}

/** Addresses of a theme's pictures, good until it is disposed of. */
export function createThemeAssetResolver(projectPath: string) {
  const urls = new Map<string, string>()
  return {
    async getUrl(hash: string): Promise<string | null> {
      const blob = urls.has(hash)
        ? null
        : await getAssetServiceForProjectPath(projectPath)
            ?.getAssetBlob(hash)
            .catch(() => null)
      if (blob && !urls.has(hash)) urls.set(hash, URL.createObjectURL(blob))
      return urls.get(hash) ?? null
    },
    dispose(): void {
      urls.forEach((url) => URL.revokeObjectURL(url))
      urls.clear()
    },
  }
}
