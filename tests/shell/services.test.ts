import { afterAll, beforeAll, expect, test, vi } from 'vitest'
import sharp from 'sharp'
import { joinPageAndHost } from '../../host/ipc/joinPageAndHost.ts'
import { captureLimits, registerImageHandlers } from '../../host/ipc/imageHandlers.ts'
import { openAuthPopup } from '../../host/oauth/authPopup.ts'
import type { ProviderConfig } from '../../host/oauth/providers.ts'
import type { ChromiumShell } from '../../host/shell/chromiumShell.ts'
import { openPage, startOutside, startShell, until } from './program.ts'

let shell: ChromiumShell
let outside: string
const asked: string[] = []
const page = (body: string) => `<!doctype html><style>body{margin:0;background:#00f}</style>${body}`

const answers: Record<string, string> = {
  '/popup': page('<script>open("/second"); navigator.mediaDevices?.getUserMedia({video:true})</script>'),
  '/slow': page('<img src="/never">'),
  '/cookie': page(
    '<script>if (document.cookie) document.body.style.background = "red"; document.cookie = "a=b"</script>',
  ),
}
const redirects: Record<string, string> = {
  '/file': 'file:///etc/passwd',
  '/signin': '/next',
  '/next': '/done?code=c%201',
  '/refused': '/done?error=access_denied',
}

beforeAll(async () => {
  outside = await startOutside((request, response) => {
    const path = request.url!.split('?')[0]!
    asked.push(path)
    if (path === '/never') return
    if (redirects[path]) response.writeHead(302, { location: redirects[path] }).end()
    else response.writeHead(200, { 'content-type': 'text/html' }).end(answers[path] ?? page(path))
  })
  shell = await startShell()
})
afterAll(() => shell?.end())

test('websites are captured as they look, by windows that leave nothing', async () => {
  const before = shell.windows().length
  const { router, page: bridge } = joinPageAndHost()
  registerImageHandlers({ router, shell }, { limits: { ...captureLimits, CAPTURE_TIMEOUT_MS: 25_000 } })
  const capture = (path: string) => bridge.image.captureWebsite(outside + path, { width: 640, height: 360 })

  const [plain, popup] = await Promise.all([capture('/cookie'), capture('/popup')])
  for (const answer of [plain, popup, await capture('/cookie')]) {
    if (!answer.ok) throw new Error(answer.reason)
    expect([answer.width, answer.height]).toEqual([640, 360])
    const { channels } = await sharp(answer.data).stats()
    expect(channels.slice(0, 3).map(({ mean }) => Math.round(mean / 255))).toEqual([0, 0, 1])
  }
  expect(asked).not.toContain('/second')
  expect(await capture('/file')).toEqual({ ok: false, reason: 'load-failed' })
  expect(await capture('/slow')).toEqual({ ok: false, reason: 'timeout' })
  expect(shell.windows()).toHaveLength(before)
  // The last one goes a moment after its window.
  await until(async () => {
    const contexts = (await shell.control('Target.getBrowserContexts')) as { browserContextIds: string[] }
    return contexts.browserContextIds.length === 0
  }, 'what the sites stored to go')
})

test('a sign-in ends at its return address, which is never loaded', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const parent = await openPage(shell, 'page')
  const signIn = (path: string) => {
    const config = { authUrl: outside + path, redirectUri: `${outside}/done`, scopes: [], extraParameters: {} }
    return openAuthPopup(shell, parent, { ...config, clientId: 'x' } as unknown as ProviderConfig, 'verifier')
  }
  const popups = () => shell.windows().filter(({ trust }) => trust === 'outside')
  expect(await signIn('/signin')).toBe('c 1')
  expect(await signIn('/refused')).toBeNull()

  const closed = signIn('/form')
  const popup = await until(() => popups().find(({ url }) => url.includes('/form')), 'the sign-in page')
  await until(async () => (await popup.state()) === 'normal', 'the window to show')
  await popup.close()
  expect(await closed).toBeNull()
  expect(popups()).toEqual([])
  expect(asked).not.toContain('/done')
})

test('a window can be recorded by its own page', async () => {
  const win = await openPage(shell, 'page')
  const id = await win.captureSource(win)
  const size = await win.run(`(async () => {
    const mandatory = { chromeMediaSource: 'tab', chromeMediaSourceId: ${JSON.stringify(id)} }
    const stream = await navigator.mediaDevices.getUserMedia({ video: { mandatory } })
    const [track] = stream.getVideoTracks()
    const { width, readyState } = { ...track.getSettings(), readyState: track.readyState }
    track.stop()
    return [width > 0, readyState]
  })()`)
  expect(size).toEqual([true, 'live'])
})
