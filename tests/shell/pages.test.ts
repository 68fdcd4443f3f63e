import { execFileSync } from 'node:child_process'
import { setTimeout as wait } from 'node:timers/promises'
import { afterAll, beforeAll, expect, test } from 'vitest'
import type { ChromiumShell } from '../../host/shell/chromiumShell.ts'
import type { Sender } from '../../host/shell/shell.ts'
import { openPage, startOutside, startShell, until, type Pages } from './program.ts'

const pages: Pages = {
  first: `<title>First</title><script>
    const text = new TextDecoder()
    host.onData((data) => (document.title = text.decode(data)))
    host.send(new TextEncoder().encode('hello from the first script'))
  </script>`,
  pictures: `<script>
    const arrived = []
    host.onData(() => arrived.push('message'))
    host.pictures().onData(() => arrived.push('picture'))
  </script>`,
  frame: '<script>parent.postMessage(typeof host, "*")</script>',
}
const bytes = (text: string) => new TextEncoder().encode(text)
const received: { from: Sender; text: string }[] = []
let shell: ChromiumShell
let outside: string

beforeAll(async () => {
  outside = await startOutside((_request, response) => {
    response.setHeader('content-type', 'text/html')
    response.end('<script>parent.postMessage(typeof host, "*")</script><title>Outside</title>')
  })
  shell = await startShell(pages)
  shell.onData((from, data) => received.push({ from, text: new TextDecoder().decode(data) }))
})
afterAll(() => shell?.end())

test('an own page talks to the host from its first script on, and again after a reload', async () => {
  const win = await openPage(shell, 'first')
  for (const round of [1, 2]) {
    const hello = await until(() => received.shift(), 'the greeting')
    expect(hello).toMatchObject({ text: 'hello from the first script', from: { origin: shell.ownOrigin } })
    expect(hello.from.win).toBe(win)
    expect(win.post(bytes(`round ${round}`))).toBe(true)
    await until(async () => (await win.run('document.title')) === `round ${round}`, 'the answer in the page')
    if (round === 1) await win.reload()
  }
})

test('pictures that come too fast are left out, and hold up no message', async () => {
  const win = await openPage(shell, 'pictures')
  const picture = new Uint8Array(1920 * 1080 * 4)
  await until(() => win.postPicture(picture), 'the road of pictures')
  const frozen = win.run('(() => { const begun = Date.now(); while (Date.now() < begun + 2000); return begun })()')
  const taken: number[] = []
  for (const end = Date.now() + 1500; Date.now() < end; await wait(5))
    if (win.postPicture(picture)) taken.push(Date.now())
  win.post(bytes('a click was answered'))
  const frozenAt = (await frozen) as number
  // A busy browser lets the page go on for a while, and that takes what comes.
  const early = taken.filter((time) => time < frozenAt).length
  const arrived = (await until(() => win.run('arrived.includes("message") && arrived'), 'the message')) as string[]
  expect(arrived.length - early).toBeLessThan(5)
  expect(taken.length - early).toBeLessThan(5)
  await until(() => win.postPicture(picture), 'the road of pictures, free again')
})

test('no other page or frame finds the link', async () => {
  const stranger = await openPage(shell, outside, { trust: 'outside' })
  expect(await stranger.run('typeof host')).toBe('undefined')
  expect(stranger.post(bytes('x'))).toBe(false)

  const win = await openPage(shell, 'first')
  for (const address of [outside, `${shell.ownOrigin}/frame`, 'about:blank']) {
    const found = await win.run(`new Promise((resolve) => {
      addEventListener('message', ({ data }) => resolve(data), { once: true })
      const frame = document.createElement('iframe')
      frame.src = ${JSON.stringify(address)}
      frame.onload = () => { if (frame.src === 'about:blank') resolve(typeof frame.contentWindow.host) }
      document.body.append(frame)
    })`)
    expect(found, address).toBe('undefined')
  }
  // An outside page that goes to the program's address is still no page of the program.
  await stranger.load(`${shell.ownOrigin}/first`).catch(() => {})
  expect(await stranger.run('typeof host')).toBe('undefined')
})

test('pages find back to the host after the network process died, and new windows open', async () => {
  received.splice(0)
  const win = await openPage(shell, 'first')
  await until(() => received.shift(), 'the greeting')
  await win.run(`host.onBreak(() => host.send(new TextEncoder().encode('again')))`)
  const processes = execFileSync('ps', ['-eo', 'pid=,ppid=,args='], { encoding: 'utf8' }).split('\n')
  const network = processes
    .map((line) => line.trim().split(/\s+/))
    .find(([, parent, ...words]) => {
      return Number(parent) === shell.browserPid && words.some((word) => word.endsWith('NetworkService'))
    })
  process.kill(Number(network![0]), 'SIGKILL')
  expect(await until(() => received.shift(), 'the page')).toMatchObject({ text: 'again', from: { win } })
  expect(win.post(bytes('back'))).toBe(true)
  await until(async () => (await win.run('document.title')) === 'back', 'the answer in the page')
  await openPage(shell, 'first')
  expect(await win.process()).not.toBeNull()
})
