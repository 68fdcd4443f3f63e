import { lstat, open, readdir } from 'node:fs/promises'
import { join } from 'node:path'

/**
 * Waits until a copied file or folder stands on the disk. A power cut could otherwise leave empty files under
 * names that promise their content, with the original gone.
 */
export async function flushToDisk(path: string): Promise<void> {
  const entry = await lstat(path)
  if (entry.isDirectory()) {
    for (const name of await readdir(path)) await flushToDisk(join(path, name))
  } else if (entry.isFile()) {
    // Some systems flush only what may be written; a copy of a read-only file then goes without.
    const file = await open(path).catch(() => null)
    await file?.datasync().catch(() => {})
    await file?.close()
  }
}
