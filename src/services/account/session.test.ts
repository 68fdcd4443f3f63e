import { afterEach, expect, it, vi } from 'vitest'
import { Refusal, startMakerService } from '../../../tests/services/makerService.ts'
import { useStaffStatus } from '../../hooks/useStaffStatus.ts'
import { makerSettings } from '../app/makerServices.ts'
import { getAuthState, getValidAccessToken, signOutAccount, storeAccountSession } from './accountSession.ts'
import { refreshContentSiteUser, signOutContentSite } from './contentSiteAccount.ts'
import { getBearerToken, getSignedInUser } from './index.ts'
import { failed, succeeded, type OrgBackend } from './orgBackend.ts'
import { completeBrowserSignIn, signInWithEmail, signInWithProvider } from './signInFlows.ts'

const tokens = (accessToken: string, minutes: number) => ({
  accessToken,
  idToken: '',
  refreshToken: 'r',
  expiresAt: Date.now() + minutes * 60_000,
})
const signIn = (minutes: number) =>
  storeAccountSession({
    provider: 'hesk',
    tokens: tokens('old', minutes),
    identity: { sub: 'u', email: 'a@b', name: '' },
  })
const refreshingWith = (refresh: OrgBackend['refresh']) => ({ refresh }) as OrgBackend

afterEach(async () => {
  await Promise.all([signOutAccount(), signOutContentSite()])
  for (const name of Object.keys(makerSettings)) Reflect.deleteProperty(makerSettings, name)
  vi.unstubAllGlobals()
})

it.each([
  [6, succeeded(tokens('new', 60)), 'old', 'old'],
  [4, succeeded(tokens('new', 60)), 'new', 'new'],
  [4, failed('unavailable'), null, 'old'],
  [4, failed('wrong-credentials'), null, null],
])('a token with %i minutes left and the refresh %j', async (minutes, result, answered, kept) => {
  await signIn(minutes)
  expect(await getValidAccessToken(refreshingWith(async () => result))).toBe(answered)
  expect(getBearerToken()).toBe(kept)
})

it('does not sign somebody in again who left while their token was refreshed', async () => {
  await signIn(1)
  const backend = refreshingWith(() => signOutAccount().then(() => succeeded(tokens('new', 60))))
  expect([await getValidAccessToken(backend), getAuthState()]).toEqual([null, null])
})

it("falls back to the content site's account, which ends the organisation's and lasts until it is refused", async () => {
  const service = await startMakerService({
    '/wp-json/vty/v1/token': ({ json }) =>
      json.password === 'right' ? { token: 't', user_email: 'a@b', user_display_name: 'Ann' } : new Refusal(403),
    '/api/site/staff': { staff: true },
  })
  Object.assign(makerSettings, service.settings, { ORGS_MOCK: '1' })
  await signIn(60)
  expect(await signInWithEmail('a@b', 'wrong')).toMatchObject({ code: 'wrong-credentials' })
  expect(await signInWithEmail('a@b', 'right')).toEqual({ ok: true })
  expect([getBearerToken(), getSignedInUser()]).toEqual(['t', { id: 0, email: 'a@b', displayName: 'Ann' }])

  const { refresh } = useStaffStatus.getState()
  await refresh().then(refresh)
  expect([useStaffStatus.getState().status, service.callsTo('/api/site/staff').length]).toEqual(['staff', 1])

  service.answers['/wp-json/wp/v2/users/me'] = new Refusal(401)
  await refreshContentSiteUser().then(refresh)
  expect([getBearerToken(), useStaffStatus.getState().status]).toEqual([null, 'unknown'])
})

it('takes the link of a browser sign-in once, only its own, and tries again at most once', async () => {
  const opened: string[] = []
  vi.stubGlobal('desktopAPI', { openExternal: (address: string) => opened.push(address) })
  Object.assign(makerSettings, {
    ORGS_COGNITO_USER_POOL_ID: 'r_p',
    ORGS_COGNITO_CLIENT_ID: 'c',
    ORGS_COGNITO_DOMAIN: 'login.test',
  })
  const state = () => new URL(opened.at(-1)!).searchParams.get('state')!
  const linked = { error: 'access_denied', error_description: 'Already found an entry for username' }
  const expired = { message: 'That sign-in link has expired. Start again from the sign-in screen.' }
  expect(await signInWithProvider('Google')).toBe('browser')
  expect(await completeBrowserSignIn({ state: 'foreign', code: 'c' })).toMatchObject(expired)
  expect(await completeBrowserSignIn({ state: state(), ...linked })).toBe('browser')
  expect(await completeBrowserSignIn({ state: state(), ...linked })).toMatchObject({
    message: 'Sign-in was cancelled.',
  })
  expect(await completeBrowserSignIn({ state: state(), code: 'c' })).toMatchObject(expired)
})
