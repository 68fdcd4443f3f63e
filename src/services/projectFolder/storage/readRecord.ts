import { soundRecord } from './soundRecords.ts'
import type { StorageBackend } from './storageBackend.ts'

export type RecordRead<T> = { state: 'ok'; value: T } | { state: 'missing' } | { state: 'unreadable' }

/**
 * Null for missing bytes and for anything that is no JSON, as a file that a sync client has only half written.
 * With its path, a file of a project has its lists and names checked.
 */
export function parseJson<T = unknown>(bytes: Uint8Array | null, path = ''): T | null {
  try {
    return bytes && soundRecord(path, JSON.parse(new TextDecoder().decode(bytes)) as T)
  } catch {
    return null
  }
}
/** As `parseJson`, but only an object will do. */
export function parseRecord<T extends object>(bytes: Uint8Array | null, path = ''): T | null {
  const value = parseJson(bytes, path)
  return value && typeof value === 'object' && !Array.isArray(value) ? (value as T) : null
}

/** Tells a file that is not there from one that can't be read now. Only the first may be replaced by a new one. */
export async function readRecord<T extends object>(backend: StorageBackend, path: string): Promise<RecordRead<T>> {
  try {
    const bytes = await backend.readFile(path)
    const value = parseRecord<T>(bytes, backend.getAbsolutePath?.(path) ?? path)
    if (value) return { state: 'ok', value }
    return { state: bytes || (await backend.fileExists(path)) ? 'unreadable' : 'missing' }
  } catch {
    return { state: 'unreadable' }
  }
}
