import { readSecret, writeSecret } from '../app/secrets.ts'
import { googleTokenProxyUrl } from './googleSettings.ts'

/** The stored connection of the one Google account. */
export interface GoogleDriveToken {
  access_token: string
  refresh_token?: string
  /** Milliseconds since the epoch. */
  expires_at: number
  email: string
  name: string
}
export interface GoogleAccount {
  email: string
  name: string
}
export interface TokenAnswer {
  access_token: string
  refresh_token?: string
  /** Seconds. */
  expires_in?: number
}
export type GoogleErrorCode = 'NOT_CONNECTED' | 'NETWORK' | 'NOT_FOUND' | 'FORBIDDEN'

export class GoogleDriveError extends Error {
  readonly code: GoogleErrorCode
  readonly status?: number
  constructor(message: string, code: GoogleErrorCode, status?: number) {
    super(message)
    this.name = 'GoogleDriveError'
    this.code = code
    if (status !== undefined) this.status = status
  }
}

const secret = 'google_drive'
const aheadMs = 60_000
const lifetimeSeconds = 3600
let memo: { token: string; expiresAt: number } | null = null
let state: { connected: boolean; account: GoogleAccount | null } = { connected: false, account: null }

export const expiryOf = ({ expires_in = lifetimeSeconds }: Pick<TokenAnswer, 'expires_in'>): number =>
  Date.now() + expires_in * 1000
export const readGoogleDriveToken = (): GoogleDriveToken | null => readSecret(secret)

/** Counts at once, also while it is still being written. */
export async function storeGoogleDriveToken(token: GoogleDriveToken): Promise<void> {
  memo = null
  await writeSecret(secret, token)
}
export async function clearGoogleDriveToken(): Promise<void> {
  memo = null
  state = { connected: false, account: null }
  await writeSecret(secret, null)
}

export const isGoogleDriveConnected = (): boolean => state.connected
export const getGoogleDriveAccount = (): GoogleAccount | null => state.account
export async function checkGoogleDriveConnection(): Promise<boolean> {
  const token = readGoogleDriveToken()
  const connected = Boolean(token?.access_token)
  state = { connected, account: token && connected ? { email: token.email, name: token.name } : null }
  return connected
}

export const postToTokenProxy = (fields: Record<string, string>): Promise<Response> =>
  fetch(googleTokenProxyUrl(), {
    method: 'POST',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(fields),
  })

type Refreshed = TokenAnswer | 'offline' | 'rejected'
async function askForRefresh(refreshToken: string): Promise<Refreshed> {
  const host = globalThis.desktopAPI?.oauth
  if (host) {
    const answer = await host.refresh('google', refreshToken)
    if (answer.success) return answer.access_token ? answer : 'rejected'
    return answer.networkError ? 'offline' : 'rejected'
  }
  const answer = await postToTokenProxy({ grant_type: 'refresh_token', refresh_token: refreshToken }).catch(() => null)
  if (!answer) return 'offline'
  const tokens = answer.ok ? ((await answer.json()) as TokenAnswer) : null
  return tokens?.access_token ? tokens : 'rejected'
}

const notConnected = () => new GoogleDriveError('NOT_CONNECTED', 'NOT_CONNECTED', 401)
const remember = ({ access_token, expires_at }: GoogleDriveToken): string => {
  memo = { token: access_token, expiresAt: expires_at - aheadMs }
  return access_token
}

async function refresh(stored: GoogleDriveToken, refreshToken: string): Promise<string> {
  const answer = await askForRefresh(refreshToken).catch(() => 'rejected' as const)
  if (answer === 'offline') throw new GoogleDriveError('Could not reach Google to refresh the session', 'NETWORK')
  // Whoever disconnected in the meantime must not find the account connected again.
  if (answer === 'rejected' || readGoogleDriveToken()?.refresh_token !== refreshToken) throw notConnected()
  const fresh = { ...stored, access_token: answer.access_token, expires_at: expiryOf(answer) }
  await storeGoogleDriveToken(fresh).catch((error: unknown) =>
    console.warn('[Google] The new token could not be stored:', error),
  )
  if (state.account) state = { ...state, connected: true }
  return remember(fresh)
}

/** For every call to Google; fails with a `GoogleDriveError`. */
export async function getAccessToken(): Promise<string> {
  if (memo && Date.now() < memo.expiresAt) return memo.token
  const stored = readGoogleDriveToken()
  if (!stored?.access_token) throw notConnected()
  if (Date.now() < stored.expires_at - aheadMs) return remember(stored)
  if (!stored.refresh_token) throw notConnected()
  return refresh(stored, stored.refresh_token)
}
