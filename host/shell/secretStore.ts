import { randomBytes } from 'node:crypto'
import { createRequire } from 'node:module'
import { startOwnProcess } from '../ownProcess.ts'
import { readStateFile, writeStateFile } from '../stateFile.ts'
import type { Shell } from './shell.ts'

interface KeyringEntry {
  getPassword(): string | null
  setPassword(value: string): void
  deletePassword(): boolean
}
type OpenEntry = (name: string) => KeyringEntry

const service = 'Hesk Editor'
const keyName = 'sealing-key'
const keyBytes = 32

function openKeyring(): OpenEntry | null {
  try {
    const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as {
      Entry: new (service: string, name: string, options: object) => KeyringEntry
    }
    // Left to itself it falls back on the kernel's keys, which are gone after the next boot.
    return (name) => new Entry(service, name, { linux: { store: 'secret-service' } })
  } catch {
    return null
  }
}

/** Reading alone can answer "nothing there" where there is no store at all, or a locked one. */
function keepsSecrets(open: OpenEntry): boolean {
  const trial = open('self-test')
  trial.setPassword('works')
  const works = trial.getPassword() === 'works'
  trial.deletePassword()
  return works
}

/** The key is made at the first call; null where the system offers no safe place for it. */
export function findSealingKey(open: OpenEntry | null = openKeyring()): string | null {
  try {
    if (!open || !keepsSecrets(open)) return null
    const entry = open(keyName)
    const kept = entry.getPassword()
    if (kept) return kept
    const made = randomBytes(keyBytes).toString('base64')
    entry.setPassword(made)
    return made
  } catch {
    return null
  }
}

/** A locked keyring asks the person for its password, and whoever calls it stands still until then: not the host. */
export const systemSecrets: Shell['secrets'] = {
  sealingKey: () =>
    new Promise((resolve) => {
      const child = startOwnProcess('keyring')
      const end = () => void child.kill()
      process.once('exit', end)
      child.once('message', (key) => resolve(key as string | null))
      child.once('exit', () => {
        process.off('exit', end)
        resolve(null)
      })
    }),
}

/** A test run leaves the keyring of whoever runs it alone: it has none, or the file that it names. */
export function createTestSecretStore(path: string | undefined): Shell['secrets'] {
  if (!path) return { sealingKey: async () => null }
  const all = () => (readStateFile(path) ?? {}) as Record<string, string>
  const put = (name: string, value?: string) => writeStateFile(path, { ...all(), [name]: value }, { secret: true })
  const open: OpenEntry = (name) => ({
    getPassword: () => all()[name] ?? null,
    setPassword: (value) => put(name, value),
    deletePassword: () => (put(name), true),
  })
  return { sealingKey: async () => findSealingKey(open) }
}
