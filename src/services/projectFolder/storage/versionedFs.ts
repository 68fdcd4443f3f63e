import type { VersionedFs } from '../versionedFileWriter.ts'
import { normalizeStoragePath, type StorageBackend } from './storageBackend.ts'

const views = new WeakMap<StorageBackend, VersionedFs>()

/** The writer's view of a storage place. One per place, since the writer remembers its last snapshots by it. */
export function toVersionedFs(backend: StorageBackend): VersionedFs {
  const known = views.get(backend)
  if (known) return known
  const at = normalizeStoragePath
  const view: VersionedFs = {
    readFile: (path) => backend.readFile(at(path)).catch(() => null),
    writeFile: (path, data) => backend.writeFile(at(path), data),
    async rename(from, to) {
      const bytes = await backend.readFile(at(from))
      if (!bytes) throw new Error(`rename source missing: ${from}`)
      await backend.writeFile(at(to), bytes)
      await backend.deleteFile(at(from))
    },
    deleteFile: (path) => backend.deleteFile(at(path)).catch(() => {}),
    fileExists: (path) => backend.fileExists(at(path)),
    async listDirectory(path) {
      const entries = await backend.listDirectory?.(at(path)).catch(() => [])
      return (entries ?? []).filter((entry) => entry.type === 'file').map((entry) => entry.name)
    },
  }
  views.set(backend, view)
  return view
}
