import { readSecret, writeSecret } from '../../../app/secrets.ts'
import { dropboxSettings } from './dropboxSettings.ts'

export interface DropboxAuthRecord {
  access_token: string
  refresh_token?: string
  /** Seconds since the epoch; without it the token is never refreshed. */
  expires_at?: number
  account_id: string
  account_email: string
  account_name: string
}
export interface TokenAnswer {
  access_token: string
  refresh_token?: string
  /** Seconds. */
  expires_in?: number
}

const refreshAheadSeconds = 300
export const nowSeconds = (): number => Math.floor(Date.now() / 1000)
export const expiryOf = ({ expires_in }: TokenAnswer): { expires_at?: number } =>
  expires_in === undefined ? {} : { expires_at: nowSeconds() + expires_in }

export const readDropboxAuth = (): DropboxAuthRecord | null => readSecret('dropbox')
export const saveDropboxAuth = (record: DropboxAuthRecord): Promise<void> => writeSecret('dropbox', record)
export const clearDropboxAuth = (): Promise<void> => writeSecret('dropbox', null)
export const isDropboxConnected = (): boolean => Boolean(readDropboxAuth()?.access_token)

export const requestToken = (fields: Record<string, string>): Promise<Response> =>
  fetch(dropboxSettings.tokenUrl, { method: 'POST', body: new URLSearchParams(fields) })

async function refresh(record: DropboxAuthRecord): Promise<boolean> {
  if (!record.refresh_token) {
    await clearDropboxAuth()
    return false
  }
  const { refresh_token } = record
  const fields = { grant_type: 'refresh_token', refresh_token, client_id: dropboxSettings.appKey }
  // Without the network the old token may still do.
  const answer = await requestToken(fields).catch(() => null)
  if (answer && [400, 401].includes(answer.status)) {
    await clearDropboxAuth()
    return false
  }
  const tokens = answer?.ok ? ((await answer.json().catch(() => null)) as TokenAnswer | null) : null
  if (!tokens) return true
  const { expires_at: _old, ...kept } = record
  await saveDropboxAuth({ ...kept, access_token: tokens.access_token, ...expiryOf(tokens) })
  return true
}

let refreshing: Promise<boolean> | null = null
/** Makes sure that the token can be used for the next call. */
export async function ensureDropboxToken(): Promise<boolean> {
  const record = readDropboxAuth()
  if (!record?.access_token) return false
  if (!record.expires_at || record.expires_at - refreshAheadSeconds > nowSeconds()) return true
  refreshing ??= refresh(record).finally(() => (refreshing = null))
  return refreshing
}
