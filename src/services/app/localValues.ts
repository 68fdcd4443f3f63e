/** Local storage can be missing, full or switched off; none of that may stop the caller. */
export function readLocal<T>(key: string): T | null {
  try {
    const text = globalThis.localStorage?.getItem(key)
    return text == null ? null : (JSON.parse(text) as T)
  } catch {
    return null
  }
}
export function writeLocal(key: string, value: unknown): boolean {
  try {
    globalThis.localStorage.setItem(key, JSON.stringify(value))
    return true
  } catch {
    return false
  }
}
export function removeLocal(key: string): void {
  try {
    globalThis.localStorage.removeItem(key)
  } catch {
    // Nothing was stored, then.
  }
}

/** As it stands, for keys whose readers expect no quotes. */
export function readLocalText(key: string): string | null {
  try {
    return globalThis.localStorage.getItem(key)
  } catch {
    return null
  }
}
export function writeLocalText(key: string, text: string | undefined): void {
  if (!text) return removeLocal(key)
  try {
    globalThis.localStorage.setItem(key, text)
  } catch {
    // The next start is less comfortable.
  }
}
