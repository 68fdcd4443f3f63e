/** Each value as plain text, as the next start reads it. One that can't be kept only isn't known then. */
export function applyLocalStorage(values: Record<string, string>): void {
  for (const [key, value] of Object.entries(values)) {
    try {
      globalThis.localStorage.setItem(key, value)
    } catch {
      // Storage may be missing, full or switched off.
    }
  }
}
