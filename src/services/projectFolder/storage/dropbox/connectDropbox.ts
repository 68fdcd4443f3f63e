/*
 * Connects a Dropbox account through the desktop host or, on a web page, through a sign-in window
 * with an authorization code and PKCE. On the web, state and verifier are stored before the window
 * opens; the page to which Dropbox returns checks the state, swaps code and verifier for tokens,
 * saves them with the account's details and reports on a broadcast channel. The first window waits
 * for that report or a timeout.
 */
import { createCodeVerifier, openSignInWindow, randomSignInText, reportSignIn } from '../../../app/signInWindow.ts'
import { toastService } from '../../../app/toastService.ts'
import { expiryOf, requestToken, saveDropboxAuth, type TokenAnswer } from './dropboxAuth.ts'
import { readDropboxAccount } from './dropboxClient.ts'
import { dropboxSettings, redirectUri } from './dropboxSettings.ts'

const stateKey = 'dropbox_oauth_state'
const verifierKey = 'dropbox_code_verifier'
const channelName = 'dropbox_auth'

async function storeConnection(tokens: TokenAnswer): Promise<void> {
  // Asked first, with the new token, so a token that Dropbox refuses is not saved.
  const account = await readDropboxAccount(tokens.access_token)
  await saveDropboxAuth({
    access_token: tokens.access_token,
    ...(tokens.refresh_token && { refresh_token: tokens.refresh_token }),
    ...expiryOf(tokens),
    account_id: account.account_id,
    account_email: account.email,
    account_name: account.name.display_name,
  })
}
const announce = () =>
  globalThis.dispatchEvent?.(new CustomEvent('dropbox-auth-changed', { detail: { connected: true } }))

async function connectThroughHost(): Promise<boolean> {
  try {
    const answer = await globalThis.desktopAPI!.oauth.start('dropbox')
    if (answer.success && answer.tokens) {
      await storeConnection(answer.tokens)
      announce()
      return true
    }
    const error = answer.success ? '' : answer.error
    // Cancelling is the user's own choice and shows no message. Success without tokens leaves the
    // text empty and also ends quietly as false.
    if (error && error !== 'Authorization cancelled') {
      console.error('[Dropbox]', error)
      toastService.error(`Dropbox connect failed: ${error}`)
    }
  } catch (error) {
    console.error('[Dropbox]', error)
  }
  return false
}

export async function buildDropboxAuthUrl(): Promise<string> {
  if (!dropboxSettings.appKey) throw new Error('This build has no Dropbox app key')
  const state = randomSignInText()
  const { verifier, challenge } = await createCodeVerifier()
  // A window opened by script starts with a copy of its opener's session storage, so both values
  // have to be there before it opens.
  sessionStorage.setItem(stateKey, state)
  sessionStorage.setItem(verifierKey, verifier)
  // Only the challenge travels in the address; the verifier stays here until the exchange. The
  // access type "offline" asks for a refresh token too.
  const query = new URLSearchParams({
    client_id: dropboxSettings.appKey,
    redirect_uri: redirectUri(),
    response_type: 'code',
    token_access_type: 'offline',
    code_challenge: challenge,
    code_challenge_method: 'S256',
    state,
  })
  return `${dropboxSettings.authorizeUrl}?${query.toString()}`
}

/** The page in the sign-in window reports on a channel; it may also never do so. */
function waitForCallback(): Promise<boolean> {
  const channel = new BroadcastChannel(channelName)
  return new Promise((resolve) => {
    // Runs only after `timer` is set. Closing the channel and clearing the timer leave nothing
    // behind, whichever came first.
    const finish = (success: boolean) => {
      clearTimeout(timer)
      channel.close()
      resolve(success)
    }
    const timer = setTimeout(() => finish(false), dropboxSettings.signInTimeoutMs)
    channel.onmessage = ({ data }: MessageEvent<{ success?: boolean }>) => finish(data.success === true)
  })
}

/** Connects an account; true when that worked. Never fails. */
export async function connectDropbox(): Promise<boolean> {
  if (globalThis.desktopAPI?.oauth) return connectThroughHost()
  let url: string
  try {
    url = await buildDropboxAuthUrl()
  } catch (error) {
    console.error('[Dropbox] Failed to get auth URL:', error)
    return false
  }
  if (!openSignInWindow(url, 'dropbox_oauth')) {
    console.error('[Dropbox] Popup blocked')
    return false
  }
  // The channel opens in the same turn as the window, before its page can have reported; a
  // broadcast channel keeps no messages for later listeners.
  const isConnected = await waitForCallback()
  // The other window told only itself.
  if (isConnected) announce()
  return isConnected
}

const report = (success: boolean) => reportSignIn(channelName, { success })

async function exchangeCode(code: string): Promise<TokenAnswer> {
  const verifier = sessionStorage.getItem(verifierKey)
  if (!verifier) throw new Error('Missing PKCE code verifier')
  try {
    const answer = await requestToken({
      code,
      grant_type: 'authorization_code',
      client_id: dropboxSettings.appKey,
      redirect_uri: redirectUri(),
      code_verifier: verifier,
    })
    if (!answer.ok) throw new Error(`Token exchange failed: ${await answer.text()}`)
    return (await answer.json()) as TokenAnswer
  } finally {
    // Removed whatever the outcome, so another attempt has to start with a new address.
    sessionStorage.removeItem(verifierKey)
  }
}

/** An answer that this window never asked for. */
function isForeign(state: string): boolean {
  const expected = sessionStorage.getItem(stateKey)
  // Without a stored state every answer is foreign, so an empty state can't match an absent one.
  if (expected && state === expected) return false
  console.error('OAuth state mismatch')
  return true
}

export async function completeDropboxOAuth(code: string, state: string): Promise<boolean> {
  // Nothing is reported here, so a foreign answer doesn't end the wait of the window that did ask.
  if (isForeign(state)) return false
  try {
    await storeConnection(await exchangeCode(code))
    sessionStorage.removeItem(stateKey)
    report(true)
    announce()
    return true
  } catch (error) {
    console.error('Dropbox OAuth error:', error)
    report(false)
    return false
  }
}

/** For the page to which Dropbox sends the user back, with the query of its address. Never fails. */
export async function finishDropboxSignIn(answer: URLSearchParams): Promise<boolean> {
  const [code, state] = [answer.get('code'), answer.get('state') ?? '']
  if (code) return completeDropboxOAuth(code, state)
  console.error('Dropbox OAuth error:', answer.get('error_description') ?? answer.get('error') ?? 'no code')
  // A refusal by the user is passed on at once, but only for the matching state; otherwise the
  // waiting window goes on until its timeout.
  if (!isForeign(state)) report(false)
  return false
}
