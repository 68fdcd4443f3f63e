import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { writeStateFile } from './stateFile.ts'

export type Secrets = Record<string, unknown>

/** Sign-in records of the pages and the host's sealed stream keys, in one file for the user alone. */
export interface SecretsFile {
  readonly path: string
  /** Empty for a missing or damaged file. */
  read(): Secrets
  /** Changes one key and keeps all others. Undefined removes it. */
  change(key: string, value: unknown): void
  /** What a page reads; remembered, so that its next write changes only what it really changed. */
  readFor(page: object): Secrets
  writeFrom(page: object, data: Secrets): void
  /** The maker's account token while it is valid; null counts as signed out. */
  bearerToken(now?: number): string | null
  /** Forgets everything, for the full reset. */
  reset(): void
}

const isRecord = (value: unknown): value is Secrets => !!value && typeof value === 'object' && !Array.isArray(value)
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

function parse(text: string): Secrets {
  try {
    const value = JSON.parse(text) as unknown
    return isRecord(value) ? value : {}
  } catch {
    return {}
  }
}

export function createSecretsFile({ userDataFolder }: { userDataFolder: string }): SecretsFile {
  const path = join(userDataFolder, 'secrets.json')
  const lastRead = new WeakMap<object, Secrets>()

  /** Throws when the file is there but can't be read: writing then would drop every secret in it. */
  const readForChange = (): Secrets => {
    try {
      return parse(readFileSync(path, 'utf8'))
    } catch (error) {
      if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {}
      throw error
    }
  }
  const read = () => {
    try {
      return readForChange()
    } catch {
      return {}
    }
  }
  const write = (secrets: Secrets) => writeStateFile(path, secrets, { secret: true, flush: true })

  return {
    path,
    read,
    change: (key, value) => write({ ...readForChange(), [key]: value }),
    readFor(page) {
      const secrets = read()
      lastRead.set(page, secrets)
      return secrets
    },
    writeFrom(page, data) {
      if (!isRecord(data)) throw new Error('Secrets must be one record')
      const current = readForChange()
      // A page that never read the file replaces it whole.
      const known = lastRead.get(page) ?? current
      const changed = [...new Set([...Object.keys(known), ...Object.keys(data)])].filter(
        (key) => key !== 'stream_keys' && !isSame(known[key], data[key]),
      )
      write({ ...current, ...Object.fromEntries(changed.map((key) => [key, data[key]])) })
    },
    bearerToken(now = Date.now()) {
      const auth = read().auth
      if (!isRecord(auth) || typeof auth.token !== 'string' || !auth.token) return null
      return typeof auth.expires_at === 'number' && now >= auth.expires_at * 1000 ? null : auth.token
    },
    reset() {
      if (existsSync(path)) write({})
    },
  }
}
