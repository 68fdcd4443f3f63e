import { hasHost } from '../../app/hasHost.ts'
import { currentStorageBackend } from '../storage/currentStorageBackend.ts'
import { DesktopStorageBackend } from '../storage/desktopStorageBackend.ts'
import { folderKey, storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { AssetService } from './AssetService.ts'
import type { AssetImportResult } from './assetRecords.ts'

const services = new Map<string, AssetService>()

/** On the host's disk a service knows its folder by the absolute path, whoever asked for it first. */
function makeService(storage: StorageBackend, projectPath: string): AssetService {
  const folder = storage.getAbsolutePath?.(projectPath)
  return folder ? new AssetService(folder, new DesktopStorageBackend('')) : new AssetService(projectPath, storage)
}

/** The one service of a project folder in this window, whichever way the folder is reached. */
export function getAssetService(storage: StorageBackend, projectPath = ''): AssetService {
  const key = storageKey(storage, projectPath)
  const service = services.get(key) ?? makeService(storage, projectPath)
  services.set(key, service)
  return service
}

/** Without waiting, and for any folder: nothing is read before the first question. Null without a path. */
export function getAssetServiceForProjectPath(projectPath: string | null | undefined): AssetService | null {
  if (!projectPath) return null
  const open = services.get(folderKey(projectPath))
  if (open) return open
  return getAssetService(hasHost() ? new DesktopStorageBackend('') : currentStorageBackend(), projectPath)
}
/** For code that wrote `settings/assets.json` itself. */
export function invalidateAssetServiceManifestForPath(projectPath: string): void {
  getAssetServiceForProjectPath(projectPath)?.invalidateManifest()
}

/** For code that only holds a back end of the project folder. */
export async function importBlobToProjectStorage(
  backend: StorageBackend,
  blob: Blob,
  name: string,
): Promise<Omit<AssetImportResult, 'hash'> & { assetHash: string }> {
  const { hash, ...result } = await getAssetService(backend).importBlob(blob, name)
  return { assetHash: hash, ...result }
}
