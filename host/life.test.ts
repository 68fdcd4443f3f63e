import { once } from 'node:events'
import { mkdtempSync, readFileSync, rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, it, onTestFinished, vi } from 'vitest'
import { accountArea } from '../bridge/areas/account.ts'
import { appArea, appInternal } from '../bridge/areas/app.ts'
import { filesArea, transferArea } from '../bridge/areas/files.ts'
import { projectArea } from '../bridge/areas/project.ts'
import { desktopApi, internalApi } from '../bridge/contract.ts'
import { listMembers } from '../bridge/members.ts'
import { decodeFrame, encodeFrame } from '../bridge/wire.ts'
import { crashPaths, recordMainProcessFailure } from './crashRecords.ts'
import { applyEnvironmentText } from './environmentFiles.ts'
import { readLaunch } from './launch.ts'
import { startOwnProcess } from './ownProcess.ts'
import { startReadyPhase } from './readyPhase.ts'
import type { MemoryWin } from './shell/memoryWindow.ts'
import { MemoryShell } from './shell/memoryShell.ts'
import { flushWithinMs, stepWithinMs } from './shutdown.ts'
import { hangGraceMs, lastingHangMs } from './windows/recovery.ts'

function temporaryFolder(): string {
  const folder = mkdtempSync(join(tmpdir(), 'hesk-life-'))
  onTestFinished(() => rmSync(folder, { recursive: true, force: true }))
  return folder
}
async function startHost(variables: Record<string, string> = {}) {
  const shell = new MemoryShell()
  const ended = vi.fn<() => void>()
  const launch = readLaunch([`--user-data-dir=${temporaryFolder()}`], variables)
  const host = await startReadyPhase(shell, launch, ended)
  onTestFinished(() => host.quit())
  const main = host.mainWindow() as MemoryWin
  await vi.waitFor(async () => expect(await main.state()).toBe(launch.showsWindows ? 'normal' : 'hidden'), 10_000)
  return { shell, host, ended, main }
}
const pushes = (win: MemoryWin) =>
  win.posted.map(decodeFrame).flatMap((frame) => (frame.kind === 'push' ? [frame.channel] : []))

