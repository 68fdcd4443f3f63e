type Json = unknown
type Item = Record<string, Json>

const same = (a: Json, b: Json) => a === b || JSON.stringify(a) === JSON.stringify(b)
const isItem = (value: Json): value is Item => value !== null && typeof value === 'object' && !Array.isArray(value)

/** By which field the entries of a list are known again. */
const identities = ['filename', 'id', 'code', 'family'] as const
function identityOf(...lists: Json[][]): string | undefined {
  const all = lists.flat()
  const isKey = (name: string) => all.every((entry) => isItem(entry) && typeof entry[name] === 'string')
  return all.length ? identities.find(isKey) : undefined
}
/** The blank keeps names of digits in the list's order. */
const keyed = (list: Json[], name: string): Item =>
  Object.fromEntries(list.map((entry) => [` ${String((entry as Item)[name])}`, entry]))

function mergeItems(base: Item, mine: Item, fresh: Item): Item {
  const merged: Item = {}
  for (const key of new Set([...Object.keys(fresh), ...Object.keys(mine)])) {
    const value = mergeChanges(base[key], mine[key], fresh[key])
    if (value !== undefined) merged[key] = value
  }
  return merged
}

/**
 * Carries what changed between `base` and `mine` over to `fresh`, which somebody else may have written since. Where
 * both changed the same value, mine holds.
 */
export function mergeChanges<T>(base: T, mine: T, fresh: T): T
export function mergeChanges(base: Json, mine: Json, fresh: Json): Json {
  if (same(base, fresh)) return mine
  if (same(base, mine)) return fresh
  if (isItem(mine) && isItem(fresh)) return mergeItems(isItem(base) ? base : {}, mine, fresh)
  if (!Array.isArray(mine) || !Array.isArray(fresh)) return mine
  const before = Array.isArray(base) ? base : []
  const name = identityOf(before, mine, fresh)
  return name ? Object.values(mergeItems(keyed(before, name), keyed(mine, name), keyed(fresh, name))) : mine
}
