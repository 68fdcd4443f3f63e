import { useSyncExternalStore } from 'react'

/** Something that another area brings when it is there. Screens follow it, commands read it. */
export interface Joined<T extends object> {
  (): T
  join(parts: Partial<T>): void
  use(): T
  subscribe(listener: () => void): () => void
}
export function joined<T extends object>(absent: T): Joined<T> {
  let value = absent
  const listeners = new Set<() => void>()
  const read = () => value
  const subscribe = (listener: () => void) => {
    listeners.add(listener)
    return () => void listeners.delete(listener)
  }
  return Object.assign(() => value, {
    join(parts: Partial<T>) {
      value = { ...value, ...parts }
      for (const listener of Array.from(listeners)) listener()
    },
    subscribe,
    use: () => useSyncExternalStore(subscribe, read, read),
  })
}
