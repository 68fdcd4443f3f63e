type Records = Record<string, unknown>

export const isRecord = (value: unknown): value is Records =>
  typeof value === 'object' && value !== null && !Array.isArray(value)

const noKeys: ReadonlySet<string> = new Set()

/** `except` names keys of the two outermost records that do not count. */
export function deepEqualExceptKeys(a: unknown, b: unknown, except: ReadonlySet<string> = noKeys): boolean {
  if (a === b) return true
  if (Array.isArray(a) || Array.isArray(b)) {
    if (!Array.isArray(a) || !Array.isArray(b) || a.length !== b.length) return false
    return a.every((entry, index) => deepEqualExceptKeys(entry, b[index]))
  }
  if (!isRecord(a) || !isRecord(b)) return false
  const keys = Object.keys(a).filter((key) => !except.has(key))
  const count = except.size ? Object.keys(b).filter((key) => !except.has(key)).length : Object.keys(b).length
  return keys.length === count && keys.every((key) => Object.hasOwn(b, key) && deepEqualExceptKeys(a[key], b[key]))
}

const isObject = (value: unknown): value is Records => typeof value === 'object' && value !== null

/** Equal as JSON data: the order of keys does not count, and a key without a value is none. */
export function jsonValuesEqual(a: unknown, b: unknown): boolean {
  if (a === b) return true
  if (!isObject(a) || !isObject(b) || Array.isArray(a) !== Array.isArray(b)) return Object.is(a, b)
  if (Array.isArray(a)) {
    const other = b as unknown as unknown[]
    return a.length === other.length && a.every((item, index) => jsonValuesEqual(item, other[index]))
  }
  for (const key in a) if (a[key] !== undefined && !jsonValuesEqual(a[key], b[key])) return false
  for (const key in b) if (b[key] !== undefined && a[key] === undefined) return false
  return true
}
