import { foldName } from '../fileNames.ts'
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
      const [source, target] = [at(from), at(to)]
      const bytes = await backend.readFile(source)
      if (!bytes) throw new Error(`rename source missing: ${from}`)
      if (source === target) return
      // On a disk that ignores case the old name is the new file's too, and deleting it would take both.
      const isRespelled = foldName(source) === foldName(target)
      if (isRespelled) {
        await backend.writeFile(`${target}.renaming`, bytes)
        await backend.deleteFile(source)
      }
      await backend.writeFile(target, bytes)
      await backend.deleteFile(isRespelled ? `${target}.renaming` : source)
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
