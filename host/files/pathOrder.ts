import { resolve, sep } from 'node:path'

interface Change {
  paths: string[]
  done: Promise<void>
}
const changes = new Set<Change>()

/** Ends in a separator, so that one path's text begins with another's only when it lies below it. */
const key = (path: string) => resolve(path).toLowerCase() + sep
const touch = (one: string, other: string) => one.startsWith(other) || other.startsWith(one)
const earlierAt = (paths: string[]) =>
  [...changes].filter((change) => change.paths.some((path) => paths.some((own) => touch(path, own))))

/**
 * Runs a change of files after all earlier ones at the same paths, above or below them. Without this the older
 * of two saves can end last, and win. Never call it from inside a change.
 */
export async function inPathOrder<T>(paths: string[], change: () => Promise<T>): Promise<T> {
  const keys = paths.map(key)
  const run = Promise.all(earlierAt(keys).map((earlier) => earlier.done)).then(change)
  const own: Change = {
    paths: keys,
    done: run.then(
      () => {},
      () => {},
    ),
  }
  changes.add(own)
  try {
    return await run
  } finally {
    changes.delete(own)
  }
}

/** A reader that asks right after a write sees what was written. */
export async function afterChangesAt(path: string): Promise<void> {
  await Promise.all(earlierAt([key(path)]).map((earlier) => earlier.done))
}

/** For the end of the program: whatever was asked for until now. */
export async function afterAllChanges(): Promise<void> {
  await Promise.all([...changes].map((change) => change.done))
}
