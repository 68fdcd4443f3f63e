import { appendFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'

export const CRASH_MARKER_FILENAME = 'main-crash-marker.json'
export type CrashKind = 'uncaught-exception' | 'unhandled-rejection'

export const crashPaths = (userDataFolder: string) => ({
  log: join(userDataFolder, 'crashes.log'),
  marker: join(userDataFolder, CRASH_MARKER_FILENAME),
})

/** Never throws: it runs while everything else is already going wrong. */
export function recordMainProcessFailure(
  userDataFolder: string,
  kind: CrashKind,
  thrown: unknown,
  writeMarker: boolean,
): void {
  try {
    const { log, marker } = crashPaths(userDataFolder)
    const isError = thrown instanceof Error
    const message = isError ? thrown.message : String(thrown)
    const detail = isError ? `${message}\n${thrown.stack ?? ''}` : message
    appendFileSync(log, `${new Date().toISOString()} ${kind}\n${detail}\n\n`)
    if (writeMarker) writeFileSync(marker, JSON.stringify({ kind, at: Date.now(), message }))
  } catch {
    // No folder or a full disk: there is nowhere left to say so.
  }
}
