import { keepSession } from './keptSession.ts'
import type { AccountOrg, OrgBackend, SignedIn } from './orgBackend.ts'

export interface AuthState extends SignedIn {
  provider: 'hesk'
  org?: AccountOrg | null
}
export interface AccountUser {
  /** 0 for the account of an organisation. */
  id: number
  email: string
  displayName: string
  firstName?: string
  lastName?: string
  avatar?: string
}

const refreshAheadMs = 300_000
const session = keepSession<AuthState>({
  secret: 'heskAuth',
  localKey: 'hesk_auth_state',
  isSession: ({ provider, tokens, identity }) => provider === 'hesk' && Boolean(tokens?.accessToken && identity),
})

export const loadAccountSession = (): void => session.load()
export const storeAccountSession = (state: AuthState): Promise<void> => session.set(state)
export const getAuthState = session.get
export const isAccountSignedIn = (): boolean => getAuthState() !== null
export const getAccountOrg = (): AccountOrg | null => getAuthState()?.org ?? null

export function getAccountUser(): AccountUser | null {
  const identity = getAuthState()?.identity
  return identity ? { id: 0, email: identity.email, displayName: identity.name || identity.email } : null
}

/** With a backend the tokens are revoked too, as far as it can be reached. */
export async function signOutAccount(backend?: OrgBackend | null): Promise<void> {
  const ended = getAuthState()
  await session.set(null)
  if (ended) await backend?.signOut(ended.tokens).catch(() => {})
}

async function refreshTokens(backend: OrgBackend, { tokens }: AuthState): Promise<string | null> {
  const result = await backend.refresh(tokens)
  const state = getAuthState()
  // Whoever signed out meanwhile must not be signed in again, nor somebody else signed out.
  if (state?.tokens !== tokens) return state?.tokens.accessToken ?? null
  if (result.ok) await storeAccountSession({ ...state, tokens: result.value })
  else if (result.code === 'wrong-credentials') await signOutAccount()
  return result.ok ? result.value.accessToken : null
}

let refreshing: Promise<string | null> | null = null
/** Null without a session, and for this once when the service can't be reached. */
export async function getValidAccessToken(backend: OrgBackend, now = Date.now()): Promise<string | null> {
  const state = getAuthState()
  if (!state) return null
  if (state.tokens.expiresAt - refreshAheadMs > now) return state.tokens.accessToken
  // One at a time: a second would show a refresh token that the first may have used up.
  return (refreshing ??= refreshTokens(backend, state).finally(() => (refreshing = null)))
}

/** Asks which organisation the account belongs to; what is known stays when no answer comes. */
export async function refreshAccountOrg(backend: OrgBackend): Promise<void> {
  const token = await getValidAccessToken(backend)
  const asked = getAuthState()
  if (!token || !asked) return
  const answer = await backend.getMyOrg(token)
  const state = getAuthState()
  if (answer.ok && state?.identity === asked.identity) await storeAccountSession({ ...state, org: answer.value })
}
