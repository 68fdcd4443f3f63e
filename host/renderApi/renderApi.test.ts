import { createServer } from 'node:http'
import { afterEach, expect, it, vi } from 'vitest'
import { desktopApi } from '../../bridge/contract.ts'
import { decodeFrame, encodeFrame } from '../../bridge/wire.ts'
import type { Host } from '../host.ts'
import { createRouter } from '../ipc/router.ts'
import { testPortsOf } from '../net/portsFixture.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import type { MemoryWin } from '../shell/memoryWindow.ts'
import { registerRenderApi } from './registerRenderApi.ts'

type Status = { port: number; token: string; running: boolean; renderWindowUp: boolean }
type Job = { id: string; kind: string; payload: Record<string, unknown> }
const { renderApi } = desktopApi
const firstPort = testPortsOf('renderApi')
const ends: (() => unknown)[] = []
afterEach(async () => {
  for (const end of ends.splice(0).toReversed()) await end()
  vi.restoreAllMocks()
})

/** With pages that answer each job by `answer`; null leaves it unanswered. */
async function startApi(answer: (job: Job, win: MemoryWin) => object | null) {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const [shell, router] = [new MemoryShell(), createRouter()]
  shell.onData((from, data) => void router.receive(from, data))
  const atShutdown = (_step: string, close: () => unknown) => void ends.push(close)
  registerRenderApi({
    shell,
    router,
    atShutdown,
    pageAddress: (route) => `http://x/#${route}`,
  } as Partial<Host> as Host)
  const open = shell.open.bind(shell)
  shell.open = async (options) => {
    const win = await open(options)
    const tell = (member: { channel: string }, ...values: unknown[]) =>
      win.deliver(encodeFrame({ kind: 'message', channel: member.channel, values }))
    win.on('loaded', () => tell(renderApi.worker.ready))
    const post = win.post.bind(win)
    win.post = (data) => {
      const frame = decodeFrame(data)
      const job = frame.kind === 'push' ? (frame.values[0] as Job) : null
      const result = job && answer(job, win)
      if (result) setImmediate(() => tell(renderApi.worker.result, { id: job.id, ...result }))
      return post(data)
    }
    return win
  }
  const editor = await open({ url: 'http://x/' })
  const ask = async (member: { channel: string }, ...values: unknown[]) => {
    const before = editor.posted.length
    editor.deliver(encodeFrame({ kind: 'request', id: 1, channel: member.channel, values }))
    await vi.waitFor(() => expect(editor.posted.length).toBeGreaterThan(before))
    return (decodeFrame(editor.posted.at(-1)!) as unknown as { value: Status }).value
  }
  const status = await ask(renderApi.start, firstPort)
  type Init = Omit<RequestInit, 'headers'> & { headers?: Record<string, string> }
  // The next test's server has the same port: a line that was kept open would lead to the one that has ended.
  const call = (path: string, { headers = {}, ...init }: Init = {}, key = status.token) =>
    fetch(`http://127.0.0.1:${status.port}${path}`, {
      ...init,
      headers: { Connection: 'close', 'X-Hesk-Local-Token': key, ...headers },
    })
  const render = (body: unknown, headers = {}) =>
    call('/v1/render', { method: 'POST', body: JSON.stringify(body), headers })
  return { shell, status, ask, call, render }
}

it('takes the next free port, and lets nobody in without the key of this launch', async () => {
  const other = createServer().listen(firstPort, '127.0.0.1')
  ends.push(() => other.close())
  await new Promise((resolve) => other.once('listening', resolve))
  const { status, ask, call, shell } = await startApi(() => ({ ok: true, value: [] }))
  expect(status).toMatchObject({ port: firstPort + 1, running: true, renderWindowUp: false })
  expect(await ask(renderApi.start)).toEqual(status)
  expect((await call('/v1/fields?file=/a.hesk', {}, 'guess')).status).toBe(401)
  expect(shell.windows()).toHaveLength(1)
  const bearer = { headers: { Authorization: `Bearer ${status.token}` } }
  const answer = await fetch(`http://localhost:${status.port}/v1/fields?file=/a.hesk`, bearer)
  expect(await answer.json()).toEqual({ file: '/a.hesk', fields: [] })
  expect(await ask(renderApi.stop)).toMatchObject({ port: null, running: false, renderWindowUp: false })
  await expect(call('/v1/fields')).rejects.toThrow()
})

it('draws one picture after the other, and goes on after a failure and a crash', async () => {
  let running = 0
  const jobs: Job[] = []
  const { render, call } = await startApi((job, win) => {
    expect(++running).toBe(1)
    jobs.push(job)
    setImmediate(() => running--)
    const { file } = job.payload
    if (file === '/crash.hesk') void win.close(true)
    if (file !== '/fine.hesk') return file === '/crash.hesk' ? null : { ok: false, error: 'No such file: /gone.hesk' }
    return { ok: true, value: { bytes: Uint8Array.of(1, 2), contentType: 'image/png', warnings: ['w'] } }
  })
  const files = ['/gone.hesk', '/crash.hesk', '/fine.hesk']
  const answers = await Promise.all(files.map((file) => render({ file, role: ' title ', output: { format: 'jpg' } })))
  expect(await Promise.all(answers.map((answer) => answer.json()))).toEqual([
    { error: 'No such file: /gone.hesk' },
    { error: 'The render window closed before the render finished.' },
    { contentType: 'image/png', warnings: ['w'], image: 'AQI=' },
  ])
  expect(answers.map(({ status }) => status)).toEqual([500, 500, 200])
  const output = { width: 1920, height: 1080, format: 'jpeg', quality: 0.92 }
  expect(jobs.at(-1)!.payload).toEqual({ file: '/fine.hesk', role: 'title', fields: {}, output })
  const picture = await render({ file: '/fine.hesk' }, { Accept: 'image/png' })
  expect([picture.headers.get('content-type'), await picture.bytes()]).toEqual(['image/png', Uint8Array.of(1, 2)])
  expect((await call('/v1/fields?file=/gone.hesk')).status).toBe(404)
})

it.each([
  [{}, 'file is required.'],
  [{ file: '/a.hesk', output: { width: 9000 } }, 'output.width must be a whole number from 1 to 8192.'],
  [{ file: '/a.hesk', output: { format: 'constructor' } }, 'output.format must be png, webp or jpeg.'],
  [{ file: '/a.hesk', output: { quality: 0 } }, 'output.quality must be above 0 and at most 1.'],
  [{ file: '/a.hesk', fields: { title: {} } }, 'The field "title" must be a text.'],
  [[], 'The request body must be a JSON object.'],
])('refuses %j', async (body, error) => {
  const { render } = await startApi(() => null)
  const answer = await render(body)
  expect([answer.status, await answer.json()]).toEqual([400, { error }])
})
