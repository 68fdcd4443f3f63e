import { readSecret, rereadSecret, writeSecret } from '../app/secrets.ts'
import { pcoApiBase, pcoSettings } from './pcoSettings.ts'
import type { PcoStatus, PcoUser } from './records.ts'

export interface PcoTokenRecord {
  access_token: string
  /** Good for one refresh only. */
  refresh_token?: string
  /** Milliseconds since the epoch. */
  expires_at?: number
  user: PcoUser
}

const secret = 'pco'
const aheadMs = 60_000
const readRecord = () => readSecret<PcoTokenRecord>(secret)
const expiryIn = (seconds = 7200) => Date.now() + seconds * 1000

const isEnding = ({ expires_at }: PcoTokenRecord) => expires_at !== undefined && expires_at - Date.now() < aheadMs

async function renew(ended: PcoTokenRecord): Promise<PcoTokenRecord | null> {
  // Another window may have renewed it, and used up the key that this one knows.
  const record = (await rereadSecret<PcoTokenRecord>(secret).catch(() => null)) ?? ended
  if (record.access_token !== ended.access_token && !isEnding(record)) return record
  const { refresh_token: used } = record
  const answer = used ? await globalThis.desktopAPI?.oauth?.refresh('pco', used) : null
  // Whoever disconnected in the meantime must not find the account connected again.
  if (!answer?.success || !answer.access_token || readRecord()?.refresh_token !== used) return null
  const { access_token, refresh_token = used, expires_in } = answer
  const renewed = { ...record, access_token, refresh_token, expires_at: expiryIn(expires_in) }
  await writeSecret(secret, renewed).catch((error: unknown) => console.warn('[PCO] Token not stored:', error))
  return renewed
}

let refreshing: Promise<PcoTokenRecord | null> | null = null
const refreshPcoTokens = (record: PcoTokenRecord) => (refreshing ??= renew(record).finally(() => (refreshing = null)))

export async function getDirectStatus(): Promise<PcoStatus> {
  const stored = readRecord()
  if (!stored?.access_token) return { authenticated: false }
  const record = isEnding(stored) ? await refreshPcoTokens(stored) : stored
  return record ? { authenticated: true, user: record.user } : { authenticated: false }
}

export async function startDesktopOAuth(): Promise<PcoUser | null> {
  const answer = await globalThis.desktopAPI?.oauth?.start('pco')
  if (!answer) return null
  if (!answer.success) {
    if (answer.error) console.error('[PCO] OAuth error:', answer.error)
    if (!answer.error || /cancelled/i.test(answer.error)) return null
    throw new Error(answer.error)
  }
  const { id, name, email, avatar } = (answer.profile ?? {}) as Partial<PcoUser>
  const user = { id: id ?? '', name: name || 'PCO User', email, avatar }
  const { access_token, refresh_token, expires_in } = answer.tokens
  await writeSecret(secret, { access_token, refresh_token, expires_at: expiryIn(expires_in), user })
  return user
}

export async function forgetSignIn(): Promise<void> {
  await writeSecret(secret, null)
  await globalThis.desktopAPI?.oauth?.clearCookies(pcoSettings.cookieDomains).catch(() => {})
}

/** `data` goes as the body's JSON:API record. The caller looks at the answer's status. */
export async function pcoRequest(path: string, method = 'GET', data?: object): Promise<Response> {
  const send = (token = '') =>
    fetch(pcoApiBase() + path, {
      method,
      headers: { Authorization: `Bearer ${token}`, 'Content-Type': 'application/json' },
      signal: AbortSignal.timeout(pcoSettings.requestTimeoutMs),
      ...(data && { body: JSON.stringify({ data }) }),
    })
  const token = readRecord()?.access_token
  const answer = await send(token)
  const record = answer.status === 401 ? readRecord() : null
  if (!record) return answer
  // Another request may have had it renewed already.
  const renewed = record.access_token === token ? await refreshPcoTokens(record) : record
  return renewed ? send(renewed.access_token) : answer
}

/** Null when Planning Center refuses. */
export async function pcoRead<Content>(path: string): Promise<Content | null> {
  const answer = await pcoRequest(path)
  return answer.ok ? ((await answer.json()) as Content) : null
}
