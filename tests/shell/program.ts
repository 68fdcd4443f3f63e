import { mkdtemp, rm } from 'node:fs/promises'
import { createServer, type RequestListener } from 'node:http'
import type { AddressInfo } from 'node:net'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterAll, onTestFinished } from 'vitest'
import { createChromiumShell, type ChromiumShellOptions } from '../../host/shell/chromiumShell.ts'
import type { Shell, Win, WindowOptions } from '../../host/shell/shell.ts'

/** What the program's address answers in these tests, by path. */
export type Pages = Record<string, string>

export const screens = '{0,0 1280x800 label=Desk}{1280,0 1024x768 label=Hall}'

const closings: (() => unknown)[] = []
// Registered before any hook of a test file, so it runs after them, when every browser has ended.
afterAll(async () => {
  for (const close of closings.splice(0)) await close()
})

export async function temporaryFolder(): Promise<string> {
  const folder = await mkdtemp(join(tmpdir(), 'hesk-shell-'))
  closings.push(() => rm(folder, { recursive: true, force: true, maxRetries: 5 }))
  return folder
}

export async function startShell(pages: Pages = {}, options: Partial<ChromiumShellOptions> = {}) {
  return createChromiumShell({
    userDataFolder: options.userDataFolder ?? (await temporaryFolder()),
    headless: true,
    staysOnMachine: true,
    screens,
    pages: ({ path }) => ({
      status: 200,
      headers: { 'content-type': 'text/html; charset=utf-8' },
      body: pages[path] ?? '<!doctype html><title>Page</title>',
    }),
    ...options,
  })
}

/** Opens a window, waits until its page has loaded, and closes it with the test. */
export async function openPage(shell: Shell, path: string, options: Partial<WindowOptions> = {}): Promise<Win> {
  const url = path.includes(':') ? path : `${shell.ownOrigin}/${path}`
  const win = await shell.open({ url, ...options })
  onTestFinished(async () => {
    await win.close(true)
  })
  await once(win, 'loaded')
  return win
}

export const once = (win: Win, event: Parameters<Win['on']>[0]) =>
  new Promise<unknown>((resolve) => {
    const off = win.on(event, ((value: unknown) => {
      off()
      resolve(value)
    }) as never)
  })

export async function until<T>(ask: () => T | Promise<T>, whatFor: string): Promise<NonNullable<T>> {
  for (const limit = Date.now() + 90_000; Date.now() < limit;) {
    const value = await ask()
    if (value) return value
    await new Promise((resolve) => setTimeout(resolve, 10))
  }
  throw new Error(`Waited in vain for ${whatFor}`)
}

/** An outside service on this machine; its address has another origin than the program's. */
export async function startOutside(answer: RequestListener): Promise<string> {
  const server = createServer(answer)
  await new Promise<void>((resolve) => server.listen(0, '127.0.0.1', resolve))
  closings.push(() => {
    server.closeAllConnections()
    server.close()
  })
  return `http://127.0.0.1:${(server.address() as AddressInfo).port}`
}
