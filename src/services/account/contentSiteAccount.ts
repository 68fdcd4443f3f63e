import { errorText } from '../app/errorText.ts'
import { contentSiteBase } from '../app/makerServices.ts'
import { isRecord } from '../../model/equality.ts'
import { signOutAccount, type AccountUser } from './accountSession.ts'
import { accountTimeLimit, bearerHeader, firstText, postJson, readRecord } from './jsonAnswers.ts'
import { keepSession } from './keptSession.ts'
import { getOrgBackend } from './orgBackend.ts'

interface ContentSiteSession {
  token: string
  /** In seconds. */
  expires_at: number
  user: AccountUser
}
export type ContentSiteSignIn = { success: true; user: AccountUser } | { success: false; error: string }

const daySeconds = 86_400
const lifetimeSeconds = { remembered: 30 * daySeconds, brief: daySeconds }
const session = keepSession<ContentSiteSession>({
  secret: 'auth',
  localKey: 'hesk_content_site_session',
  isSession: ({ token, user }) => Boolean(token && user),
})

export const loadContentSiteSession = (): void => session.load()
export const signOutContentSite = (): Promise<void> => session.set(null)
export function getContentSiteSession(): ContentSiteSession | null {
  const known = session.get()
  return known && Date.now() >= known.expires_at * 1000 ? null : known
}

/** The site's own answer and that of its general interface name the same things differently. */
function readUser(fields: Record<string, unknown>): AccountUser {
  const text = (...names: string[]) => firstText(...names.map((name) => fields[name]))
  const { avatar_urls: avatars } = fields
  const email = text('email', 'user_email') ?? ''
  const [firstName, lastName] = [text('firstName', 'first_name'), text('lastName', 'last_name')]
  const avatar = text('avatar') ?? (isRecord(avatars) ? firstText(avatars['96']) : undefined)
  return {
    id: Number(fields['id']) || 0,
    email,
    displayName: text('displayName', 'display_name', 'user_display_name', 'name') ?? email,
    ...(firstName && { firstName }),
    ...(lastName && { lastName }),
    ...(avatar && { avatar }),
  }
}

/** Null when the site doesn't say; a token that it refuses ends the session. */
export async function refreshContentSiteUser(): Promise<AccountUser | null> {
  const asked = getContentSiteSession()
  if (!asked) return null
  const ask = (path: string) =>
    fetch(`${contentSiteBase()}/wp-json/${path}`, { headers: bearerHeader(asked.token), signal: accountTimeLimit() })
  try {
    const own = await ask('vty/v1/me')
    const response = own.ok ? own : await ask('wp/v2/users/me?context=edit')
    const user = readUser(await readRecord(response))
    if (session.get()?.token !== asked.token) return null
    if (response.status === 401) await signOutContentSite()
    // The page of a network that wants its own sign-in names nobody.
    if (!response.ok || !user.displayName) return null
    await session.set({ ...asked, user })
    return user
  } catch {
    return null
  }
}

export async function signInToContentSite(
  email: string,
  password: string,
  remember = true,
): Promise<ContentSiteSignIn> {
  try {
    const request = { ...postJson({ username: email, password }), signal: accountTimeLimit() }
    const response = await fetch(`${contentSiteBase()}/wp-json/vty/v1/token`, request)
    const answer = await readRecord(response)
    const token = firstText(answer['token'])
    if (!response.ok || !token)
      return { success: false, error: firstText(answer['message'], answer['code']) ?? 'Login failed' }
    const user = readUser(isRecord(answer['user']) ? answer['user'] : answer)
    await signOutAccount(await getOrgBackend())
    const expires_at = Math.floor(Date.now() / 1000) + lifetimeSeconds[remember ? 'remembered' : 'brief']
    await session.set({ token, expires_at, user })
    const refreshed = await refreshContentSiteUser()
    return session.get() ? { success: true, user: refreshed ?? user } : { success: false, error: 'Login failed' }
  } catch (error) {
    return { success: false, error: errorText(error, 'Network error') }
  }
}
