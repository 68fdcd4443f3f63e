import { useEditorStore } from '../../hooks/useEditorStore.ts'

const keys = {
  path: 'hesk-editor-last-desktop-path',
  storageMode: 'hesk-editor-last-v2-storage-mode',
  id: 'hesk-editor-last-v2-project',
}
type LastProject = Partial<Record<keyof typeof keys, string>>

/** Which project the next start opens. Texts as they stand, since every writer of these keys keeps them so. */
export function rememberLastProject(values: LastProject): void {
  for (const [name, value] of Object.entries(values)) {
    try {
      localStorage.setItem(keys[name as keyof typeof keys], value)
    } catch {
      // Only the next start is less comfortable.
    }
  }
}
export function readLastProject(): LastProject {
  const read = (key: string) => {
    try {
      return localStorage.getItem(key) ?? undefined
    } catch {
      return undefined
    }
  }
  return { path: read(keys.path), storageMode: read(keys.storageMode), id: read(keys.id) }
}
export function forgetLastProject(): void {
  for (const key of Object.values(keys)) {
    try {
      localStorage.removeItem(key)
    } catch {
      // Nothing was stored, then.
    }
  }
}

const settleMs = 100
/** The opened project must be laid out first. */
export function fitSoon(): void {
  setTimeout(() => useEditorStore.getState().fitToScreen(true), settleMs)
}
export const syncIntervalMs = 5000
/** Every write to a cloud folder costs the connection. */
export const cloudSyncIntervalMs = 6 * syncIntervalMs
