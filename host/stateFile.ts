import { mkdirSync, readFileSync, renameSync, rmSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'

/** Small files in the user-data folder that the host keeps for itself. Undefined for a missing or damaged one. */
export function readStateFile(path: string): unknown {
  try {
    return JSON.parse(readFileSync(path, 'utf8')) as unknown
  } catch {
    return undefined
  }
}

export interface StateFileOptions {
  /** For the user alone. */
  secret?: boolean
  /** Waits for the disk: some milliseconds in which the host does nothing else. */
  flush?: boolean
}

export function writeStateFile(path: string, value: unknown, { secret, flush }: StateFileOptions = {}): void {
  // One name: whatever a killed run leaves here, the next write replaces.
  const temporary = `${path}.tmp`
  mkdirSync(dirname(path), { recursive: true })
  try {
    writeFileSync(temporary, JSON.stringify(value, null, 2), { mode: secret ? 0o600 : 0o644, flush })
    renameSync(temporary, path)
  } catch (error) {
    rmSync(temporary, { force: true })
    throw error
  }
}
