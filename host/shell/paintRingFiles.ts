import { open, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { ring } from '../../bridge/paintRoad.ts'

async function beginsWith(path: string, word: string): Promise<boolean> {
  const file = await open(path).catch(() => null)
  if (!file) return false
  try {
    const { buffer } = await file.read(Buffer.alloc(word.length), 0, word.length, 0)
    return buffer.toString('latin1') === word
  } finally {
    await file.close()
  }
}

/** The browser names the files of its pages as it likes: they are known by their first bytes alone. */
export async function findRingFiles(profileFolder: string, word: string): Promise<string[]> {
  if (!word.startsWith(ring.mark)) return []
  const folder = join(profileFolder, 'Default', 'File System')
  const entries = await readdir(folder, { recursive: true, withFileTypes: true }).catch(() => [])
  const paths = entries.filter((entry) => entry.isFile()).map((entry) => join(entry.parentPath, entry.name))
  const found = await Promise.all(paths.map((path) => beginsWith(path, word).catch(() => false)))
  return paths.filter((_, index) => found[index])
}

export const removeRingFile = (path: string): Promise<void> => rm(path, { force: true }).catch(() => {})

/** What a program left that ended without warning. */
export async function removeRingFiles(profileFolder: string): Promise<void> {
  await Promise.all((await findRingFiles(profileFolder, ring.mark)).map(removeRingFile))
}
