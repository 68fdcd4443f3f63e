import { mkdirSync, symlinkSync, writeFileSync } from 'node:fs'
import { afterAll, beforeAll, expect, it, vi } from 'vitest'
import { toProtocolUrl } from '../bridge/desktopApi.ts'
import { answerAssetRequest, assetPathOf, parseRange } from './assetProtocol.ts'
import { MovedPaths } from './files/movedPaths.ts'
import { startInTestFolder } from './files/testFolders.ts'

let host: ReturnType<typeof startInTestFolder>
const content = Buffer.from(Array.from({ length: 1000 }, (_, index) => index % 251))

beforeAll(() => {
  host = startInTestFolder()
  for (const folder of ['ws/previews', 'other/assets', 'dead/assets']) {
    mkdirSync(host.at(folder), { recursive: true })
    writeFileSync(host.at(folder, 'a b#1.mp4'), content)
  }
  writeFileSync(host.at('ws/empty.svg'), '')
  writeFileSync(host.at('other/secret'), 'x')
})
afterAll(() => host.end())

const movedPaths = new MovedPaths()
async function ask(path: string, range?: string, method = 'GET') {
  const address = toProtocolUrl(path).replace('hesk-asset://local/', '')
  const request = { method, path: address, query: '', headers: { range }, body: (async function* () {})() }
  const roots = {
    servable: () => [host.at('ws')],
    dead: () => [host.at('dead')],
    mediaOnly: () => [host.at('other')],
    moved: (from: string) => movedPaths.follow(from),
  }
  const answer = await answerAssetRequest(request, roots)
  const chunks: Uint8Array[] = []
  if (typeof answer.body === 'string') chunks.push(Buffer.from(answer.body))
  else if (answer.body) for await (const chunk of answer.body as AsyncIterable<Uint8Array>) chunks.push(chunk)
  return { ...answer, headers: answer.headers ?? {}, bytes: Buffer.concat(chunks) }
}

it.each([
  [undefined, 1000, null],
  ['bytes=0-', 1000, { start: 0, end: 999 }],
  ['bytes=-100', 1000, { start: 900, end: 999 }],
  ['bytes=-2000', 1000, { start: 0, end: 999 }],
  ['bytes=500-5000', 1000, { start: 500, end: 999 }],
  ['bytes=-0', 1000, 'unsatisfiable'],
  ['bytes=1000-', 1000, 'unsatisfiable'],
  ['bytes=5-3', 1000, 'unsatisfiable'],
  ['bytes=-5', 0, 'unsatisfiable'],
  ['bytes=0-1,5-6', 1000, null],
  ['items=0-5', 1000, null],
  ['bytes=-', 1000, null],
])('reads the range %s of %s bytes as %j', (header, size, range) => {
  expect(parseRange(header, size)).toEqual(range)
})

it('serves whole files, ranges and heads', async () => {
  const path = host.at('ws/previews/a b#1.mp4')
  const whole = await ask(path)
  expect([whole.status, whole.headers['Content-Length'], whole.headers['Content-Type']]).toEqual([
    200,
    '1000',
    'video/mp4',
  ])
  expect(whole.bytes.equals(content)).toBe(true)
  const part = await ask(path, 'bytes=500-5000')
  expect([part.status, part.headers['Content-Range']]).toEqual([206, 'bytes 500-999/1000'])
  expect(part.bytes.equals(content.subarray(500))).toBe(true)
  const head = await ask(path, 'bytes=0-9', 'HEAD')
  expect([head.status, head.headers['Content-Length'], head.bytes.length]).toEqual([206, '10', 0])
  const beyond = await ask(path, 'bytes=1000-')
  expect([beyond.status, beyond.headers['Content-Range']]).toEqual([416, 'bytes */1000'])
  const empty = await ask(host.at('ws/empty.svg'))
  expect([empty.status, empty.headers['Content-Length'], empty.bytes.length]).toEqual([200, '0', 0])
})

it('refuses what is no media of a project, and waits for no dead share', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const status = async (...names: string[]) => (await ask(host.at(...names))).status
  expect([
    await status('other/assets/a b#1.mp4'),
    await status('other/secret'),
    (await ask(`${host.at('other/assets')}/../secret`)).status,
    await status('dead/assets/a b#1.mp4'),
    await status('ws/gone.png'),
    await status('ws/previews'),
    await status('other/gone.png'),
    await status('unchosen/gone.png'),
  ]).toEqual([200, 403, 403, 403, 404, 404, 404, 403])
  vi.restoreAllMocks()
  expect(assetPathOf('C%3A%5CShows%5Ca.png', 'win32')).toBe('C:/Shows/a.png')
})

it('follows no link out of a chosen folder, nor to a file that is no media', async () => {
  mkdirSync(host.at('private'))
  for (const name of ['private/me.png', 'other/logo.png']) writeFileSync(host.at(name), 'x')
  const links = { 'in.png': 'other/logo.png', 'out.png': 'private/me.png', 'text.png': 'other/secret', door: 'private' }
  for (const [name, target] of Object.entries(links)) symlinkSync(host.at(target), host.at('other', name))
  const names = ['logo.png', 'in.png', 'out.png', 'text.png', 'door/me.png', '../private/me.png']
  const answers = await Promise.all(names.map((name) => ask(`${host.at('other')}/${name}`)))
  expect(answers.map(({ status }) => status)).toEqual([200, 200, 403, 403, 403, 403])
})

it('serves of a received project only what lies in it, and of other "assets" folders only media and fonts', async () => {
  for (const folder of ['ws/Sunday/assets', 'elsewhere/Easter/assets']) mkdirSync(host.at(folder), { recursive: true })
  const files = ['ws/Sunday/project.hesk', 'ws/Sunday/assets/own.png', 'ws/notes.txt', 'elsewhere/Easter/project.hesk']
  for (const name of [...files, 'elsewhere/Easter/assets/egg.png', 'other/assets/keys.env', 'other/assets/a.woff2'])
    writeFileSync(host.at(name), 'x')
  const links = {
    'ws/Sunday/assets/twin.png': 'ws/Sunday/assets/own.png',
    'ws/Sunday/assets/notes.png': 'ws/notes.txt',
    'ws/Sunday/door': 'elsewhere/Easter',
    'ws/Easter': 'elsewhere/Easter',
  }
  for (const [name, target] of Object.entries(links)) symlinkSync(host.at(target), host.at(name))
  const expected = {
    'ws/Sunday/assets/twin.png': 200,
    'ws/Sunday/assets/notes.png': 403,
    'ws/Sunday/door/assets/egg.png': 403,
    'ws/Easter/assets/egg.png': 200,
    'other/assets/keys.env': 403,
    'other/assets/a.woff2': 200,
  }
  for (const [name, status] of Object.entries(expected)) expect((await ask(host.at(name))).status, name).toBe(status)
})

it('finds media at their old address after their project was renamed, until another takes that name', async () => {
  const put = (project: string, content: string) => {
    mkdirSync(host.at('ws', project, 'assets'), { recursive: true })
    writeFileSync(host.at('ws', project, 'assets/a.png'), content)
  }
  const shown = async () => (await ask(host.at('ws/June/assets/a.png'))).bytes.toString()
  put('Summer', 'ours')
  movedPaths.note(host.at('ws/June'), host.at('ws/July'))
  movedPaths.note(host.at('ws/July'), host.at('ws/Summer'))
  expect(await shown()).toBe('ours')
  movedPaths.note(host.at('ws/pictures'), host.at('private'))
  expect((await ask(host.at('ws/pictures/me.png'))).status).toBe(403)
  put('June', 'new')
  expect(await shown()).toBe('new')
})
