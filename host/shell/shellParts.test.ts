import { mkdir, mkdtemp, rename, rm, writeFile } from 'node:fs/promises'
import { createConnection, createServer } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { PassThrough } from 'node:stream'
import { afterEach, expect, onTestFinished, test, vi } from 'vitest'
import { connectCdpPipe } from './cdpPipe.ts'
import { createEvents } from './events.ts'
import { servePageFiles } from './pageFiles.ts'
import { watchPower } from './powerEvents.ts'
import { loadExtension } from './privateExtension.ts'
import { findSealingKey } from './secretStore.ts'
import type { ShellEvents } from './shell.ts'
import { parseShortcut } from './shortcuts.ts'
import { addressFor, takeInstance } from './singleInstance.ts'

afterEach(() => vi.useRealTimers())

test('the built pages are served, and no file beside them', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'hesk-pages-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  await mkdir(join(folder, 'pages/assets'), { recursive: true })
  await writeFile(join(folder, 'secret.json'), '{}')
  for (const name of ['index.html', 'assets/a b.js']) await writeFile(join(folder, 'pages', name), 'content')
  const serve = servePageFiles(join(folder, 'pages'))
  const statusOf = async (path: string) => {
    const answer = await serve({ method: 'GET', path, query: '', headers: {}, body: (async function* () {})() })
    if (answer.body && typeof answer.body === 'object')
      for await (const _part of answer.body as AsyncIterable<unknown>);
    return answer.status
  }
  const cases = {
    '': 200,
    'assets/a%20b.js': 200,
    assets: 404,
    '../secret.json': 404,
    '%2e%2e%2fsecret.json': 404,
    '%': 404,
  }
  for (const [path, status] of Object.entries(cases)) expect(await statusOf(path), path).toBe(status)
})

test('shortcuts are read as people write them', () => {
  const cases: [string, ReturnType<typeof parseShortcut>][] = [
    ['CommandOrControl+Shift+Escape', { keysym: 0xff1b, modifiers: 5 }],
    ['Ctrl+Alt+P', { keysym: 0x70, modifiers: 12 }],
    ['F12', { keysym: 0xffc9, modifiers: 0 }],
    ['Ctrl+Nothing', null],
    ['Hyper+A', null],
  ]
  for (const [keys, expected] of cases) expect(parseShortcut(keys), keys).toEqual(expected)
})

test('a jump of the clock is a sleep of the machine, a busy moment is not', () => {
  vi.useFakeTimers()
  const events = createEvents<ShellEvents>()
  const heard: string[] = []
  for (const name of ['suspend', 'resume'] as const) events.on(name, () => heard.push(name))
  const stop = watchPower(events, { call: async () => undefined as never, on: () => {} })
  vi.advanceTimersByTime(60_000)
  vi.setSystemTime(Date.now() + 4000)
  vi.advanceTimersByTime(5000)
  expect(heard).toEqual([])
  vi.setSystemTime(Date.now() + 3_600_000)
  vi.advanceTimersByTime(10_000)
  expect(heard).toEqual(['suspend', 'resume'])
  stop()
  expect(vi.getTimerCount()).toBe(0)
})

test('makes one key for good, and none where the store forgets at once', () => {
  const kept = new Map<string, string>()
  const entryOf = (forgets: boolean) => (name: string) => ({
    getPassword: () => kept.get(name) ?? null,
    setPassword(value: string) {
      if (!forgets) kept.set(name, value)
    },
    deletePassword: () => kept.delete(name),
  })
  expect([findSealingKey(null), findSealingKey(entryOf(true))]).toEqual([null, null])
  const key = findSealingKey(entryOf(false))
  expect([Buffer.from(key!, 'base64').length, findSealingKey(entryOf(false))]).toEqual([32, key])
  expect(Array.from(kept.values())).toEqual([key])
})

function runOn(platform: string): void {
  const own = Object.getOwnPropertyDescriptor(process, 'platform')!
  Object.defineProperty(process, 'platform', { ...own, value: platform })
  onTestFinished(() => void Object.defineProperty(process, 'platform', own))
}
const launch = { argv: ['week.hesk'], cwd: '/' }

test.runIf(process.platform !== 'win32').each(['linux', 'darwin'])(
  'lets a launch wait for a program that is ending, and then start by itself, on %s',
  async (platform) => {
    runOn(platform)
    const folder = await mkdtemp(join(tmpdir(), 'hesk-instance-'))
    onTestFinished(() => rm(folder, { recursive: true }))
    const ending = (await takeInstance(folder, launch))!
    ending.onLaunch(() => false)
    const next = takeInstance(folder, launch)
    expect(await Promise.race([next, new Promise((resolve) => setTimeout(resolve, 300, 'waits'))])).toBe('waits')
    await ending.release()
    const started = await next
    expect(started).not.toBeNull()
    await started!.release()
  },
)

test.runIf(process.platform !== 'win32')('starts behind the socket file that a killed program left', async () => {
  runOn('darwin')
  const folder = await mkdtemp(join(tmpdir(), 'hesk-instance-'))
  onTestFinished(() => rm(folder, { recursive: true }))
  const address = addressFor(folder)
  const killed = createServer()
  await new Promise<void>((resolve) => killed.listen(address, resolve))
  await rename(address, `${address}.kept`)
  await new Promise((resolve) => killed.close(resolve))
  await rename(`${address}.kept`, address)
  const started = await takeInstance(folder, launch)
  expect(started).not.toBeNull()
  await started!.release()
})

test('hangs up on a stranger who never stops sending, and still takes the next launch', async () => {
  const folder = await mkdtemp(join(tmpdir(), 'hesk-instance-'))
  const launch = { argv: [], cwd: '/' }
  const running = (await takeInstance(folder, launch))!
  onTestFinished(() => running.release().then(() => rm(folder, { recursive: true })))
  const stranger = createConnection(addressFor(folder)).on('error', () => {})
  const megabyte = Buffer.alloc(1024 * 1024, 'x')
  let sent = 0
  while (sent < 600 && !(await new Promise((resolve) => stranger.write(megabyte, resolve)))) sent++
  expect(sent).toBeLessThan(10)
  expect(await takeInstance(folder, launch)).toBeNull()
})

test('a start ends with a sentence when its browser dies before any window could open', async () => {
  const [input, output] = [new PassThrough(), new PassThrough()]
  input.on('data', (sent: Buffer) => {
    const { id } = JSON.parse(sent.toString().replace('\0', '')) as { id: number }
    output.write(JSON.stringify({ id, result: {} }) + '\0')
    setTimeout(() => output.destroy())
  })
  await expect(loadExtension(connectCdpPipe(input, output), '/extension')).rejects.toThrow('Start Hesk Editor again')
})
