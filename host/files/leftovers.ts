import { lstat, readdir, rm } from 'node:fs/promises'
import { join } from 'node:path'

const temporaryName = /^\..+\.tmp-[0-9a-z]{8}$/
const DAY_MS = 24 * 60 * 60 * 1000
const swept = new Set<string>()

/** A killed copy of a long video leaves gigabytes under a hidden name. Looks once per folder and run. */
export async function sweepLeftovers(folder: string): Promise<void> {
  if (swept.has(folder)) return
  swept.add(folder)
  const names = await readdir(folder).catch(() => [])
  for (const name of names.filter((entry) => temporaryName.test(entry))) {
    const path = join(folder, name)
    // Not the modification time: a copy can inherit its source's. A young one may still be in the making.
    const entry = await lstat(path).catch(() => null)
    if (entry && Date.now() - entry.ctimeMs > DAY_MS) await rm(path, { recursive: true, force: true }).catch(() => {})
  }
}
