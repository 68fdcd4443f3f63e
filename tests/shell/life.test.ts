import { execFileSync, spawn } from 'node:child_process'
import { once } from 'node:events'
import { mkdirSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { createInterface } from 'node:readline'
import { expect, onTestFinished, test } from 'vitest'
import { startShell, temporaryFolder, until } from './program.ts'

interface Said {
  browserPid?: number
  port?: number
  before?: string | null
  scale?: number
  launch?: { argv: string[]; cwd: string }
  handedOver?: boolean
  ended?: boolean
}

function startHost(folder: string, ...argv: string[]) {
  const script = new URL('hostProcess.ts', import.meta.url).pathname
  const child = spawn(process.execPath, ['--import', 'tsx', script, folder, ...argv], {
    stdio: ['ignore', 'pipe', 'inherit'],
  })
  onTestFinished(() => void child.kill('SIGKILL'))
  const said: Said[] = []
  createInterface({ input: child.stdout }).on('line', (line) => said.push(JSON.parse(line) as Said))
  return { child, next: () => until(() => said.shift(), 'the host to speak'), ended: once(child, 'exit') }
}
/** Every process that was started with this folder, browser and helpers alike. */
const processesOf = (folder: string) =>
  execFileSync('ps', ['-eo', 'pid,args'], { encoding: 'utf8' })
    .split('\n')
    .filter((line) => line.includes(folder))

test('a second launch hands over and ends, and nothing is left at the end', async () => {
  const folder = await temporaryFolder()
  const first = startHost(folder)
  await first.next()
  const second = startHost(folder, 'show.hesk', '--flag')
  expect(await second.next()).toEqual({ handedOver: true })
  expect((await second.ended)[0]).toBe(0)
  expect(await first.next()).toEqual({ launch: { argv: ['show.hesk', '--flag'], cwd: process.cwd() } })

  first.child.kill('SIGTERM')
  expect(await first.next()).toEqual({ ended: true })
  // It ends by itself: no timer, socket or process holds it.
  expect((await first.ended)[0]).toBe(0)
  await expect.poll(() => processesOf(folder)).toEqual([])
})

test('a host that is killed leaves no browser, and the next start finds what pages stored, but no zoom', async () => {
  const folder = await temporaryFolder()
  const profile = join(folder, 'browser/Default')
  mkdirSync(profile, { recursive: true })
  const zoom = { 'hesk.localhost': { last_modified: '13442819856414901', zoom_level: 2.22 } }
  writeFileSync(join(profile, 'Preferences'), JSON.stringify({ partition: { per_host_zoom_levels: { x: zoom } } }))
  const first = startHost(folder)
  const before = await first.next()
  expect(before).toMatchObject({ before: null, scale: 1 })
  // The browser writes its storage a moment later.
  const stored = join(profile, 'Local Storage/leveldb')
  await expect
    .poll(() => readdirSync(stored).map((name) => readFileSync(join(stored, name), 'latin1')))
    .toContainEqual(expect.stringContaining('by the last start'))
  first.child.kill('SIGKILL')
  await first.ended

  const next = startHost(folder)
  const after = await next.next()
  expect(after).toMatchObject({ before: 'by the last start' })
  expect(after.port).not.toBe(before.port)
  await expect
    .poll(() => processesOf(folder).filter((line) => line.trim().startsWith(`${before.browserPid} `)))
    .toEqual([])
  next.child.kill('SIGTERM')
  await next.ended
  await expect.poll(() => processesOf(folder)).toEqual([])
})

test('a browser that ends by itself is noticed, and how it ended', async () => {
  const shell = await startShell()
  const gone = new Promise<void>((resolve) => shell.on('gone', resolve))
  process.kill(shell.browserPid, 'SIGKILL')
  await gone
  expect(await shell.browserExit).toBe('SIGKILL')
  await shell.end()
})
