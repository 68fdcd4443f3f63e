import type { StoreApi } from 'zustand'

/** Longer where the processor also draws: there the console's window would keep the room's screens waiting. */
export const urgentWork = { lastsMs: 0 }
let waiting: Set<() => void> | null = null

/**
 * Until this task's promises have run, the window's own screens don't follow the store. Drawing the console anew takes
 * longer than making a picture for the room, and would come first.
 */
export function beginUrgentWork(): void {
  if (waiting) return
  waiting = new Set()
  setTimeout(() => {
    const screens = [...waiting!]
    waiting = null
    for (const update of screens) update()
  }, urgentWork.lastsMs)
}

/** A store's `subscribe` that keeps back what comes during urgent work. */
export const afterUrgentWork =
  <State>(subscribe: StoreApi<State>['subscribe']): StoreApi<State>['subscribe'] =>
  (listener) => {
    let newest: () => void = () => {}
    const update = () => newest()
    const unsubscribe = subscribe((state, before) => {
      if (!waiting) return listener(state, before)
      newest = () => listener(state, before)
      waiting.add(update)
    })
    return () => {
      unsubscribe()
      waiting?.delete(update)
    }
  }
