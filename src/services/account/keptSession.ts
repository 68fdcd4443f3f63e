import { hasHost } from '../app/hasHost.ts'
import { readLocal, removeLocal, writeLocal } from '../app/localValues.ts'
import { readSecret, writeSecret } from '../app/secrets.ts'

const listeners = new Set<() => void>()
/** Tells of both kinds of account. */
export function onAccountSessionChange(listener: () => void): () => void {
  listeners.add(listener)
  return () => void listeners.delete(listener)
}
const announce = () => Array.from(listeners).forEach((listener) => listener())

interface Place<Session> {
  /** Its member in the host's secrets. */
  secret: string
  localKey: string
  isSession: (stored: Partial<Session>) => boolean
}

/** A sign-in record. With the host it lies in its secrets alone: every own page can read local storage. */
export function keepSession<Session extends object>({ secret, localKey, isSession }: Place<Session>) {
  let session: Session | null | undefined
  const checked = (stored: Session | null) => (stored && isSession(stored) ? stored : null)
  const readKept = () =>
    (hasHost() ? checked(readSecret<Session>(secret)) : null) ?? checked(readLocal<Session>(localKey))
  const get = () => (session === undefined ? (session = readKept()) : session)
  const keep = async (next: Session | null) => {
    if (!next) removeLocal(localKey)
    else if (!hasHost()) writeLocal(localKey, next)
    if (!hasHost()) return
    await writeSecret(secret, next)
    removeLocal(localKey)
  }
  const keepOrWarn = (next: Session | null) =>
    keep(next).catch((error: unknown) => console.warn('[account] The sign-in could not be stored:', error))
  return {
    get,
    /** After the window has read the host's secrets, whose record wins over the copy that older versions left. */
    load(): void {
      session = readKept()
      if (hasHost() && readLocal(localKey)) void keepOrWarn(session)
      announce()
    },
    async set(next: Session | null): Promise<void> {
      const isNews = next !== null || get() !== null
      session = next
      const kept = keepOrWarn(next)
      if (isNews) announce()
      await kept
    },
  }
}
