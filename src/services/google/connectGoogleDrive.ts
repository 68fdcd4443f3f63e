import { createCodeVerifier, openSignInWindow, reportSignIn } from '../app/signInWindow.ts'
import { googleClientId, googleRedirectUri, googleScopes, googleSettings } from './googleSettings.ts'
import {
  checkGoogleDriveConnection,
  clearGoogleDriveToken,
  expiryOf,
  postToTokenProxy,
  readGoogleDriveToken,
  storeGoogleDriveToken,
  type TokenAnswer,
} from './googleToken.ts'
import { linkedDocuments } from './linkedDocuments.ts'

const verifierKey = 'google_oauth_verifier'
const channelName = 'google_auth'
type Profile = { email?: string; name?: string }

const announce = () => void globalThis.dispatchEvent?.(new Event('gdrive-auth-changed'))
async function storeConnection(tokens: TokenAnswer, { email = '', name }: Profile): Promise<void> {
  const { access_token, refresh_token } = tokens
  const account = { email, name: name || email }
  const expires_at = expiryOf(tokens)
  await storeGoogleDriveToken({ access_token, ...(refresh_token && { refresh_token }), expires_at, ...account })
}

async function connectThroughHost(): Promise<boolean> {
  const answer = await globalThis.desktopAPI!.oauth.start('google')
  if (!answer.success || !answer.tokens) {
    const error = answer.success ? '' : answer.error
    if (error) console.error('[GDrive] OAuth error:', error)
    if (error && !/cancelled/i.test(error)) throw new Error(error)
    return false
  }
  await storeConnection(answer.tokens, (answer.profile ?? {}) as Profile)
  await checkGoogleDriveConnection()
  announce()
  return true
}

async function buildGoogleAuthUrl(): Promise<string> {
  const { verifier, challenge } = await createCodeVerifier()
  localStorage.setItem(verifierKey, verifier)
  const query = new URLSearchParams({
    client_id: googleClientId(),
    redirect_uri: googleRedirectUri(),
    response_type: 'code',
    scope: googleScopes.join(' '),
    access_type: 'offline',
    prompt: 'consent',
    include_granted_scopes: 'true',
    code_challenge: challenge,
    code_challenge_method: 'S256',
  })
  return `${googleSettings.authorizeUrl}?${query.toString()}`
}

/** Ends with the page that reports, or with the window that a person closes: then the stored connection tells. */
function waitForCallback(popup: Window): Promise<boolean> {
  const channel = new BroadcastChannel(channelName)
  return new Promise((resolve) => {
    const finish = (isConnected: boolean | Promise<boolean>) => {
      clearInterval(timer)
      channel.close()
      resolve(isConnected)
    }
    const timer = setInterval(() => popup.closed && finish(checkGoogleDriveConnection()), googleSettings.closedCheckMs)
    channel.onmessage = ({ data }: MessageEvent<{ success?: boolean }>) =>
      finish(data.success === true && checkGoogleDriveConnection().then(() => true))
  })
}

/** True when an account is connected now, false when the person gave up. Fails with the host's own words. */
export async function connectGoogleDrive(): Promise<boolean> {
  if (globalThis.desktopAPI?.oauth) return connectThroughHost()
  const popup = openSignInWindow(await buildGoogleAuthUrl(), 'google-auth')
  const isConnected = popup ? await waitForCallback(popup) : false
  if (isConnected) announce()
  return isConnected
}

async function readProfile(accessToken: string): Promise<Profile> {
  const headers = { Authorization: `Bearer ${accessToken}` }
  const answer = await fetch(`${googleSettings.apiHost}/oauth2/v2/userinfo`, { headers }).catch(() => null)
  return answer?.ok ? ((await answer.json()) as Profile) : {}
}

async function exchangeCode(code: string): Promise<boolean> {
  const verifier = localStorage.getItem(verifierKey)
  localStorage.removeItem(verifierKey)
  if (!verifier) {
    console.error('[Google] Missing PKCE code verifier')
    return false
  }
  const answer = await postToTokenProxy({
    grant_type: 'authorization_code',
    code,
    client_id: googleClientId(),
    redirect_uri: googleRedirectUri(),
    code_verifier: verifier,
  })
  if (!answer.ok) {
    console.error('[Google] Token exchange failed:', await answer.text())
    return false
  }
  const tokens = (await answer.json()) as TokenAnswer
  await storeConnection(tokens, await readProfile(tokens.access_token))
  return true
}

export async function handleGoogleCallback(code: string): Promise<boolean> {
  const success = await exchangeCode(code).catch((error: unknown) => {
    console.error('[Google] Callback error:', error)
    return false
  })
  reportSignIn(channelName, { success })
  return success
}

/** For the page to which Google sends the person back, with the query of its address. Never fails. */
export async function finishGoogleSignIn(answer: URLSearchParams): Promise<boolean> {
  const [code, error] = [answer.get('code'), answer.get('error')]
  if (code && !error) return handleGoogleCallback(code)
  reportSignIn(channelName, { success: false, ...(error && { error }) })
  return false
}

export async function disconnectGoogleDrive(): Promise<void> {
  const token = readGoogleDriveToken()?.access_token
  if (token) {
    const query = new URLSearchParams({ token })
    fetch(`${googleSettings.revokeUrl}?${query.toString()}`, { method: 'POST' }).catch(() => {})
  }
  await clearGoogleDriveToken()
  await linkedDocuments.markDisconnected('google-drive').catch(() => {})
  await globalThis.desktopAPI?.oauth?.clearCookies(googleSettings.cookieDomains).catch(() => {})
  announce()
}
export const forgetAllGoogleDriveLinks = (): Promise<void> => linkedDocuments.forget('google-drive').catch(() => {})
