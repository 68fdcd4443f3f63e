import { AssetManifestFile } from '../projectFolder/assets/assetManifestFile.ts'
import { resolveAssetRelPath, type AssetEntry, type AssetManifest } from '../projectFolder/assets/assetRecords.ts'
import { getExtensionFromFilename, getMimeTypeFromFilename } from '../projectFolder/assets/mediaTypes.ts'
import { ProjectPaths } from '../projectFolder/project/projectLayout.ts'
import { readRecord } from '../projectFolder/storage/readRecord.ts'
import { storageKey } from '../projectFolder/storage/scopeBackend.ts'
import type { StorageBackend } from '../projectFolder/storage/storageBackend.ts'

interface Mirroring {
  /** The project that subscribes. */
  consumer: StorageBackend
  brand: StorageBackend | null
  brandId: string
  usedBrandAssetHashes: ReadonlySet<string>
}
interface BrandFile {
  hash: string
  path: string
  storedName: string
  entry?: AssetEntry
}

async function findBrandFiles(brand: StorageBackend, hashes: ReadonlySet<string>): Promise<BrandFile[]> {
  const manifest = await readRecord<AssetManifest>(brand, ProjectPaths.ASSET_MANIFEST)
  const entries = new Map(Object.entries((manifest.state === 'ok' && manifest.value.assets) || {}))
  const names = ((await brand.listDirectory?.(ProjectPaths.ASSETS_DIR)) ?? []).map(({ name }) => name)
  return [...hashes].flatMap((hash) => {
    // It becomes a file's name here.
    if (!/^\w+$/.test(hash)) return []
    const entry = entries.get(hash)
    const unlisted = names.find((name) => name.startsWith(`${hash}.`))
    const path = entry ? resolveAssetRelPath(entry) : unlisted && `${ProjectPaths.ASSETS_DIR}/${unlisted}`
    const extension = path && getExtensionFromFilename(path)
    return extension ? [{ hash, path, storedName: `${hash}.${extension}`, ...(entry && { entry }) }] : []
  })
}

function entryFor({ hash, storedName, entry }: BrandFile, fileSize: number, mirroredFromBrandId: string): AssetEntry {
  if (entry) {
    // Renditions are files of the brand's folder.
    const { renditions: _renditions, ...fields } = entry
    return { ...fields, storedName, mirroredFromBrandId }
  }
  const mimeType = getMimeTypeFromFilename(storedName)
  const importedAt = new Date().toISOString()
  return { hash, originalName: storedName, mimeType, fileSize, importedAt, storedName, mirroredFromBrandId }
}

/** Copies the brand's pictures into the project, which then shows them while the brand is out of reach. */
export async function mirrorBrandAssets(mirroring: Mirroring): Promise<void> {
  const { consumer, brand, brandId, usedBrandAssetHashes } = mirroring
  if (!brand || !usedBrandAssetHashes.size || storageKey(brand, '') === storageKey(consumer, '')) return
  const files = await findBrandFiles(brand, usedBrandAssetHashes)
  if (!files.length) return
  const manifestFile = new AssetManifestFile(consumer)
  const known = (await manifestFile.load()).assets
  const mirrored: { file: BrandFile; size: number }[] = []
  for (const file of files) {
    // The project has the medium already, under a name of its own.
    if (known[file.hash] && known[file.hash]!.storedName !== file.storedName) continue
    const target = `${ProjectPaths.ASSETS_DIR}/${file.storedName}`
    const isThere = await consumer.fileExists(target)
    if (isThere && known[file.hash]?.mirroredFromBrandId === brandId) continue
    const bytes = isThere && file.entry ? null : await brand.readFile(file.path).catch(() => null)
    if (!isThere && !bytes) continue
    if (!isThere) await consumer.writeFile(target, bytes!)
    mirrored.push({ file, size: bytes?.length ?? 0 })
  }
  if (mirrored.length) await manifestFile.change((manifest) => noteMirrored(manifestFile, manifest, mirrored, brandId))
}

async function noteMirrored(
  manifestFile: AssetManifestFile,
  manifest: AssetManifest,
  mirrored: readonly { file: BrandFile; size: number }[],
  brandId: string,
): Promise<void> {
  let isChanged = false
  for (const { file, size } of mirrored) {
    const own = manifest.assets[file.hash]
    if (own && (own.storedName !== file.storedName || own.mirroredFromBrandId === brandId)) continue
    manifest.assets[file.hash] = own ? { ...own, mirroredFromBrandId: brandId } : entryFor(file, size, brandId)
    isChanged = true
  }
  if (isChanged) await manifestFile.save(manifest)
}
