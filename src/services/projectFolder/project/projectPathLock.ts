import { foldName } from '../fileNames.ts'
import { folderKey, storageKey } from '../storage/scopeBackend.ts'
import { ChangedElsewhereError, type StorageBackend } from '../storage/storageBackend.ts'

const tails = new Map<string, Promise<unknown>>()

/**
 * Runs one piece of work at a time per key, in the order of the calls. Never call it from inside the work: it would
 * wait for itself. What may run inside has a variant of its own that takes no lock.
 */
export function withKeyLock<T>(key: string, work: () => Promise<T> | T): Promise<T> {
  const turn = (tails.get(key) ?? Promise.resolve()).then(work)
  const tail = turn.then(
    () => {},
    () => {},
  )
  tails.set(key, tail)
  void tail.then(() => {
    if (tails.get(key) === tail) tails.delete(key)
  })
  return turn
}

/** For work that reads a file and writes it changed: once more when another computer wrote it in between. */
export const withChangeLock = <T>(key: string, work: () => Promise<T> | T): Promise<T> =>
  withKeyLock(key, async () => {
    try {
      return await work()
    } catch (error) {
      if (!(error instanceof ChangedElsewhereError)) throw error
      return work()
    }
  })

/** Before the window closes: waits for the work of all keys, and for what that asks for in its turn. */
export async function lockedWorkDone(): Promise<void> {
  while (tails.size) await Promise.all(tails.values())
}
export const heldLockKeys = (): string[] => [...tails.keys()]

/** For reading and writing one file of a project as one step. */
export const withProjectFileLock = <T>(project: StorageBackend, filename: string, work: () => Promise<T>): Promise<T> =>
  withChangeLock(`file ${storageKey(project, `files/${filename}`)}`, work)

const isPlaceKey = (path: string) => path.startsWith('place ')
/**
 * For a project's media and swatches: whoever changes `settings/assets.json` or `settings/swatches.json` holds it.
 * Takes a folder of the host's disk, or a `storageKey`.
 */
export const withProjectPathLock = <T>(projectPath: string, work: () => Promise<T> | T): Promise<T> =>
  withChangeLock(`media ${foldName(isPlaceKey(projectPath) ? projectPath : folderKey(projectPath))}`, work)
