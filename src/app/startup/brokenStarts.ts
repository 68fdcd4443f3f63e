import { readLocal, removeLocal, writeLocal } from '../../services/app/localValues.ts'

const key = 'hesk-editor-broken-starts'
const mostBroken = 3
const provenAfterMs = 15_000

/**
 * Counts this start until it has proved itself or ended in order. True after several that did neither: a project that
 * brings the page down would otherwise be opened again and again, and its user could never reach another one.
 */
export function hasBrokenStarts(): boolean {
  const broken = readLocal<number>(key) ?? 0
  const prove = () => removeLocal(key)
  if (broken >= mostBroken) return (prove(), true)
  writeLocal(key, broken + 1)
  setTimeout(prove, provenAfterMs)
  globalThis.addEventListener?.('pagehide', prove, { once: true })
  return false
}
