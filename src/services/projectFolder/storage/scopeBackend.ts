import { normalizeStoragePath, type StorageBackend } from './storageBackend.ts'

const scopes = new WeakMap<StorageBackend, { backend: StorageBackend; at: (path: string) => string }>()

/** The same place seen through another path. Optional operations exist only where the place has them. */
function mapBackendPaths(backend: StorageBackend, at: (path: string) => string): StorageBackend {
  const scoped: StorageBackend = {
    readFile: (path) => backend.readFile(at(path)),
    writeFile: (path, data) => backend.writeFile(at(path), data),
    deleteFile: (path) => backend.deleteFile(at(path)),
    fileExists: (path) => backend.fileExists(at(path)),
    readJSON: (path) => backend.readJSON(at(path)),
    writeJSON: (path, value) => backend.writeJSON(at(path), value),
    ...(backend.createDirectory && { createDirectory: (path) => backend.createDirectory!(at(path)) }),
    ...(backend.deleteDirectory && { deleteDirectory: (path) => backend.deleteDirectory!(at(path)) }),
    ...(backend.directoryExists && { directoryExists: (path) => backend.directoryExists!(at(path)) }),
    ...(backend.listDirectory && { listDirectory: (path) => backend.listDirectory!(at(path)) }),
    ...(backend.openLargeFile && { openLargeFile: (path) => backend.openLargeFile!(at(path)) }),
    ...(backend.isForeign && { isForeign: (path) => backend.isForeign!(at(path)) }),
    ...(backend.getAbsolutePath && { getAbsolutePath: (path) => backend.getAbsolutePath!(at(path)) }),
  }
  scopes.set(scoped, { backend, at })
  return scoped
}

export const scopeStorageBackend = (backend: StorageBackend, prefix: string): StorageBackend =>
  prefix ? mapBackendPaths(backend, (path) => `${prefix}/${path}`) : backend

const numbers = new WeakMap<StorageBackend, number>()
let lastNumber = 0

/**
 * Names a folder by where it really lies, so that everybody who works on it shares one lock and one manifest, through
 * whatever back end and prefix they reach it.
 */
export function storageKey(backend: StorageBackend, path: string): string {
  if (backend.getAbsolutePath) return folderKey(backend.getAbsolutePath(path))
  const scope = scopes.get(backend)
  if (scope) return storageKey(scope.backend, scope.at(path))
  if (!numbers.has(backend)) numbers.set(backend, ++lastNumber)
  return `place ${numbers.get(backend)}:${normalizeStoragePath(path)}`
}
/** The key of a folder of the host's disk. */
export const folderKey = (absolutePath: string): string => `/${normalizeStoragePath(absolutePath)}`

/** For messages: what kind of place it is. */
export const placeName = (backend: StorageBackend): string =>
  placeNameOf(scopes.get(backend)?.backend) ?? backend.constructor.name
const placeNameOf = (inner: StorageBackend | undefined): string | undefined => inner && placeName(inner)
