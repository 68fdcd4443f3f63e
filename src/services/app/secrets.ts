import { hasHost } from './hasHost.ts'
import { readLocal, removeLocal, writeLocal } from './localValues.ts'

type Secrets = Record<string, unknown>
const localKey = (name: string) => `hesk-editor-secret-${name}`
let known: Secrets = {}
let turn: Promise<unknown> = Promise.resolve()

/** Once at the start of a window: sign-in records are asked for where nobody can wait. */
export async function loadSecrets(): Promise<void> {
  if (hasHost()) known = { ...(await globalThis.desktopAPI!.secrets.read()), ...known }
}

/** A page without the host asks its storage each time: sign-in windows write there. */
export const readSecret = <T>(name: string): T | null =>
  (known[name] as T | undefined) ?? (hasHost() ? null : readLocal<T>(localKey(name)))

/** Takes over what another window has stored since this one read it. */
export async function rereadSecret<T>(name: string): Promise<T | null> {
  const before = known[name]
  const stored = hasHost() && (await turn.then(() => globalThis.desktopAPI!.secrets.read()))
  if (stored && stored[name] && known[name] === before) known = { ...known, [name]: stored[name] }
  return readSecret(name)
}

/** Null forgets it. The host's file is changed one entry at a time, since other pages write into it too. */
export function writeSecret(name: string, value: unknown): Promise<void> {
  if (!hasHost()) {
    removeLocal(localKey(name))
    const isKept = value == null || writeLocal(localKey(name), value)
    known = { ...known, [name]: isKept ? undefined : value }
    return Promise.resolve()
  }
  known = { ...known, [name]: value ?? undefined }
  const host = globalThis.desktopAPI!.secrets
  const written = turn.then(async () => {
    const { [name]: _old, ...others } = await host.read()
    await host.write(value == null ? others : { ...others, [name]: value })
  })
  turn = written.catch(() => {})
  return written
}
