type Listeners = { [event: string]: (...values: never[]) => unknown }

export type EventValues<Listener> = Listener extends (...values: infer Values) => unknown ? Values : never

export interface Events<E> {
  on: <Name extends keyof E>(event: Name, listener: E[Name]) => () => void
  /** Calls every listener and answers what they answered; one that fails doesn't keep the others from hearing. */
  emit: <Name extends keyof E>(event: Name, ...values: EventValues<E[Name]>) => unknown[]
}

export function createEvents<E>(): Events<E> {
  const listeners = new Map<keyof E, Set<Listeners[string]>>()
  return {
    on(event, listener) {
      const all = listeners.get(event) ?? new Set()
      // Its own object each time: the same function may listen twice.
      const entry = (...values: never[]) => (listener as Listeners[string])(...values)
      listeners.set(event, all.add(entry))
      return () => void all.delete(entry)
    },
    emit(event, ...values) {
      return Array.from(listeners.get(event) ?? []).map((listener) => {
        try {
          return listener(...(values as unknown as never[]))
        } catch (error) {
          console.error(`[shell] A listener of "${String(event)}" failed:`, error)
          return undefined
        }
      })
    },
  }
}
