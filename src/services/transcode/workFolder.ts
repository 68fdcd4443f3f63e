import { generateUuid } from '../../model/ids.ts'

/** An export that still runs after this time has ended with its window. */
const oldestRunMs = 24 * 3600 * 1000

/** What exports left behind whose window ended. */
async function sweep(parent: string): Promise<void> {
  const { fs } = globalThis.desktopAPI!
  for (const { name, isDirectory } of await fs.readdir(parent)) {
    const startedAt = Number.parseInt(name, 10)
    if (isDirectory && startedAt < Date.now() - oldestRunMs) await fs.rmdir(`${parent}/${name}`)
  }
}

/** A folder for what an export makes on its way. It is gone afterwards, whatever happened. */
export async function withWorkFolder<T>(kind: string, work: (folder: string) => Promise<T>): Promise<T> {
  const { fs, getUserDataPath } = globalThis.desktopAPI!
  const parent = `${await getUserDataPath()}/${kind}`
  const folder = `${parent}/${Date.now()}-${generateUuid().slice(0, 6)}`
  await fs.mkdir(folder)
  void sweep(parent).catch(() => {})
  try {
    return await work(folder)
  } finally {
    await fs.rmdir(folder).catch(() => {})
  }
}
