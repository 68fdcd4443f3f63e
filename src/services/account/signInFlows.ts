import { openWebAddress } from '../app/openWebAddress.ts'
import { refreshAccountOrg, storeAccountSession } from './accountSession.ts'
import { signInToContentSite, signOutContentSite } from './contentSiteAccount.ts'
import {
  getOrgBackend,
  invalidParameter,
  type AccountErrorCode,
  type AccountResult,
  type MemberErrorCode,
  type OrgBackend,
  type SignedIn,
} from './orgBackend.ts'

/** "browser": it goes on in the person's own browser, and ends with a link. */
export type SignInResult =
  | { ok: true }
  | { ok: false; code: AccountErrorCode | 'cancelled'; message: string }
  | 'browser'

export const unreachableText = "We couldn't reach Hesk Editor. Check your internet connection and try again."
const failureTexts: Record<AccountErrorCode, string> = {
  'wrong-credentials': "That email and password don't match an account.",
  unavailable: unreachableText,
  'not-confirmed': 'Confirm your email address first.',
  'weak-password': 'That password is too easy to guess. Use at least 10 characters.',
  'email-taken': 'There is already an account with that email. Sign in instead.',
  'bad-code': 'That code is wrong or has expired. Check the email and try again.',
}
const refused = (code: AccountErrorCode, message = failureTexts[code]): SignInResult => ({ ok: false, code, message })
const cancelled = (message: string): SignInResult => ({ ok: false, code: 'cancelled', message })

async function completeAccountSignIn(backend: OrgBackend, result: AccountResult<SignedIn>): Promise<SignInResult> {
  if (!result.ok) return refused(result.code)
  await storeAccountSession({ provider: 'hesk', ...result.value })
  // Else signing out would uncover the account of whoever was here before.
  await signOutContentSite()
  await refreshAccountOrg(backend)
  return { ok: true }
}

/** One form serves both kinds of account: the organisation's is tried first. */
export async function signInWithEmail(email: string, password: string): Promise<SignInResult> {
  const backend = await getOrgBackend()
  if (backend) {
    const result = await backend.signInWithPassword(email, password)
    const isUnknown =
      !result.ok && (result.code === 'wrong-credentials' || result.message?.startsWith(invalidParameter))
    if (!isUnknown) return completeAccountSignIn(backend, result)
  }
  const answer = await signInToContentSite(email, password)
  return answer.success ? { ok: true } : refused('wrong-credentials', backend ? undefined : answer.error)
}

/** A request about an organisation's account; with `signInAs`, its success signs in. */
export async function requestOfAccount(
  ask: (backend: OrgBackend) => Promise<AccountResult>,
  signInAs?: { email: string; password: string },
): Promise<SignInResult> {
  const backend = await getOrgBackend()
  if (!backend) return refused('unavailable')
  const result = await ask(backend)
  if (!result.ok) return refused(result.code)
  if (!signInAs) return { ok: true }
  return completeAccountSignIn(backend, await backend.signInWithPassword(signInAs.email, signInAs.password))
}

interface PendingBrowserSignIn {
  provider: string
  state: string
  codeVerifier: string
  retried: boolean
}
let pending: PendingBrowserSignIn | null = null
/** The pool fails once when it has just linked an outside account to one of its own. */
const retryPattern = /already found an entry|linked/i

export async function signInWithProvider(provider: string, retried = false): Promise<SignInResult> {
  const backend = await getOrgBackend()
  if (!backend) return refused('unavailable')
  const { url, state, codeVerifier } = await backend.beginHostedSignIn(provider)
  if (!url) return completeAccountSignIn(backend, await backend.completeHostedSignIn(state, codeVerifier))
  pending = { provider, state, codeVerifier, retried }
  openWebAddress(url)
  return 'browser'
}

/** From the link with which the browser comes back. */
export async function completeBrowserSignIn(params: Record<string, string | undefined>): Promise<SignInResult> {
  const backend = await getOrgBackend()
  const begun = pending
  const { state, code, error, error_description: reason = '' } = params
  if (!begun || !backend || state !== begun.state)
    return cancelled('That sign-in link has expired. Start again from the sign-in screen.')
  if (error) {
    pending = null
    if (!begun.retried && retryPattern.test(reason)) return signInWithProvider(begun.provider, true)
    return error === 'access_denied' ? cancelled('Sign-in was cancelled.') : refused('wrong-credentials')
  }
  if (!code) return refused('unavailable')
  pending = null
  return completeAccountSignIn(backend, await backend.completeHostedSignIn(code, begun.codeVerifier))
}

const memberErrorTexts: Record<MemberErrorCode, string> = {
  forbidden: 'Only the Owner or an Admin can do that.',
  'invite-expired': 'That invite expired. Send a new one.',
  conflict: 'That person is already in the list.',
  'not-found': "That person isn't in this organization anymore.",
  'bad-request': 'Check the email address and try again.',
  unavailable: unreachableText,
}
export const describeMemberActionError = ({ code }: { code: MemberErrorCode }): string => memberErrorTexts[code]
