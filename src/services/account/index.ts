import { getAccountUser, getAuthState, getValidAccessToken, type AccountUser } from './accountSession.ts'
import { getContentSiteSession } from './contentSiteAccount.ts'
import { getOrgBackend } from './orgBackend.ts'

export { backendBase } from '../app/makerServices.ts'
export { onAccountSessionChange } from './keptSession.ts'

export const getSignedInUser = (): AccountUser | null => getAccountUser() ?? getContentSiteSession()?.user ?? null

/** As it is now; before a request ask `getValidBearerToken`, as an organisation's token lasts an hour. */
export const getBearerToken = (): string | null =>
  getAuthState()?.tokens.accessToken ?? getContentSiteSession()?.token ?? null

/** For the maker's backend and content site; null when nobody is signed in. */
export async function getValidBearerToken(): Promise<string | null> {
  const backend = getAuthState() && (await getOrgBackend())
  if (backend) await getValidAccessToken(backend)
  return getBearerToken()
}
