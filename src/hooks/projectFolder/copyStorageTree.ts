import { joinStoragePath, type StorageBackend } from '../../services/projectFolder/storage/storageBackend.ts'

/** Copies a folder with everything in it and answers the number of files. A file that can't be copied fails it all. */
export async function copyStorageTree(
  source: StorageBackend,
  target: StorageBackend,
  sourceFolder: string,
  targetFolder: string,
  concurrency = 4,
): Promise<number> {
  const entries = (await source.listDirectory?.(sourceFolder).catch(() => [])) ?? []
  let copied = 0
  const waiting = entries[Symbol.iterator]()
  const work = async () => {
    for (const { name, type } of waiting) {
      const [from, to] = [joinStoragePath(sourceFolder, name), joinStoragePath(targetFolder, name)]
      if (type === 'directory') {
        // Not `+=`: it would add to the count of before the wait.
        const below = await copyStorageTree(source, target, from, to, concurrency)
        copied += below
        continue
      }
      const content = (await source.openLargeFile?.(from).catch(() => null)) ?? (await source.readFile(from))
      if (!content && (await source.fileExists(from))) throw new Error(`${from} can't be read right now`)
      if (!content) continue
      await target.writeFile(to, content)
      copied++
    }
  }
  await Promise.all(Array.from({ length: concurrency }, work))
  return copied
}
