import { foldName } from '../fileNames.ts'
import { folderKey } from '../storage/scopeBackend.ts'
import { heldLockKeys, withKeyLock } from './projectPathLock.ts'

/** The one key of a file for everybody who changes it: "path:" and where it lies. */
export const fileWriteKey = (path: string): string => `path:${foldName(folderKey(path))}`

/**
 * Whoever changes a project's file does it as a job of this chain, and reads what it starts from inside the job: two
 * writers side by side would lose each other's changes.
 */
export const enqueueKeyedWrite = <T>(key: string, job: () => Promise<T>): Promise<T> => withKeyLock(`write ${key}`, job)

/**
 * For a change that reads before it writes: it counts as waiting from its call on. A window that closes while a slow
 * drive still reads would lose it.
 */
export function countAsWrite<T>(change: Promise<T>): Promise<T> {
  enqueueKeyedWrite('change', () => change).catch(() => {})
  return change
}

export const isAnyWriteWaiting = (): boolean => heldLockKeys().some((key) => key.startsWith('write '))
