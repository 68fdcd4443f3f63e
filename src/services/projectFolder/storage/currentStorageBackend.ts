/*
 * Chooses one storage back end at the first call and gives that same instance to later callers
 * until the setter replaces it or, with null, has the next call choose again.
 */
import { MemoryStorageBackend } from './memoryStorageBackend.ts'
import { OPFSStorageBackend } from './opfsStorageBackend.ts'
import type { StorageBackend } from './storageBackend.ts'

let current: StorageBackend | null = null

/** Where a page without the host keeps its projects. */
export function currentStorageBackend(): StorageBackend {
  const isPrivateStorageThere = typeof globalThis.navigator?.storage?.getDirectory === 'function'
  return (current ??= isPrivateStorageThere ? new OPFSStorageBackend() : new MemoryStorageBackend())
}
export function setCurrentStorageBackend(backend: StorageBackend | null): void {
  current = backend
}
