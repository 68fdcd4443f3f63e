import type { Swatch } from '../../../fills/swatchRef.ts'
import { readRecord } from '../storage/readRecord.ts'
import { storageKey } from '../storage/scopeBackend.ts'
import type { StorageBackend } from '../storage/storageBackend.ts'
import { ProjectPaths } from './projectLayout.ts'
import { withChangeLock } from './projectPathLock.ts'

export type SwatchMap = Record<string, Swatch>
/** `settings/swatches.json`. The other members are an older layout's and stay as they are. */
export interface SwatchesFile {
  swatches?: SwatchMap
  [member: string]: unknown
}

export class UnreadableFileError extends Error {
  constructor(path: string) {
    super(`${path} can't be read right now`)
  }
}

/** Null when there is none; fails when there is one that can't be read now. The back end is the project's own. */
export async function readSwatches(backend: StorageBackend): Promise<SwatchesFile | null> {
  const found = await readRecord<SwatchesFile>(backend, ProjectPaths.SWATCHES_JSON)
  if (found.state === 'unreadable') throw new UnreadableFileError(ProjectPaths.SWATCHES_JSON)
  return found.state === 'ok' ? found.value : null
}

/**
 * The only writer of a project's swatches: one change at a time, each from what the file holds then. `change` answers
 * the new file, or nothing to leave it alone. It may run while the media lock is held, never the other way round.
 */
export function changeSwatches(
  backend: StorageBackend,
  change: (file: SwatchesFile) => SwatchesFile | null | Promise<SwatchesFile | null>,
): Promise<SwatchesFile> {
  return withChangeLock(`swatches ${storageKey(backend, '')}`, async () => {
    const found = (await readSwatches(backend)) ?? {}
    const changed = await change(found)
    if (changed) await backend.writeJSON(ProjectPaths.SWATCHES_JSON, changed)
    return changed ?? found
  })
}
