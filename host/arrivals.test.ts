import { mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { dirname, join } from 'node:path'
import { expect, it, onTestFinished, vi } from 'vitest'
import { internalApi } from '../bridge/contract.ts'
import { decodeFrame, encodeFrame } from '../bridge/wire.ts'
import { parseDeepLink } from './deepLinks.ts'
import { readLaunch } from './launch.ts'
import { desktopEntry } from './linkRegistration.ts'
import { createParkedDelivery } from './parkedDelivery.ts'
import { startReadyPhase } from './readyPhase.ts'
import { MemoryShell } from './shell/memoryShell.ts'
import { MemoryWin } from './shell/memoryWindow.ts'

const { openHeskFile, openHeskFileSubscribe, openHeskProject, openHeskProjectSubscribe } = internalApi
const { deepLink, deepLinkSubscribe } = internalApi

function folderWith(files: Record<string, string>): string {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-arrivals-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  for (const [name, text] of Object.entries(files)) {
    mkdirSync(dirname(join(folder, name)), { recursive: true })
    writeFileSync(join(folder, name), text)
  }
  return folder
}
async function startHost(folder: string, ...given: string[]) {
  const shell = new MemoryShell()
  const launch = { ...readLaunch([`--user-data-dir=${folderWith({})}`, ...given], {}), workingFolder: folder }
  const host = await startReadyPhase(shell, launch, () => {})
  onTestFinished(() => host.quit())
  const main = host.mainWindow() as MemoryWin
  const say = (win: MemoryWin, member: { channel: string }) =>
    win.deliver(encodeFrame({ kind: 'message', channel: member.channel, values: [] }))
  return { shell, host, main, say }
}
const received = (win: MemoryWin, member: { channel: string }) =>
  win.posted
    .map(decodeFrame)
    .flatMap((frame) => (frame.kind === 'push' && frame.channel === member.channel ? frame.values : []))
/** Time enough to look at a file and hand it over too early. */
const settle = () => new Promise((resolve) => setTimeout(resolve, 50))

const project = { 'Show/project.hesk': '{}', 'Show/files/week.hesk': '{}', 'Show/files/pack.hesk': 'PK' }

it('keeps the launch file until the editor listens, and hands it over once', async () => {
  const folder = folderWith(project)
  const { host, main, say } = await startHost(
    folder,
    '--verbose=x.hesk',
    'https://example.org/a.hesk',
    'Show/files/week.hesk',
  )
  await settle()
  expect(received(main, openHeskFile)).toEqual([])
  say(main, openHeskFileSubscribe)
  say(main, openHeskFileSubscribe)
  const projectPath = join(folder, 'Show')
  const request = { filePath: join(folder, 'Show/files/week.hesk'), projectPath, isZip: false }
  await vi.waitFor(() => expect(received(main, openHeskFile)).toEqual([request]), 10_000)
  expect(host.files.allowedPaths.unregisterAllowedPath(projectPath)).toBe(true)
})

it('opens the file of a second launch from that launch’s folder, also while the editor loads again', async () => {
  const folder = folderWith({
    ...project,
    'Show/.hesk-versions/project.hesk': '{}',
    'Show/.hesk-versions/old.hesk': '',
  })
  const { shell, main, say } = await startHost('/')
  const launchWith = (argument: string) => shell.raise('secondLaunch', { argv: [argument], cwd: join(folder, 'Show') })
  say(main, openHeskFileSubscribe)
  launchWith('files/pack.hesk')
  const pack = { filePath: join(folder, 'Show/files/pack.hesk'), projectPath: join(folder, 'Show'), isZip: true }
  await vi.waitFor(() => expect(received(main, openHeskFile)).toEqual([pack]), 10_000)

  await main.reload()
  launchWith('.hesk-versions/old.hesk')
  await settle()
  expect(received(main, openHeskFile)).toEqual([pack])
  say(main, openHeskFileSubscribe)
  const old = {
    filePath: join(folder, 'Show/.hesk-versions/old.hesk'),
    projectPath: join(folder, 'Show'),
    isZip: false,
  }
  await vi.waitFor(() => expect(received(main, openHeskFile)).toEqual([pack, old]), 10_000)
})

it('keeps only the newest of what was opened before anybody listened', () => {
  const win = new MemoryWin(1, { url: 'http://hesk.localhost/' }, () => {})
  const packages = createParkedDelivery(openHeskProject, 1)
  packages.push('first')
  packages.push('second')
  packages.subscribe(win)
  expect(received(win, openHeskProject)).toEqual(['second'])
})

it('keeps packages apart from documents, ignores other files, and gives the second editor neither', async () => {
  const folder = folderWith({ 'loose.HESK': '', 'pack.HeskProject': '', 'notes.txt': '' })
  const { shell, host, main, say } = await startHost(folder)
  for (const name of ['loose.HESK', 'pack.HeskProject', 'notes.txt'])
    shell.raise('secondLaunch', { argv: [name], cwd: folder })
  const second = await shell.open({ url: shell.ownOrigin })
  for (const win of [second, main]) {
    say(win, openHeskFileSubscribe)
    say(win, openHeskProjectSubscribe)
  }
  const files = (win: MemoryWin) => [...received(win, openHeskFile), ...received(win, openHeskProject)]
  const loose = { filePath: join(folder, 'loose.HESK'), projectPath: null, isZip: false }
  await vi.waitFor(() => expect(files(main)).toEqual([loose, join(folder, 'pack.HeskProject')]), 10_000)
  expect(files(second)).toEqual([])
  expect(host.files.allowedPaths.unregisterAllowedPath(folder)).toBe(true)
})

it('hands links over in their order to the page that listened last', async () => {
  const { shell, main, say } = await startHost('/', 'zavivuvido://open?slug=first')
  shell.raise('secondLaunch', { argv: ['zavivuvido://auth?code=1'], cwd: '/' })
  say(main, deepLinkSubscribe)
  expect(received(main, deepLink)).toEqual([
    { action: 'open', slug: 'first' },
    { action: 'auth', params: { code: '1' } },
  ])
})

it('hands links to the editor again once a second window that listened is closed', async () => {
  const { shell, main, say } = await startHost('/')
  const second = await shell.open({ url: shell.ownOrigin })
  say(main, deepLinkSubscribe)
  say(second, deepLinkSubscribe)
  await second.close()
  shell.raise('secondLaunch', { argv: ['zavivuvido://open?slug=late'], cwd: '/' })
  expect(received(main, deepLink)).toEqual([{ action: 'open', slug: 'late' }])
})

it.each([
  ['zavivuvido://open?slug=easter-pack&type=theme', { action: 'open', slug: 'easter-pack', type: 'theme' }],
  ['heskeditor:open?slug=x&type=', { action: 'open', slug: 'x' }],
  ['heskeditor:///open?slug=x', { action: 'open', slug: 'x' }],
  ['ZAVIVUVIDO://auth?a=1&a=2&b=3', { action: 'auth', params: { a: '2', b: '3' } }],
  ['zavivuvido://open?slug=', null],
  ['zavivuvido://delete?slug=x', null],
  ['https://open?slug=x', null],
  ['open', null],
])('reads the link %s as %j', (link, action) => {
  expect(parseDeepLink(link)).toEqual(action)
})

it('lets a launch that comes while the program ends start by itself', async () => {
  const { shell, host } = await startHost('/')
  const answers = () => shell.raise('secondLaunch', { argv: [], cwd: '/' })
  expect(answers()).toEqual([true])
  const ended = host.quit()
  expect(answers()).toEqual([false])
  await ended
})

it('tells the desktop how to start the program from a folder of any name', () => {
  expect(desktopEntry(['/opt/a $b%/node'])).toContain('Exec="/opt/a \\\\$b%%/node" %u\n')
})
