/** One value that changes with every move of the pointer, outside the application's store. */
export interface SideStore<Value> {
  get: () => Value | null
  set: (value: Value) => void
  clear: () => void
  subscribe: (listener: () => void) => () => void
}

export function createSideStore<Value>(name: string): SideStore<Value> {
  let value: Value | null = null
  const listeners = new Set<() => void>()
  const change = (next: Value | null) => {
    value = next
    for (const listener of Array.from(listeners)) {
      try {
        listener()
      } catch (error) {
        console.error(`[${name}] listener threw:`, error)
      }
    }
  }
  return {
    get: () => value,
    set: change,
    clear: () => {
      if (value !== null) change(null)
    },
    subscribe: (listener) => {
      listeners.add(listener)
      return () => void listeners.delete(listener)
    },
  }
}
