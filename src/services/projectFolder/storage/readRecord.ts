import type { StorageBackend } from './storageBackend.ts'

export type RecordRead<T> = { state: 'ok'; value: T } | { state: 'missing' } | { state: 'unreadable' }

/** A JSON object from text; null for anything else, also for a file that a sync client has only half written. */
export function parseRecord<T extends object>(bytes: Uint8Array | null): T | null {
  if (!bytes) return null
  try {
    const value: unknown = JSON.parse(new TextDecoder().decode(bytes))
    return value && typeof value === 'object' && !Array.isArray(value) ? (value as T) : null
  } catch {
    return null
  }
}

/** Tells a file that is not there from one that can't be read now. Only the first may be replaced by a new one. */
export async function readRecord<T extends object>(backend: StorageBackend, path: string): Promise<RecordRead<T>> {
  try {
    const bytes = await backend.readFile(path)
    const value = parseRecord<T>(bytes)
    if (value) return { state: 'ok', value }
    return { state: bytes || (await backend.fileExists(path)) ? 'unreadable' : 'missing' }
  } catch {
    return { state: 'unreadable' }
  }
}
