import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { getAuthState } from '../../services/account/accountSession.ts'
import { getSignedInUser, getValidBearerToken } from '../../services/account/index.ts'
import { errorText } from '../../services/app/errorText.ts'
import { audienceBase, audienceJoinSite } from '../../services/app/makerServices.ts'
import {
  loginWithHesk,
  loginWithWordPress,
  type ServerClock,
  type ServiceAccess,
  type SessionAccess,
} from '../../services/orvane/client/index.ts'

const { getState, setState } = useEditorStore

export const baseUrl = (): string => getState().ovBaseUrl ?? audienceBase()
export const getJoinUrl = (shortCode: string): string => `${audienceJoinSite()}/${encodeURIComponent(shortCode)}`
export const withoutScheme = (address: string): string => address.replace(/^\w+:\/\//, '')

export const isSessionLive = (state = getState()): boolean => state.ovStatus === 'live' && state.ovSession !== null
/** Whoever waited asks this before writing: the session may have ended, or be another by now. */
export const isStillLive = (sessionId: string): boolean => isSessionLive() && getState().ovSession!.id === sessionId
export const isViewer = (state = getState()): boolean => state.ovCoOp?.control.you === 'viewer'
export const isHeld = ({ ovPrepare } = getState()): boolean => ovPrepare !== null && ovPrepare.phase !== 'live'

const RECONNECTING = 'Orvane sign-in expired — reconnecting…'
const SIGN_IN_FIRST = 'Sign in to Hesk Editor first to connect Orvane.'
let signOuts = 0

/** Its module is loaded with the first use, and nobody waits for it. */
export const syncActiveOrgIdentity = (): Promise<void> =>
  import('./orgIdentity.ts')
    .then((module) => module.syncActiveOrgIdentity())
    .catch(logFailure('[ov] the organisation was not introduced:'))

async function exchange(isUnasked: boolean): Promise<string | null> {
  const before = signOuts
  const isQuiet = () => isUnasked || ['live', 'starting', 'ending'].includes(getState().ovStatus)
  const fail = (ovError: string) => {
    if (before === signOuts && !isUnasked) setState({ ovError, ...(!isQuiet() && { ovStatus: 'error' }) })
    return null
  }
  if (!isQuiet()) setState({ ovStatus: 'authing', ovError: null })
  try {
    const accountToken = getSignedInUser() && (await getValidBearerToken())
    if (!accountToken) return fail(SIGN_IN_FIRST)
    const accountTokenTrader = getAuthState() ? loginWithHesk : loginWithWordPress
    const { token, user } = await accountTokenTrader(baseUrl(), accountToken)
    if (before !== signOuts) return null
    const isOwnError = [RECONNECTING, SIGN_IN_FIRST].includes(getState().ovError ?? '')
    setState({
      ovToken: token,
      ovTokenUser: user,
      ...(isOwnError && { ovError: null }),
      ...(!isQuiet() && { ovStatus: 'idle' }),
    })
    void syncActiveOrgIdentity()
    return token
  } catch (error) {
    return fail(isSessionLive() ? RECONNECTING : `Couldn't connect to Orvane: ${errorText(error)}`)
  }
}

let exchanging: Promise<string | null> | null = null
/** Trades the account's sign-in for a token of the service. The old one stays until the answer has come. */
const exchangeAudienceToken = (isQuiet: boolean): Promise<string | null> =>
  (exchanging ??= exchange(isQuiet).finally(() => (exchanging = null)))
/** `isQuiet`: nobody is waiting at the session's button, so it shows neither the wait nor a failure. */
export const ovEnsureToken = async ({ isQuiet = false } = {}): Promise<string | null> =>
  getState().ovToken ?? exchangeAudienceToken(isQuiet)
export function forgetToken(): void {
  signOuts++
  setState({ ovToken: null, ovTokenUser: null })
}

export function serviceAccess(): ServiceAccess {
  const { ovToken: token } = getState()
  // Another call may have been refused before this one, and got a new token already.
  const refresh = async () =>
    getState().ovToken === token ? exchangeAudienceToken(getState().ovStatus === 'idle') : getState().ovToken
  return { baseUrl: baseUrl(), token, refresh }
}
export const sessionAccess = (sessionId: string): SessionAccess => ({ ...serviceAccess(), sessionId })
export function liveAccess(): SessionAccess {
  if (!isSessionLive()) throw new Error('No live session')
  return sessionAccess(getState().ovSession!.id)
}

/** That of the session's connection. Without one, and until it has an answer, this computer's time stands in. */
export const sessionClock = {
  current: null as ServerClock | null,
  now: (): number => sessionClock.current?.serverNow() ?? Date.now(),
  fromLocal: (localMs: number): number => Math.round(localMs + sessionClock.now() - Date.now()),
  toLocal: (serviceMs: number): number => sessionClock.current?.toLocalEpoch(serviceMs) ?? serviceMs,
}

export const logFailure = (line: string) => (error: unknown) => console.warn(line, error)
