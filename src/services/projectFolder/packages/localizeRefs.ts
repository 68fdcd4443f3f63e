import type { AssetService } from '../assets/AssetService.ts'
import type { LibraryAssetRef } from '../assets/assetPorts.ts'
import { storedAssetSource } from '../assets/assetRecords.ts'
import { getAssetService } from '../assets/assetServices.ts'
import { findLibraryAsset } from '../assets/libraryAssets.ts'
import type { HeskFile } from '../../../model/records.ts'
import { withProjectFileLock } from '../project/projectPathLock.ts'
import { scopeStorageBackend } from '../storage/scopeBackend.ts'
import { joinStoragePath, type StorageBackend } from '../storage/storageBackend.ts'

type Records = Record<string, unknown>
export interface LocalizeOptions {
  readLibraryBytes?: (reference: LibraryAssetRef) => Promise<Blob | null>
  keepLibraryRef?: (reference: LibraryAssetRef, holder: Records) => boolean
}
export interface LocalizeResult {
  rewritten: number
  missing: LibraryAssetRef[]
}
const types: Record<string, string> = {
  mp4: 'video/mp4',
  m4v: 'video/mp4',
  webm: 'video/webm',
  mov: 'video/quicktime',
  png: 'image/png',
  jpg: 'image/jpeg',
  jpeg: 'image/jpeg',
  webp: 'image/webp',
  gif: 'image/gif',
}
export const mimeTypeForAssetPath = (path: string): string =>
  types[/\.([^./\\]+)$/.exec(path)?.[1]?.toLowerCase() ?? ''] ?? 'application/octet-stream'

export async function readLibraryBytes(reference: LibraryAssetRef): Promise<Blob | null> {
  const path = await findLibraryAsset(reference).catch(() => null)
  const bytes = path && (await globalThis.desktopAPI?.fs?.readFile(path).catch(() => null))
  return bytes ? new Blob([new Uint8Array(bytes)], { type: mimeTypeForAssetPath(reference.relPath) }) : null
}

interface LocalAsset {
  hash: string
  swatchId: string
  src: string
}
const identityOf = ({ projectId, relPath }: LibraryAssetRef) => `${projectId}\0${relPath}`

/** Each file is imported once for a whole run, however often it is used. */
function createImporter(assets: AssetService, read: NonNullable<LocalizeOptions['readLibraryBytes']>) {
  const known = new Map<string, Promise<LocalAsset | null>>()
  const importLibraryAssetOnce = async (reference: LibraryAssetRef): Promise<LocalAsset | null> => {
    const blob = await read(reference)
    if (!blob) return null
    const name = reference.relPath.split('/').pop() || 'asset'
    const { hash, swatchId, extension } = await assets.importBlob(blob, name)
    const entry = await assets.getAssetEntry(hash)
    return { hash, swatchId, src: entry ? storedAssetSource(entry) : `../assets/${hash}.${extension}` }
  }
  return (reference: LibraryAssetRef) => {
    const key = identityOf(reference)
    const asset = known.get(key) ?? importLibraryAssetOnce(reference)
    known.set(key, asset)
    return asset
  }
}

const libraryRefIn = (value: unknown): LibraryAssetRef | null => {
  const reference = (value as { library?: Partial<LibraryAssetRef> } | null)?.library
  return typeof reference?.relPath === 'string' ? (reference as LibraryAssetRef) : null
}

/** Brings what slides use of other projects into their own. Changes the slides in place. */
export async function localizeLibraryAssetRefs(
  slides: readonly { variants?: object }[],
  assets: AssetService,
  options: LocalizeOptions = {},
): Promise<LocalizeResult> {
  const importAsset = createImporter(assets, options.readLibraryBytes ?? readLibraryBytes)
  const missing = new Map<string, LibraryAssetRef>()
  let rewritten = 0
  const replace = async (holder: Records, key: string, reference: LibraryAssetRef) => {
    if (options.keepLibraryRef?.(reference, holder)) return
    const asset = await importAsset(reference)
    if (!asset) {
      missing.set(identityOf(reference), reference)
      return
    }
    holder[key] = { swatchId: asset.swatchId, source: 'project' }
    if (key === 'assetRef') {
      holder.assetHash = asset.hash
      if (typeof holder.src === 'string') holder.src = asset.src
    }
    rewritten++
  }
  const walk = async (value: unknown): Promise<void> => {
    if (!value || typeof value !== 'object') return
    for (const [key, item] of Object.entries(value)) {
      const reference = libraryRefIn(item)
      if (reference) await replace(value as Records, key, reference)
      else await walk(item)
    }
  }
  for (const slide of slides) await walk(slide?.variants)
  return { rewritten, missing: [...missing.values()] }
}

async function listHeskFiles(project: StorageBackend, folder: string): Promise<string[]> {
  const found: string[] = []
  for (const { name, type } of (await project.listDirectory?.(folder).catch(() => [])) ?? []) {
    if (name.startsWith('.')) continue
    const path = `${folder}/${name}`
    if (type === 'directory') found.push(...(await listHeskFiles(project, path)))
    else if (name.endsWith('.hesk')) found.push(path)
  }
  return found
}

/** The same for every file of a project folder. */
export async function localizeProjectFileAssetRefs(
  projectPath: string,
  backend: StorageBackend,
  options: LocalizeOptions = {},
): Promise<LocalizeResult & { filesChanged: string[] }> {
  const project = scopeStorageBackend(backend, projectPath)
  const assets = getAssetService(backend, projectPath)
  const result: LocalizeResult & { filesChanged: string[] } = { rewritten: 0, missing: [], filesChanged: [] }
  for (const path of await listHeskFiles(project, 'files')) {
    await withProjectFileLock(project, path.slice('files/'.length), async () => {
      const file = await project.readJSON<HeskFile>(path).catch(() => null)
      if (!Array.isArray(file?.slides)) return
      const { rewritten, missing } = await localizeLibraryAssetRefs(file.slides, assets, options)
      result.missing.push(...missing)
      if (!rewritten) return
      await project.writeJSON(path, file)
      result.rewritten += rewritten
      result.filesChanged.push(joinStoragePath(projectPath, path))
    })
  }
  return result
}
