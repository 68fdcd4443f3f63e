/** A value that is replaced, never changed in place, and whoever wants to know when. */
export interface Snapshot<T> {
  get: () => T
  set: (value: T) => void
  reset: () => void
  subscribe: (listener: () => void) => () => void
}
export function createSnapshot<T>(empty: T): Snapshot<T> {
  const listeners = new Set<() => void>()
  let value = empty
  const set = (next: T) => {
    value = next
    for (const listener of Array.from(listeners)) listener()
  }
  return {
    get: () => value,
    set,
    reset: () => set(empty),
    subscribe(listener) {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
