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

/** A sign-in record: in the host's secrets, and in local storage, which answers before the host has. */
export function keepSession<Session extends object>({ secret, localKey, isSession }: Place<Session>) {
  let session: Session | null | undefined
  const checked = (stored: Session | null) => (stored && isSession(stored) ? stored : null)
  const get = () => (session === undefined ? (session = checked(readLocal<Session>(localKey))) : session)
  return {
    get,
    /** After the window has read the host's secrets, whose record wins. */
    load(): void {
      const fromHost = hasHost() ? checked(readSecret<Session>(secret)) : null
      if (fromHost) writeLocal(localKey, fromHost)
      session = fromHost ?? checked(readLocal<Session>(localKey))
      announce()
    },
    async set(next: Session | null): Promise<void> {
      const isNews = next !== null || get() !== null
      session = next
      if (next) writeLocal(localKey, next)
      else removeLocal(localKey)
      if (isNews) announce()
      if (hasHost()) await writeSecret(secret, next).catch(() => {})
    },
  }
}
