import * as Y from 'yjs'
import { isRecord } from '../../model/equality.ts'

export type ReplicatedMap = Y.Map<unknown>
export type ReplicatedList = Y.Array<unknown>
type Records = Record<string, unknown>

export const isMap = (value: unknown): value is ReplicatedMap => value instanceof Y.Map
export const isList = (value: unknown): value is ReplicatedList => value instanceof Y.Array
/** One such number would make every later save of the file fail. */
const isBroken = (value: unknown): value is number => typeof value === 'number' && !Number.isFinite(value)

/** Lists and records become replicated ones, so that editors who change different keys of a record don't collide. */
export function toReplicatedValue(value: unknown): unknown {
  if (Array.isArray(value)) {
    const list: ReplicatedList = new Y.Array()
    list.insert(
      0,
      value.map((entry) => toReplicatedValue(entry ?? null)),
    )
    return list
  }
  if (!isRecord(value)) return isBroken(value) ? null : value
  const stored = Object.entries(value).filter(([, entry]) => entry !== undefined && !isBroken(entry))
  return new Y.Map(stored.map(([key, entry]) => [key, toReplicatedValue(entry)]))
}

export function toPlainValue(value: unknown): unknown {
  if (isList(value)) return value.toArray().map(toPlainValue)
  if (isMap(value)) return Object.fromEntries([...value.entries()].map(([key, entry]) => [key, toPlainValue(entry)]))
  if (isBroken(value)) throw new Error(`serializeManifest: encountered a non-JSON-safe number (${String(value)})`)
  if (value === null || ['string', 'number', 'boolean'].includes(typeof value)) return value
  // Records and lists that were stored whole, as an older build of a peer may do.
  if (Array.isArray(value)) return value.map(toPlainValue)
  if (isRecord(value) && Object.getPrototypeOf(value) === Object.prototype)
    return Object.fromEntries(Object.entries(value).map(([key, entry]) => [key, toPlainValue(entry)]))
  throw new Error(`serializeManifest: encountered a value of unsupported type "${typeof value}" while serializing`)
}
export const toPlainRecord = (map: ReplicatedMap, without: readonly string[] = []): Records =>
  Object.fromEntries(
    [...map.entries()].filter(([key]) => !without.includes(key)).map(([key, value]) => [key, toPlainValue(value)]),
  )

function holdsSame(held: unknown, value: unknown): boolean {
  if (isMap(held)) {
    if (!isRecord(value)) return false
    const keys = Object.keys(value).filter((key) => value[key] !== undefined)
    return keys.length === held.size && keys.every((key) => held.has(key) && holdsSame(held.get(key), value[key]))
  }
  if (!isList(held)) return held === value
  if (!Array.isArray(value) || value.length !== held.length) return false
  return held.toArray().every((entry, index) => holdsSame(entry, value[index]))
}

/**
 * The key holds the value afterwards, but only what differs is written: what others change beside it stays, and the
 * history doesn't grow by what was there.
 */
export function writeKey(map: ReplicatedMap, key: string, value: unknown): void {
  const held = map.get(key)
  if (value === undefined) {
    if (map.has(key)) map.delete(key)
  } else if (isBroken(value)) console.warn(`[collabDocument] "${key}" keeps its value: ${value} is no number`)
  else if (isMap(held) && isRecord(value)) writeRecord(held, value)
  else if (isList(held) && Array.isArray(value)) writeList(held, value)
  else if (held !== value || !map.has(key)) map.set(key, toReplicatedValue(value))
}

export function writeRecord(map: ReplicatedMap, record: Records): void {
  for (const key of map.keys()) if (record[key] === undefined) map.delete(key)
  for (const [key, value] of Object.entries(record)) writeKey(map, key, value)
}

/** Equal entries at both ends stay; between them, entries of one id are merged and all others replaced. */
function writeList(list: ReplicatedList, values: readonly unknown[]): void {
  const held = list.toArray()
  const shorter = Math.min(held.length, values.length)
  let start = 0
  while (start < shorter && holdsSame(held[start], values[start])) start++
  let end = 0
  while (end < shorter - start && holdsSame(held[held.length - 1 - end], values[values.length - 1 - end])) end++
  const [oldEntries, newEntries] = [held.slice(start, held.length - end), values.slice(start, values.length - end)]
  const isSameEntry = (old: unknown, value: unknown) => isMap(old) && isRecord(value) && old.get('id') === value.id
  if (
    oldEntries.length === newEntries.length &&
    oldEntries.every((old, index) => isSameEntry(old, newEntries[index]))
  ) {
    oldEntries.forEach((old, index) => writeRecord(old as ReplicatedMap, newEntries[index] as Records))
    return
  }
  if (oldEntries.length) list.delete(start, oldEntries.length)
  if (newEntries.length)
    list.insert(
      start,
      newEntries.map((entry) => toReplicatedValue(entry ?? null)),
    )
}

/** Replaces numbers that can't be saved, as a peer may have written them. Answers how many there were. */
export function repairNumbers(value: unknown, geometry: readonly string[]): number {
  if (isList(value)) {
    const entries = value.toArray()
    const inside = entries.reduce<number>((count, entry) => count + repairNumbers(entry, geometry), 0)
    const broken = entries.flatMap((entry, index) => (isBroken(entry) ? [index] : []))
    for (const index of broken) {
      value.delete(index, 1)
      value.insert(index, [0])
    }
    return inside + broken.length
  }
  if (!isMap(value)) return 0
  let repaired = 0
  for (const [key, entry] of value.entries()) {
    if (!isBroken(entry)) repaired += repairNumbers(entry, geometry)
    else {
      repaired++
      // Without the key a reader takes its default; only these must be there.
      if (geometry.includes(key)) value.set(key, 0)
      else value.delete(key)
    }
  }
  return repaired
}
