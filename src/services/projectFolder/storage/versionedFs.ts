import { foldName } from '../fileNames.ts'
import type { VersionedFs } from '../versionedFileWriter.ts'
import { normalizeStoragePath, type StorageBackend } from './storageBackend.ts'

const views = new WeakMap<StorageBackend, VersionedFs>()

/** The writer's view of a storage place. One per place, since the writer remembers its last snapshots by it. */
export function toVersionedFs(backend: StorageBackend): VersionedFs {
  const known = views.get(backend)
  if (known) return known
  const at = normalizeStoragePath
  const isListed = async (...paths: string[]) => {
    const folder = paths[0]!.slice(0, Math.max(0, paths[0]!.lastIndexOf('/')))
    const entries = await backend.listDirectory?.(folder).catch(() => [])
    const names = new Set(entries?.map(({ name }) => name))
    return paths.every((path) => names.has(path.slice(path.lastIndexOf('/') + 1)))
  }
  const view: VersionedFs = {
    readFile: (path) => backend.readFile(at(path)).catch(() => null),
    writeFile: (path, data) => backend.writeFile(at(path), data),
    async rename(from, to) {
      const [source, target] = [at(from), at(to)]
      const bytes = await backend.readFile(source)
      if (!bytes) throw new Error(`rename source missing: ${from}`)
      if (source === target) return
      await backend.writeFile(target, bytes)
      // On a disk that ignores case both are one file, which keeps its old spelling.
      if (foldName(source) !== foldName(target) || (await isListed(source, target))) await backend.deleteFile(source)
    },
    deleteFile: (path) => backend.deleteFile(at(path)).catch(() => {}),
    fileExists: (path) => backend.fileExists(at(path)),
    isForeign: (path) => backend.isForeign?.(at(path)) ?? false,
    async listDirectory(path) {
      const entries = await backend.listDirectory?.(at(path)).catch(() => [])
      return (entries ?? []).filter((entry) => entry.type === 'file').map((entry) => entry.name)
    },
  }
  views.set(backend, view)
  return view
}
