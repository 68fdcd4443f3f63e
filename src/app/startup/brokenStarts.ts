import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'

const key = 'hesk-editor-broken-starts'
const mostBroken = 3
const provenAfterMs = 15_000

let brokenBefore = 0
let hasCrashed = false
/** The crash screen is no sound end, however orderly the person leaves it, and however long the start had lasted. */
export function noteCrashScreen(): void {
  hasCrashed = true
  writeLocal(key, brokenBefore + 1)
}

/**
 * Counts this start until it has proved itself or ended in order. True after several that did neither: a project that
 * brings the page down would otherwise be opened again and again, and its user could never reach another one.
 */
export function hasBrokenStarts(): boolean {
  const broken = readLocal<number>(key) ?? 0
  const prove = () => {
    if (!hasCrashed) removeLocal(key)
  }
  if (broken >= mostBroken) return (removeLocal(key), true)
  brokenBefore = broken
  writeLocal(key, broken + 1)
  setTimeout(prove, provenAfterMs)
  globalThis.addEventListener?.('pagehide', prove, { once: true })
  return false
}
