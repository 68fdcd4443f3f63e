import { readLocal, removeLocal, writeLocal } from './localValues.ts'

/** Left behind only by a session that ended with unsaved changes; the next start tells the user. */
export interface UnsavedSessionMarker {
  timestamp: number
  projectPath: string
  lastUpdateLayerHash: string
}
const key = 'hesk-editor-unsaved-session'

export const recordUnsavedSession = (marker: UnsavedSessionMarker): void => void writeLocal(key, marker)
export const readUnsavedSession = (): UnsavedSessionMarker | null => readLocal<UnsavedSessionMarker>(key)
/** With a path, only a marker of that project goes: another window may have left one for its own. */
export function clearUnsavedSession(projectPath?: string): void {
  if (projectPath === undefined || readUnsavedSession()?.projectPath === projectPath) removeLocal(key)
}
