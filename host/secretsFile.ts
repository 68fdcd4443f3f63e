import { existsSync, readFileSync, renameSync } from 'node:fs'
import { join } from 'node:path'
import type { Sealer } from './sealer.ts'
import { writeStateFile } from './stateFile.ts'

export type Secrets = Record<string, unknown>

/**
 * Sign-in records of the pages and the host's stream keys, in one file for the user alone. Where the system has a
 * keyring each record is sealed; one that can't be opened now counts as missing, and stays in the file.
 */
export interface SecretsFile {
  readonly path: string
  /** Waits for the keyring where there is something to open with it. */
  unlocked(): Promise<void>
  /** Empty for a missing or damaged file. */
  read(): Secrets
  /** Changes one key and keeps all others. Undefined removes it. Throws for a damaged file, which stays as it is. */
  change(key: string, value: unknown): void
  /** What a page reads; remembered, so that its next write changes only what it really changed. */
  readFor(page: object): Secrets
  writeFrom(page: object, data: Secrets): void
  /** The maker's account token while it is valid; null counts as signed out. */
  getWordPressBearerToken(now?: number): string | null
  /** Forgets everything, for the full reset. */
  reset(): void
}

const isRecord = (value: unknown): value is Secrets => !!value && typeof value === 'object' && !Array.isArray(value)
const isSame = (one: unknown, other: unknown) => JSON.stringify(one) === JSON.stringify(other)

/** Each of them is sealed by its owner. */
const streamKeys = 'stream_keys'
const isSealed = (value: unknown): value is { $sealed: string } => isRecord(value) && typeof value.$sealed === 'string'

class DamagedSecrets extends Error {}

/** Throws when the file is there but can't be read: writing then would drop every secret in it. */
function readStored(path: string): Secrets {
  try {
    const stored = JSON.parse(readFileSync(path, 'utf8')) as unknown
    if (isRecord(stored)) return stored
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === 'ENOENT') return {}
    if (!(error instanceof SyntaxError)) throw error
  }
  // Not the parser's own words: they quote the text.
  throw new DamagedSecrets(`${path} is damaged, and was left as it is.`)
}

/** Else nobody could ever stay signed in again. */
function readOrSetAside(path: string): Secrets {
  try {
    return readStored(path)
  } catch (error) {
    if (!(error instanceof DamagedSecrets)) throw error
    renameSync(path, `${path}.${Date.now()}.damaged`)
    return {}
  }
}

const isInTheClear = ([key, value]: [string, unknown]) => key !== streamKeys && value !== undefined && !isSealed(value)
function sealAll(stored: Secrets, sealer: Sealer): Secrets {
  const clear = Object.entries(stored).filter(isInTheClear)
  if (!clear.length || !sealer.available()) return stored
  const sealed = clear.map(([key, value]) => [key, { $sealed: sealer.seal(JSON.stringify(value)) }] as const)
  return { ...stored, ...Object.fromEntries(sealed) }
}
function openAll(stored: Secrets, sealer: Sealer): Secrets {
  const opened = Object.entries(stored).flatMap(([key, value]): [string, unknown][] => {
    if (!isSealed(value)) return [[key, value]]
    const text = sealer.open(value.$sealed)
    return text === null ? [] : [[key, JSON.parse(text)]]
  })
  return Object.fromEntries(opened)
}

export function createSecretsFile({ userDataFolder, sealer }: { userDataFolder: string; sealer: Sealer }): SecretsFile {
  const path = join(userDataFolder, 'secrets.json')
  const lastRead = new WeakMap<object, Secrets>()
  const write = (stored: Secrets) => writeStateFile(path, sealAll(stored, sealer), { secret: true, flush: true })

  const read = (): Secrets => {
    let stored: Secrets = {}
    try {
      stored = readStored(path)
      // Written by an older version, or while there was no keyring.
      if (Object.entries(stored).some(isInTheClear) && sealer.available()) write(stored)
    } catch {
      // What was read still holds.
    }
    return openAll(stored, sealer)
  }

  const isEmpty = () => {
    try {
      return Object.keys(readStored(path)).length === 0
    } catch {
      return true
    }
  }

  return {
    path,
    unlocked: async () => (isEmpty() ? undefined : sealer.ready()),
    read,
    change: (key, value) => write({ ...readStored(path), [key]: value }),
    readFor(page) {
      const secrets = read()
      lastRead.set(page, secrets)
      return secrets
    },
    writeFrom(page, data) {
      if (!isRecord(data)) throw new Error('Secrets must be one record')
      const stored = readOrSetAside(path)
      // A page that never read the file replaces it whole.
      const known = lastRead.get(page) ?? openAll(stored, sealer)
      const changed = [...new Set([...Object.keys(known), ...Object.keys(data)])].filter(
        (key) => key !== streamKeys && !isSame(known[key], data[key]),
      )
      write({ ...stored, ...Object.fromEntries(changed.map((key) => [key, data[key]])) })
      lastRead.set(page, data)
    },
    getWordPressBearerToken(now = Date.now()) {
      const auth = read().auth
      if (!isRecord(auth) || typeof auth.token !== 'string' || !auth.token) return null
      return typeof auth.expires_at === 'number' && now >= auth.expires_at * 1000 ? null : auth.token
    },
    reset() {
      if (existsSync(path)) write({})
    },
  }
}
