import { createHash } from 'node:crypto'
import type { IncomingMessage } from 'node:http'
import { expect, it, vi } from 'vitest'
import { joinPageAndHost } from '../ipc/joinPageAndHost.ts'
import { registerOauthHandlers } from '../ipc/oauthHandlers.ts'
import { startTestService } from '../net/testService.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import type { MemoryWin } from '../shell/memoryWindow.ts'

const backend = 'https://backend.example'
type Answer = (body: Record<string, string>, request: IncomingMessage) => [status: number, answer: unknown]

/** A host whose outside services answer as given, by path. What each was asked is kept. */
async function start(answers: Record<string, Answer>, variables: Record<string, string> = {}) {
  const asked: string[] = []
  const { fetch } = await startTestService(async (request, response) => {
    let text = ''
    for await (const piece of request) text += String(piece)
    asked.push(`${request.headers['x-asked'] as string}${request.url}`)
    const body = JSON.parse(text || '{}') as Record<string, string>
    const [status, answer] = answers[request.url!]?.(body, request) ?? [404, {}]
    response.writeHead(status).end(JSON.stringify(answer))
  })
  const shell = new MemoryShell()
  const main = await shell.open({ url: shell.ownOrigin })
  const joined = joinPageAndHost()
  registerOauthHandlers({ ...joined, shell, mainWindow: () => main }, { backend, variables, fetchAddress: fetch })
  const popup = () =>
    vi.waitFor(() => {
      const win = shell.windows().find(({ trust, url }) => trust === 'outside' && url !== 'about:blank')
      return win ?? Promise.reject(new Error('no popup yet'))
    }, 10_000)
  return { shell, asked, popup, oauth: joined.page.oauth }
}
const parametersOf = (popup: MemoryWin) => Object.fromEntries(new URL(popup.url).searchParams)

it('signs in with a proof key, and hands tokens and profile to the page', async () => {
  let exchanged: Record<string, string> = {}
  const { oauth, popup, shell } = await start(
    {
      '/api/google/oauth-token': (body) => {
        exchanged = body
        return [200, { access_token: 'a', refresh_token: 'r' }]
      },
      '/oauth2/v2/userinfo': (_body, { headers }) =>
        headers.authorization === 'Bearer a'
          ? [200, { id: '7', name: 'Ann', email: 'ann@a.b', picture: 'p' }]
          : [401, {}],
    },
    { VITE_GOOGLE_CLIENT_ID: 'client' },
  )
  const signedIn = oauth.start('google')
  const win = await popup()
  const parameters = parametersOf(win)
  expect(parameters).toMatchObject({
    client_id: 'client',
    redirect_uri: `${backend}/api/auth/callback/google`,
    access_type: 'offline',
    code_challenge_method: 'S256',
  })
  expect(parameters.scope).toMatch(/^https:\/\/www\.googleapis\.com\/auth\/drive\.file .*userinfo\.profile$/)
  expect(win.navigate('https://accounts.google.com/next')).toBe(true)
  expect(win.navigate(`${backend}/api/auth/callback/google?code=c%2F1`)).toBe(false)
  expect(await signedIn).toEqual({
    success: true,
    tokens: { access_token: 'a', refresh_token: 'r', expires_in: 7200 },
    profile: { id: '7', name: 'Ann', email: 'ann@a.b', avatar: 'p' },
  })
  const { code_verifier: verifier, ...rest } = exchanged
  expect(createHash('sha256').update(verifier!).digest('base64url')).toBe(parameters.code_challenge)
  expect(rest).toEqual({ grant_type: 'authorization_code', code: 'c/1', redirect_uri: parameters.redirect_uri })
  expect(shell.windows()).toHaveLength(1)
})

it('takes a closed window and a refusal as cancelled, and an unread profile as none', async () => {
  const { oauth, popup } = await start(
    { '/api/pco/oauth-token': ({ code }) => [400, code === 'ok' ? { access_token: 'a' } : { error: 'used' }] },
    { PCO_CLIENT_ID: 'client' },
  )
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const answerTo = async (act: (win: MemoryWin) => unknown) => {
    const signedIn = oauth.start('pco')
    act(await popup())
    return signedIn
  }
  const back = `${backend}/api/auth/callback/pco`
  const cancelled = { success: false, error: 'Authorization cancelled' }
  expect(await answerTo((win) => win.close())).toEqual(cancelled)
  expect(await answerTo((win) => win.navigate(`${back}?error=access_denied`))).toEqual(cancelled)
  expect(await answerTo((win) => win.navigate(`${back}?code=old`))).toEqual({ success: false, error: 'used' })
  expect(await answerTo((win) => win.navigate(`${back}?code=ok`))).toEqual({
    success: true,
    tokens: { access_token: 'a', expires_in: 7200 },
  })
})

it('asks the backend once for a name that the build lacks', async () => {
  const url = 'https://www.dropbox.com/x?client_id=remote&redirect_uri=https%3A%2F%2Fback.example%2Fdone'
  const answers: Record<string, Answer> = {}
  const { oauth, popup, asked } = await start(answers)
  const unavailable = 'Dropbox sign-in is unavailable: https://backend.example'
  const reason = 'the sign-in backend is reachable but not configured for dropbox'
  const failed = (error: string) => ({ success: false, error })
  expect(await oauth.start('dropbox')).toEqual(failed(`${unavailable} responded 404 — ${reason}`))
  answers['/api/dropbox/auth-url'] = () => [200, { url: 'https://a.example' }]
  expect(await oauth.start('dropbox')).toEqual(failed(`${unavailable} returned no client_id for dropbox`))
  answers['/api/dropbox/auth-url'] = () => [200, { url }]
  for (const _turn of [1, 2]) {
    const signedIn = oauth.start('dropbox')
    const win = await popup()
    expect(parametersOf(win)).toMatchObject({ client_id: 'remote', token_access_type: 'offline' })
    expect(parametersOf(win)).not.toHaveProperty('scope')
    win.navigate('https://back.example/done?error=no')
    await signedIn
  }
  expect(asked).toHaveLength(3)
  expect(await oauth.start('toString' as 'pco')).toEqual(failed('Unknown provider: toString'))
})

it('renews tokens, and tells a dead line from a refusal', async () => {
  const { oauth } = await start({
    '/api/pco/oauth-token': ({ refresh_token: token }) =>
      token === 'good' ? [200, { access_token: 'b', refresh_token: 'next', expires_in: 60 }] : [400, { error: 'gone' }],
  })
  expect(await oauth.refresh('pco', 'good')).toEqual({
    success: true,
    access_token: 'b',
    refresh_token: 'next',
    expires_in: 60,
  })
  expect(await oauth.refresh('pco', 'bad')).toEqual({ success: false, error: 'gone' })
  const joined = joinPageAndHost()
  const fetchAddress = () => Promise.reject(new Error('no line'))
  registerOauthHandlers({ ...joined, shell: new MemoryShell(), mainWindow: () => null }, { fetchAddress })
  expect(await joined.page.oauth.refresh('pco', 'good')).toEqual({
    success: false,
    networkError: true,
    error: 'no line',
  })
  expect(await joined.page.oauth.start('pco')).toEqual({ success: false, error: 'No main window available' })
})
