import { createRequire } from 'node:module'
import type { Shell } from './shell.ts'

interface KeyringEntry {
  getPassword(): string | null
  setPassword(value: string): void
  deletePassword(): boolean
}
type OpenEntry = (name: string) => KeyringEntry

const service = 'Hesk Editor'

function openKeyring(): OpenEntry | null {
  try {
    const { Entry } = createRequire(import.meta.url)('@napi-rs/keyring') as {
      Entry: new (service: string, name: string) => KeyringEntry
    }
    return (name) => new Entry(service, name)
  } catch {
    return null
  }
}

/** Reading alone can answer "nothing there" where there is no store at all. */
function keepsSecrets(open: OpenEntry): boolean {
  try {
    const trial = open('self-test')
    trial.setPassword('works')
    const works = trial.getPassword() === 'works'
    trial.deletePassword()
    return works
  } catch {
    return false
  }
}

/** Secrets in the system's own store. Without one nothing is kept, and never in the clear. */
export function createSecretStore(open: OpenEntry | null = openKeyring()): Shell['secrets'] {
  let works: boolean | undefined
  const available = () => (works ??= open !== null && keepsSecrets(open))
  const entry = (name: string) => {
    if (!available()) throw new Error('This system offers no safe place for secrets.')
    return open!(name)
  }
  return {
    available,
    get: (name) => (available() ? entry(name).getPassword() : null),
    set: (name, value) => entry(name).setPassword(value),
    remove(name) {
      if (available()) entry(name).deletePassword()
    },
  }
}
