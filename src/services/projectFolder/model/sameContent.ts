const isRecord = (value: unknown): value is Record<string, unknown> => typeof value === 'object' && value !== null

/** Equal as stored: a field that is absent and one that is undefined are the same, and key order doesn't matter. */
export function sameContent(a: unknown, b: unknown): boolean {
  if (Object.is(a, b)) return true
  if (!isRecord(a) || !isRecord(b) || Array.isArray(a) !== Array.isArray(b)) return false
  if (Array.isArray(a)) {
    const other = b as unknown as unknown[]
    return a.length === other.length && a.every((item, index) => sameContent(item, other[index]))
  }
  for (const key in a) if (a[key] !== undefined && !sameContent(a[key], b[key])) return false
  for (const key in b) if (b[key] !== undefined && a[key] === undefined) return false
  return true
}
