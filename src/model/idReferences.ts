import { generateUuid } from './ids.ts'
import type { HeskFile } from './records.ts'

/** Which slides a timing was made for stands in one text: left as it was, the timing would no longer fit its slides. */
const remapOrderKey = (key: string, ids: ReadonlyMap<string, string>) =>
  key.replaceAll(/"([^"]+)"/g, (quoted, id: string) => (ids.has(id) ? `"${ids.get(id)}"` : quoted))

/** A copy in which every text that is one of these ids, as a value or as a key, is the new one. */
export function remapReferences<T>(value: T, ids: ReadonlyMap<string, string>): T {
  if (typeof value === 'string') return (ids.get(value) ?? value) as T
  if (Array.isArray(value)) return value.map((item: unknown) => remapReferences(item, ids)) as T
  if (typeof value !== 'object' || value === null) return value
  const entries = Object.entries(value).map(([key, item]: [string, unknown]) => [
    ids.get(key) ?? key,
    key === 'orderKey' && typeof item === 'string' ? remapOrderKey(item, ids) : remapReferences(item, ids),
  ])
  return Object.fromEntries(entries) as T
}

/**
 * A copied file has its original's slide ids. The editor finds slides by id alone, so of two open files that share
 * some, one would lose its slides to the other: those that are taken become new ones. Null when there are none.
 */
export function renewSlideIds(file: HeskFile, isTaken: (slideId: string) => boolean): HeskFile | null {
  const taken = (file.slides ?? []).map((slide) => slide.id).filter(isTaken)
  return taken.length ? remapReferences(file, new Map(taken.map((id) => [id, generateUuid()]))) : null
}
