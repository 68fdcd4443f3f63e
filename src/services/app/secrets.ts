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

export const readSecret = <T>(name: string): T | null => {
  if (!(name in known) && !hasHost()) known[name] = readLocal(localKey(name))
  return (known[name] ?? null) as T | null
}

/** Null forgets it. The host's file is changed one entry at a time, since other pages write into it too. */
export function writeSecret(name: string, value: unknown): Promise<void> {
  known = { ...known, [name]: value ?? undefined }
  if (!hasHost()) {
    if (value == null) removeLocal(localKey(name))
    else writeLocal(localKey(name), value)
    return Promise.resolve()
  }
  const host = globalThis.desktopAPI!.secrets
  const written = turn.then(async () => {
    const { [name]: _old, ...others } = await host.read()
    await host.write(value == null ? others : { ...others, [name]: value })
  })
  turn = written.catch(() => {})
  return written
}
