import { isRecord, jsonValuesEqual } from './equality.ts'

const idsOf = (value: unknown): string[] | null =>
  Array.isArray(value) && value.every((item) => isRecord(item) && typeof item.id === 'string')
    ? value.map((item: { id: string }) => item.id)
    : null
const byId = (list: unknown, id: string) => (list as { id: string }[]).find((item) => item.id === id)

/** One of the two lists leads; what only the other has comes behind its neighbour there. */
function mergeIds(now: string[], from: string[], to: string[]): string[] {
  const common = (list: string[], other: string[]) => list.filter((id) => other.includes(id))
  const stay = now.filter((id) => to.includes(id) || !from.includes(id))
  const wanted = to.filter((id) => now.includes(id) || !from.includes(id))
  const isSorted = !jsonValuesEqual(common(from, to), common(to, from))
  const [merged, others] = isSorted ? [[...wanted], stay] : [[...stay], wanted]
  for (const [at, id] of others.entries())
    if (!merged.includes(id)) merged.splice(at ? merged.indexOf(others[at - 1]!) + 1 : 0, 0, id)
  return merged
}

/** What `now` becomes when the change from one value to the other is made on it; whatever else it holds stays. */
export function mergeChange(now: unknown, from: unknown, to: unknown): unknown {
  if (jsonValuesEqual(now, from)) return to
  if (jsonValuesEqual(from, to)) return now
  if (isRecord(now) && isRecord(from) && isRecord(to)) {
    const keys = Object.keys({ ...now, ...to })
    const changed = keys.map((key) => [key, mergeChange(now[key], from[key], to[key])] as const)
    return Object.fromEntries(changed.filter(([, value]) => value !== undefined))
  }
  const [idsNow, idsFrom, idsTo] = [now, from, to].map(idsOf)
  if (!idsNow || !idsFrom || !idsTo) return to
  return mergeIds(idsNow, idsFrom, idsTo).map((id) => mergeChange(byId(now, id), byId(from, id), byId(to, id)))
}