beforeEach(() => {
  for (const method of ['log', 'warn', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {})
})
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

it('saves before the closed window takes the program with it, in a fixed order and only once', async () => {
  const { host, ended, main } = await startHost()
  const steps: string[] = []
  main.answerScript = (script) => script.includes('Flush') && steps.push('flush')
  host.atShutdown('encoder', () => steps.push('encoder'))
  host.atShutdown('watcher', () => {
    steps.push('watcher')
    throw new Error('stuck')
  })
  main.on('closed', () => steps.push('closed'))
  await main.close()
  await Promise.all([host.quit(), host.quit()])
  expect(steps).toEqual(['flush', 'closed', 'watcher', 'encoder'])
  expect(ended).toHaveBeenCalledTimes(1)
})

it('asks once before it ends more than the editor, and goes on when the person declines', async () => {
  const { shell, host, ended, main } = await startHost()
  let isOnAir = true
  for (const text of ['A slide is on air.', 'A recording is running.'])
    host.warnBeforeClosing(() => (isOnAir ? text : null))
  shell.answers.ask.push(0)
  expect(await Promise.all([main.close(), main.close()])).toEqual([false, false])
  expect([shell.asked.length, host.isQuitting(), main.scripts]).toEqual([1, false, []])
  expect(shell.asked).toMatchObject([{ message: 'A slide is on air.\nA recording is running.' }])

  isOnAir = false
  expect(await main.close()).toBe(true)
  await vi.waitFor(() => expect(ended).toHaveBeenCalledTimes(1), 10_000)
  expect(shell.asked).toHaveLength(1)
})

it('keeps the editor open when something could not be saved and the person wants to keep it', async () => {
  const { shell, host, main } = await startHost()
  main.answerScript = () => 'Not everything could be saved: Sunday.'
  shell.answers.ask.push(0, 1)
  const isGivenUp = () => main.scripts.some((script) => script.includes('GiveUp'))
  expect([await main.close(), host.isQuitting(), isGivenUp()]).toEqual([false, false, false])
  expect(shell.asked).toMatchObject([{ message: 'Not everything could be saved: Sunday.' }])
  expect([await main.close(), isGivenUp()]).toEqual([true, true])
})

it('stays within reach when its question about unsaved changes can not be shown', async () => {
  const { shell, host, main } = await startHost()
  main.answerScript = () => 'Not everything could be saved: Sunday.'
  shell.answers.ask.push(Promise.reject(new Error('No window could be opened')))
  await expect(main.close()).rejects.toThrow('No window')
  expect([main.destroyed, host.isQuitting()]).toEqual([false, false])
})

it.each([
  { saving: 'ends late', saveMs: 6000, left: null, hasUnsaved: true, asked: 0 },
  { saving: 'fails late', saveMs: 6000, left: 'Not saved: Sunday.', hasUnsaved: true, asked: 1 },
  { saving: 'goes on and on', saveMs: 60_000, left: null, hasUnsaved: true, asked: 1 },
  { saving: 'hangs with nothing to save', saveMs: 60_000, left: null, hasUnsaved: false, asked: 0 },
])('loses nothing unasked when saving $saving', async ({ saveMs, left, hasUnsaved, asked }) => {
  const { shell, main } = await startHost()
  vi.useFakeTimers()
  main.answerScript = (script) =>
    script.includes('Flush') ? new Promise((resolve) => setTimeout(resolve, saveMs, left)) : hasUnsaved
  shell.answers.ask.push(0)
  const closing = main.close()
  await vi.advanceTimersByTimeAsync(5000)
  expect(main.destroyed).toBe(!hasUnsaved)
  await vi.advanceTimersByTimeAsync(30_000)
  expect([await closing, shell.asked.length]).toEqual([!asked, asked])
  main.answerScript = () => null
})

it.each([
  { meanwhile: 'nobody works on', isClosed: true },
  { meanwhile: 'somebody works on', isClosed: false },
])('takes its question back when saving ends after all, if $meanwhile', async ({ isClosed }) => {
  const { shell, main } = await startHost()
  vi.useFakeTimers()
  let hasUnsaved = true
  const save = async () => {
    await new Promise((resolve) => setTimeout(resolve, 20_000))
    hasUnsaved = !isClosed
    return null
  }
  main.answerScript = (script) => (script.includes('Flush') ? save() : hasUnsaved)
  shell.answers.ask.push(new Promise(() => {}))
  void main.close()
  await vi.advanceTimersByTimeAsync(19_000)
  expect([shell.asked.length, main.destroyed]).toEqual([1, false])
  await vi.advanceTimersByTimeAsync(2000)
  expect(main.destroyed).toBe(isClosed)
  main.answerScript = () => null
})

it('saves before it loads the editor anew, and before it ends the second one', async () => {
  const { shell, host, main } = await startHost()
  const steps: string[] = []
  main.answerScript = () => steps.push('flush')
  main.on('newPage', () => steps.push('new page'))
  const { channel } = desktopApi.reloadApp
  main.deliver(encodeFrame({ kind: 'message', channel, values: [] }))
  await vi.waitFor(() => expect(steps).toEqual(['flush', 'new page']), 10_000)

  main.deliver(encodeFrame({ kind: 'request', id: 1, channel: desktopApi.collab.openWindow.channel, values: [] }))
  await vi.waitFor(() => expect(shell.windows()).toHaveLength(2), 10_000)
  const second = shell.windows()[1]!
  second.answerScript = () => steps.push('flush of the second')
  await host.quit()
  expect(steps).toEqual(['flush', 'new page', 'flush', 'flush of the second'])
})

it('does not wait for ever for a page that never answers', async () => {
  const { host, ended, main } = await startHost()
  vi.useFakeTimers()
  main.answerScript = () => new Promise(() => {})
  void host.quit()
  await vi.advanceTimersByTimeAsync(2900)
  expect(ended).not.toHaveBeenCalled()
  await vi.advanceTimersByTimeAsync(200)
  vi.useRealTimers()
  await vi.waitFor(() => expect(ended).toHaveBeenCalled(), 10_000)
})

it('ends though a service never says that it has, but waits for a recording', async () => {
  const { host, ended } = await startHost()
  let finishRecording = () => {}
  host.atShutdown('watcher', () => new Promise(() => {}))
  host.atShutdown('encoder', () => new Promise<void>((resolve) => (finishRecording = resolve)))
  vi.useFakeTimers()
  void host.quit()
  await vi.advanceTimersByTimeAsync(stepWithinMs * 3)
  expect(ended).not.toHaveBeenCalled()
  finishRecording()
  vi.useRealTimers()
  await vi.waitFor(() => expect(ended).toHaveBeenCalled(), 10_000)
})

it.each([
  ['https://example.org/help', undefined, false, []],
  ['https://example.org/help', '', false, ['https://example.org/help']],
  ['mailto:team@example.org', '', false, ['mailto:team@example.org']],
  ['http://example.org', '', false, []],
  ['file:///etc/passwd', '', false, []],
  ['about:blank', 'hesk-editor-preview', true, []],
  ['about:blank', 'other', false, []],
  ['https://example.org/', 'hesk-editor-preview', false, ['https://example.org/']],
])('asked for %s in a window named %s: opens it %s, hands over %j', async (url, name, opens, handedOver) => {
  const { shell, main } = await startHost()
  expect(main.navigate(url, name)).toBe(opens)
  expect(shell.handedOver).toEqual(handedOver)
})

it('reloads a page that crashed or stays hung, and only wakes one that answers again', async () => {
  const { main } = await startHost()
  const reload = vi.spyOn(main, 'reload')
  main.raise('crashed', { reason: 'killed' })
  expect(reload).toHaveBeenCalledTimes(1)

  vi.useFakeTimers()
  main.raise('hung')
  await vi.advanceTimersByTimeAsync(hangGraceMs)
  expect(reload).toHaveBeenCalledTimes(1)
  expect(pushes(main)).toContain(internalApi.systemWake.channel)

  main.answerScript = () => Promise.reject(new Error('hung'))
  main.raise('hung')
  await vi.advanceTimersByTimeAsync(hangGraceMs)
  expect(reload).toHaveBeenCalledTimes(2)
})

it('asks before it loads a page anew that may only be busy for long', async () => {
  const { shell, main } = await startHost()
  const reload = vi.spyOn(main, 'reload')
  main.answerScript = () => new Promise(() => {})
  shell.answers.ask.push(0, 1)
  vi.useFakeTimers()
  for (const reloads of [0, 1]) {
    main.raise('hung')
    await vi.advanceTimersByTimeAsync(hangGraceMs + lastingHangMs + flushWithinMs)
    expect(reload).toHaveBeenCalledTimes(reloads)
  }
  expect(shell.asked).toHaveLength(2)
  main.answerScript = () => true
})

it('opens one co-editing window and brings it forward when asked again', async () => {
  const { shell, main } = await startHost()
  const ask = (id: number) =>
    main.deliver(encodeFrame({ kind: 'request', id, channel: desktopApi.collab.openWindow.channel, values: [] }))
  ask(1)
  ask(2)
  const answers = () => main.posted.map(decodeFrame).filter((frame) => frame.kind === 'answer')
  await vi.waitFor(() => expect(answers()).toHaveLength(2), 10_000)
  expect(shell.windows()).toHaveLength(2)
  await shell.windows()[1]!.close()
  ask(3)
  await vi.waitFor(() => expect(answers()).toHaveLength(3), 10_000)
  expect(shell.windows()).toHaveLength(2)
})

it('reloads only own pages that woke up empty', async () => {
  const { shell, main } = await startHost()
  const outside = await shell.open({ url: 'https://example.org', trust: 'outside' })
  const empty = await shell.open({ url: `${shell.ownOrigin}/#output` })
  await new Promise((resolve) => setImmediate(resolve))
  main.answerScript = () => true
  const reloads = [main, empty, outside].map((win) => vi.spyOn(win, 'reload'))
  vi.useFakeTimers()
  shell.raise('suspend')
  shell.raise('resume')
  await vi.advanceTimersByTimeAsync(5001)
  expect(reloads.map((reload) => reload.mock.calls.length)).toEqual([0, 1, 0])
  expect(pushes(main)).toContain(internalApi.systemWake.channel)
})

it('answers whatever pages may ask about the program, its files and the system', async () => {
  const { host } = await startHost()
  const areas = { ...appArea, ...projectArea, ...filesArea, ...transferArea, ...accountArea, ...appInternal }
  const unanswered = listMembers(areas).filter(({ member }) => 'names' in member && !host.router.has(member))
  expect(unanswered).toEqual([])
})

it('ends the watch over memory with the page that wanted it', async () => {
  const { main } = await startHost()
  vi.useFakeTimers()
  main.deliver(encodeFrame({ kind: 'message', channel: desktopApi.setMemoryWatchdog.channel, values: [true] }))
  expect(vi.getTimerCount()).toBe(1)
  main.raise('newPage')
  expect(vi.getTimerCount()).toBe(0)
})

it('notes a helper that was killed, and not one that it ends itself', async () => {
  const { host } = await startHost()
  const [lost, ended] = [startOwnProcess('sha256'), startOwnProcess('libraryWatcher')]
  ended.kill('SIGKILL')
  await once(ended, 'exit')
  process.kill(lost.pid!, 'SIGKILL')
  const log = () => readFileSync(join(host.userDataFolder, 'logs/memory.log'), 'utf8')
  await vi.waitFor(() => expect(log()).toContain('CHILD-PROCESS-GONE type=sha256 reason=killed'), 10_000)
  expect(log()).not.toContain('type=libraryWatcher')
})

it('keeps windows of a test run hidden unless they are asked for', async () => {
  const { main } = await startHost({ HESK_RUN_MODE: 'test' })
  expect([await main.state(), main.url]).toEqual([
    'hidden',
    expect.stringContaining('http://hesk.localhost/?automation=1'),
  ])
})

it.each([
  ['A=1', {}, { A: '1' }],
  ['A=1', { A: 'given' }, { A: 'given' }],
  ['A=1', { A: '' }, { A: '1' }],
  ['# A=1\nB\n C = "x=y" \nA=', {}, { C: '"x=y"', A: '' }],
])('reads the environment text %j over %j', (text, given, expected) => {
  const variables: NodeJS.ProcessEnv = { ...given }
  applyEnvironmentText(text, variables)
  expect(variables).toEqual(expected)
})

it('keeps a record of every failure and a marker of the last that ended the program', () => {
  const folder = temporaryFolder()
  recordMainProcessFailure(folder, 'unhandled-rejection', 'odd', false)
  recordMainProcessFailure(folder, 'uncaught-exception', new Error('broken'), true)
  recordMainProcessFailure(join(folder, 'missing'), 'uncaught-exception', new Error('lost'), true)
  const { log, marker } = crashPaths(folder)
  expect(readFileSync(log, 'utf8')).toMatch(
    /^\d{4}-\S+Z unhandled-rejection\nodd\n\n\d{4}-\S+Z uncaught-exception\nbroken\nError: broken[^]+\n\n$/,
  )
  expect(JSON.parse(readFileSync(marker, 'utf8'))).toMatchObject({ kind: 'uncaught-exception', message: 'broken' })
})
