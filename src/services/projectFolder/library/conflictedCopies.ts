import { parseRecord } from '../storage/readRecord.ts'
import { lastSegment } from './folderPaths.ts'

/** Whose copy it is and from which day, as far as the name tells: "Notes (Office iMac's conflicted copy 2024-03-05)". */
export function parseConflictedCopyName(path: string): { machine?: string; date?: string } {
  const name = path.slice(path.lastIndexOf('/') + 1)
  const found = /\(([^()]*?)(?:['’]s)?\s*conflicted copy/i.exec(name)?.[1]?.trim()
  const machine = found || /conflicted copy of ([^\s)]+)/i.exec(name)?.[1]?.trim()
  const [, year, month, day] = /(\d{4})-(\d{2})-(\d{2})/.exec(name) ?? []
  const date =
    year &&
    new Date(Number(year), Number(month) - 1, Number(day)).toLocaleDateString([], { month: 'short', day: 'numeric' })
  return { ...(machine && { machine }), ...(date && { date }) }
}

export interface CopyReading {
  name: string
  slideCount: number
  /** Milliseconds since the epoch. */
  savedAt?: number
}
/** Null while the copy can't be read, as when it is still being synchronised. */
export async function readConflictedCopy(path: string): Promise<CopyReading | null> {
  const bytes = (await globalThis.desktopAPI?.fs.readFile(path).catch(() => null)) ?? null
  const file = parseRecord<{ name?: string; slides?: unknown[]; updatedAt?: string }>(bytes)
  if (!file) return null
  const savedAt = Date.parse(file.updatedAt ?? '')
  return {
    name: file.name || lastSegment(path).replace(/\.hesk$/, ''),
    slideCount: Array.isArray(file.slides) ? file.slides.length : 0,
    ...(savedAt && { savedAt }),
  }
}

let dismissed: ReadonlySet<string> = new Set()
const listeners = new Set<() => void>()
/** Copies whose mark the user has closed. They count again after the next start: nothing was decided on disk. */
export const dismissedConflicts = {
  get: () => dismissed,
  add(path: string): void {
    dismissed = new Set([...dismissed, path])
    for (const listener of listeners) listener()
  },
  subscribe: (listener: () => void): (() => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  },
}
