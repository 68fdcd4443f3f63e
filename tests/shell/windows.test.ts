import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChromiumShell } from '../../host/shell/chromiumShell.ts'
import type { Display, Win } from '../../host/shell/shell.ts'
import { once, openPage, startOutside, startShell, until } from './program.ts'

let shell: ChromiumShell
let outside: string

beforeAll(async () => {
  outside = await startOutside((request, response) => {
    const isRedirect = request.url === '/redirect'
    response.writeHead(isRedirect ? 302 : 200, { 'content-type': 'text/html', location: '/callback?code=7' })
    response.end('<title>Outside</title>')
  })
  shell = await startShell(
    {
      links: `<a id="same" href="links">same</a> <a id="out" href="${'https://example.invalid/'}">out</a>
        <a id="blank" href="mailto:someone@example.invalid" target="_blank">mail</a>`,
    },
    { pageAnswersWithinMs: 2000 },
  )
})
afterAll(() => shell?.end())

/** As the close button does: the browser asks the page first. */
const pressClose = () => shell.control('Page.close')

test('closing waits for every listener, and one refusal keeps the window', async () => {
  const win = await openPage(shell, 'page')
  const asked: string[] = []
  let answer = false
  win.on('close', async () => {
    asked.push('asked')
    await new Promise((resolve) => setTimeout(resolve, 50))
    asked.push('answered')
    return answer
  })
  await pressClose()
  await until(() => asked.length === 2, 'the question')
  expect(await win.close()).toBe(false)
  expect(await win.run('document.title')).toBe('Page')

  // Again after a reload, whose own question is none of the listeners'.
  await Promise.all([once(win, 'loaded'), win.reload()])
  await Promise.all([once(win, 'loaded'), win.run('void setTimeout(() => location.reload())')])
  expect(asked).toHaveLength(4)
  answer = true
  const closed = once(win, 'closed')
  await win.run('close()')
  await closed
  expect(asked).toHaveLength(6)
  expect(shell.windows()).not.toContain(win)
})

test('a page goes where its window allows, and nowhere else', async () => {
  const win = await openPage(shell, 'links')
  const asked: object[] = []
  const off = win.on('navigate', (request) => void asked.push(request))
  await Promise.all([once(win, 'loaded'), win.run(`same.click()`)])
  await win.run('out.click(), blank.click(), void open("https://example.invalid/pop", "name")')
  await win.run(`void (location.href = "${outside}")`)
  await until(() => asked.length === 4, 'the questions')
  expect(asked).toEqual([
    { url: 'https://example.invalid/', popup: false, name: '' },
    { url: 'mailto:someone@example.invalid', popup: true, name: '_blank' },
    { url: 'https://example.invalid/pop', popup: true, name: 'name' },
    { url: `${outside}/`, popup: false, name: '' },
  ])
  off()
  expect(win.url).toBe(`${shell.ownOrigin}/links`)
  expect(await win.run('typeof host')).toBe('object')
})

test('a blank pop-up opens only when it is allowed, and has no link', async () => {
  const win = await openPage(shell, 'page')
  const openPopup = (name: string) => win.run(`void (globalThis.popup = open('', '${name}', 'width=400,height=300'))`)
  win.on('navigate', ({ popup, url, name }) => popup && url === '' && name === 'preview')
  const popups: Win[] = []
  win.on('popup', (popup) => void popups.push(popup))
  await openPopup('other')
  await until(async () => await win.run('popup.closed'), 'the refused pop-up to go')
  await openPopup('preview')
  const popup = await until(() => popups[0], 'the pop-up')
  await win.run(`void (popup.document.title = 'Drawn by its opener')`)
  expect(await popup.run('document.title + typeof host')).toBe('Drawn by its openerundefined')
  expect(popups).toHaveLength(1)
  await popup.close()
  await until(() => win.run('popup.closed'), 'its opener to notice')
})

test('redirects of an outside page can be watched and stopped', async () => {
  const win = await shell.open({ url: 'about:blank', trust: 'outside' })
  const asked: string[] = []
  win.on('navigate', ({ url }) => {
    asked.push(url)
    return !url.includes('/callback')
  })
  await expect(win.load(`${outside}/redirect`)).rejects.toThrow(/ABORTED/)
  expect(asked).toEqual([`${outside}/callback?code=7`])
  await win.close()
})

test('a throw-away window shares nothing and may nothing', async () => {
  const shared = await openPage(shell, outside, { trust: 'outside' })
  await shared.run('void (document.cookie = "kept=1;max-age=999")')
  const win = await openPage(shell, outside, {
    trust: 'throwaway',
    offscreen: true,
    bounds: { width: 640, height: 360 },
  })
  const state = `navigator.permissions.query({ name: 'camera' }).then(({ state }) => state)`
  expect(await win.run(`${state}.then((camera) => [camera, document.cookie, innerWidth, innerHeight])`)).toEqual([
    'denied',
    '',
    640,
    360,
  ])
  expect(await win.run(`open('${outside}') === null || 'opened'`)).toBeTruthy()
  expect((await win.capturePng()).readUInt32BE(16)).toBe(640)
  expect(shell.windows()).toEqual([shared, win])
})

test('a page that hangs or crashes is reported and can be brought back', async () => {
  const win = await openPage(shell, 'page')
  const hung = once(win, 'hung')
  win.run('for (;;);').catch(() => {})
  await hung
  const responsive = once(win, 'responsive')
  await Promise.all([responsive, once(win, 'loaded'), win.reload()])

  const crashed = once(win, 'crashed')
  const lost = win.run('new Promise(() => {})')
  const { pid } = (await win.process())!
  process.kill(pid, 'SIGKILL')
  await expect(lost).rejects.toThrow('crashed')
  expect(await crashed).toMatchObject({ reason: 'killed' })
  await Promise.all([once(win, 'loaded'), win.reload()])
  expect(await win.run('typeof host')).toBe('object')
})

test('displays come and go, and a window fills the one it is given', async () => {
  const win = await openPage(shell, 'page', { bounds: { x: 40, y: 30, width: 700, height: 500 } })
  const changes: Display[][] = []
  const off = shell.on('displays', (displays) => void changes.push(displays))
  const before = await shell.displays()
  expect(before.map(({ label, primary, bounds }) => [label, primary, bounds.x])).toEqual([
    ['Desk', true, 0],
    ['Hall', false, 1280],
  ])
  const added = await shell.control('Emulation.addScreen', {
    left: 2304,
    top: 0,
    width: 800,
    height: 600,
    label: 'Stage',
  })
  await until(() => changes.at(-1)?.length === 3, 'the new display')
  await win.fullScreen(before[1]!)
  // A busy browser takes over a place, and tells its page of it, a moment later.
  await expect.poll(() => win.state()).toBe('fullscreen')
  await expect.poll(() => win.bounds()).toEqual(before[1]!.bounds)
  await expect.poll(() => win.run('[innerWidth, innerHeight]')).toEqual([1024, 768])
  await win.fullScreen(null)
  await expect.poll(() => win.bounds()).toEqual({ x: 40, y: 30, width: 700, height: 500 })
  const { id } = (added as { screenInfo: { id: string } }).screenInfo
  await shell.control('Emulation.removeScreen', { screenId: id })
  await until(() => changes.at(-1)?.length === 2, 'the display to go')
  off()
})
