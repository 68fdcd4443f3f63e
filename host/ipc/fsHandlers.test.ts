import {
  chmodSync,
  existsSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  statSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs'
import { dirname, join } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerFsHandlers } from './fsHandlers.ts'
import { joinPageAndHost } from './joinPageAndHost.ts'

const DENIED = 'Access denied: path is outside allowed directories'
let host: ReturnType<typeof startInTestFolder>
const home = (...names: string[]) => host.at('home', ...names)
const put = (path: string, text = 'x') => {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, text)
}
const bytes = (content: string) => new TextEncoder().encode(content)
const text = (path: string) => readFileSync(path, 'utf8')

beforeEach(() => {
  host = startInTestFolder()
  registerFsHandlers(host)
})
afterEach(() => host.end())

it('judges every path before it touches the disk', async () => {
  const { fs } = host.page
  put(host.at('outside/secret'))
  put(home('a'))
  put(host.at('home-of-others/a'))
  // Links are the user's own doing: what they lead to can be read and written.
  symlinkSync(host.at('outside'), home('link'))
  const cases: [string, boolean][] = [
    [home('a'), true],
    [home('link/secret'), true],
    [home('../outside/secret'), false],
    [home('x/../../outside/secret'), false],
    [host.at('home-of-others/a'), false],
    [host.at('outside/secret'), false],
    [host.at('HOME/a'), false],
  ]
  for (const [path, allowed] of cases) {
    const outcome = await fs.readFile(path).catch((error: Error) => error.message)
    expect([path, outcome, await fs.exists(path)]).toEqual([path, allowed ? bytes('x') : DENIED, allowed])
  }
  expect(await fs.realPath(home('link/secret'))).toBe(host.at('outside/secret'))
  const outside = home('../outside/secret')
  const refused = [
    fs.writeFile(outside, new Uint8Array()),
    fs.deleteFile(outside),
    fs.mkdir(outside),
    fs.rmdir(outside),
    fs.rename(home('a'), outside),
    fs.rename(outside, home('b')),
    fs.readdir(outside),
    fs.stat(outside),
    fs.realPath(outside),
    fs.moveFile(outside, home('b')),
    fs.copyFile(home('a'), outside),
    fs.copyDirectory(home(), outside),
    host.page.freeDiskSpace(outside),
  ]
  for (const refusal of refused) await expect(refusal).rejects.toThrow(DENIED)
  expect([text(outside), existsSync(home('b'))]).toEqual(['x', false])
  expect(await fs.readDroppedFile(outside)).toEqual(bytes('x'))
  await fs.addAllowedPath(host.at('outside'))
  expect(await fs.exists(outside)).toBe(true)
})

it("never removes or moves away the user's own folders", async () => {
  const { fs } = host.page
  put(home('Documents/letter'))
  put(home('old/a'))
  symlinkSync(host.at(), home('up'))
  symlinkSync(home(), home('old/home'))
  await fs.addAllowedPath(host.at())
  for (const path of [home(), home('Documents'), home('Documents/'), host.at(), host.at('data'), home('up/home')]) {
    await expect(fs.rmdir(path), path).rejects.toThrow('Access denied')
    await expect(fs.rename(path, host.at('moved')), path).rejects.toThrow('Access denied')
  }
  await fs.rmdir(home('old'))
  await fs.rmdir(home('up'))
  expect([existsSync(home('old')), existsSync(home('up')), text(home('Documents/letter'))]).toEqual([false, false, 'x'])
})

it('renames, moves and copies without losing what is there', async () => {
  const { fs } = host.page
  put(home('a'), 'a')
  put(home('b'), 'b')
  await expect(fs.rename(home('a'), home('b'))).rejects.toThrow(`Cannot rename: "${home('b')}" already exists`)
  await expect(fs.rename(home('c'), home('d'))).rejects.toThrow(`Cannot rename: "${home('c')}" does not exist`)
  await fs.moveFile(home('a'), home('new/b'))
  await fs.copyFile(home('b'), home('new/b'))
  expect([text(home('new/b')), existsSync(home('a'))]).toEqual(['b', false])
  await expect(fs.copyFile(home('gone'), home('new/b'))).rejects.toThrow('ENOENT')
  await expect(fs.moveFile(home('gone'), home('new/b'))).rejects.toThrow('ENOENT')
  expect([text(home('new/b')), readdirSync(home('new'))]).toEqual(['b', ['b']])

  chmodSync(home('new/b'), 0o400)
  chmodSync(home('new'), 0o500)
  await fs.copyDirectory(home('new'), home('copy'))
  expect([statSync(home('copy')).mode & 0o777, statSync(home('copy/b')).mode & 0o777]).toEqual([0o755, 0o644])
})

it('moves to another volume whole', async () => {
  const { fs } = host.page
  const other = join('/dev/shm', `hesk-${process.pid}`)
  if (!existsSync('/dev/shm') || statSync('/dev/shm').dev === statSync(home()).dev) return
  put(home('tree/deep/a'), 'a')
  put(home('b'), 'b')
  await fs.addAllowedPath(other)
  try {
    await fs.mkdir(other)
    await fs.rename(home('tree'), join(other, 'tree'))
    await fs.moveFile(home('b'), join(other, 'b'))
    expect([text(join(other, 'tree/deep/a')), text(join(other, 'b'))]).toEqual(['a', 'b'])
    expect(readdirSync(home())).toEqual(['Documents'])
    expect(readdirSync(other).sort()).toEqual(['b', 'tree'])
  } finally {
    await fs.rmdir(other)
  }
})

it('lets a reader see what was written just before, and the last of several writes win', async () => {
  const { fs } = host.page
  const writes = ['1', '2', '3'].map((content) => fs.writeFile(home('new/a'), bytes(content)))
  expect(await fs.readFile(home('new/a'))).toEqual(bytes('3'))
  await Promise.all(writes)
  symlinkSync(home('new/a'), home('link'))
  await fs.writeFile(home('link'), bytes('through'))
  expect(text(home('new/a'))).toBe('through')
  expect(await fs.readdir(home('new'))).toMatchObject([{ name: 'a', isDirectory: false, size: 7 }])
  expect(await fs.stat(home('new'))).toMatchObject({ isDirectory: true })
  expect(await host.page.freeDiskSpace(home('new/later'))).toBeGreaterThan(0)
})

it("overwrites no file outside a project through one of the project's links", async () => {
  const { fs } = host.page
  put(home('project/project.hesk'), '{}')
  put(home('letter'), 'mine')
  put(home('project/a'), 'a')
  symlinkSync('../letter', home('project/thumbnail.webp'))
  symlinkSync('a', home('project/b'))
  for (const name of ['thumbnail.webp', 'b']) await fs.writeFile(home('project', name), bytes('new'))
  expect(['letter', 'project/thumbnail.webp', 'project/a'].map((name) => text(home(name)))).toEqual([
    'mine',
    'new',
    'new',
  ])
})

it('digests files of any size', async () => {
  const { fs } = host.page
  put(home('empty'), '')
  put(home('big'), 'a'.repeat(5_000_000))
  expect(await fs.sha256File(home('empty'))).toEqual({
    hex: 'e3b0c44298fc1c149afbf4c8996fb92427ae41e4649b934ca495991b7852b855',
    size: 0,
  })
  const { createHash } = await import('node:crypto')
  const hex = createHash('sha256').update('a'.repeat(5_000_000)).digest('hex')
  expect(await fs.sha256File(home('big'))).toEqual({ hex, size: 5_000_000 })
  expect(await fs.sha256File(home('gone'))).toBeNull()
})

it('reports changes in folders that came later, until it is told to stop', async () => {
  const { fs } = host.page
  const seen = vi.fn<(change: { path: string; filename: string }) => void>()
  fs.onChanged(seen)
  await fs.watch(home())
  await fs.watch(home())
  mkdirSync(home('new'))
  put(home('new/deep/early'))
  const named = () => seen.mock.calls.map(([change]) => change.filename)
  await vi.waitFor(
    () => expect(seen).toHaveBeenCalledWith({ path: home(), eventType: 'rename', filename: 'new' }),
    10_000,
  )
  await vi.waitFor(() => expect(named()).toContain('new/deep/early'), 10_000)
  renameSync(home('new'), home('other'))
  await vi.waitFor(() => expect(named()).toContain('other/deep/early'), 10_000)
  seen.mockClear()
  put(home('other/deep/late'))
  await vi.waitFor(() => expect(named()).toContain('other/deep/late'), 10_000)
  expect(named().filter((name) => name.startsWith('new'))).toEqual([])
  await fs.unwatch(home())
  seen.mockClear()
  put(home('other/b'))
  await new Promise((resolve) => setTimeout(resolve, 50))
  expect(seen).not.toHaveBeenCalled()
})

it('watches a folder anew that was missing or went away', async () => {
  const { fs } = host.page
  const seen = vi.fn<(change: { filename: string }) => void>()
  fs.onChanged(seen)
  await fs.watch(home('stick'))
  for (const name of ['a', 'b']) {
    mkdirSync(home('stick'))
    await vi.waitFor(async () => {
      await fs.watch(home('stick'))
      put(home('stick', name), String(Math.random()))
      expect(seen.mock.calls.some(([change]) => change.filename === name)).toBe(true)
    }, 10_000)
    rmSync(home('stick'), { recursive: true })
  }
})

it('follows a library below a hidden folder, without its own hidden parts', async () => {
  const { libraryWatcher } = host.page
  const seen = vi.fn<(event: { kind: string; path: string; rootId: string }) => void>()
  libraryWatcher.onEvent(seen)
  const root = home('.hidden/ws')
  put(join(root, 'old.hesk'))
  await libraryWatcher.start({ rootId: 'ws', path: home() })
  await libraryWatcher.start({ rootId: 'ws', path: root })
  expect(await libraryWatcher.watchedRoots()).toEqual(['ws'])
  let count = 0
  await vi.waitFor(
    () => {
      put(join(root, '.hesk-versions', `${++count}.hesk`))
      put(join(root, `${count}.hesk`))
      expect(seen).toHaveBeenCalled()
    },
    { interval: 400 },
  )
  const events = seen.mock.calls.map(([event]) => event)
  expect(events.every(({ rootId, path }) => rootId === 'ws' && !path.includes('.hesk-versions'))).toBe(true)
  expect(events.some(({ path }) => path.endsWith('old.hesk'))).toBe(false)
  await libraryWatcher.stop({ rootId: 'ws' })
  expect(await libraryWatcher.watchedRoots()).toEqual([])
})

it('tells a second editor of the same folder beside the first', async () => {
  const pages = [host.page, joinPageAndHost(undefined, host.router).page]
  const root = { rootId: 'ws', path: home('ws') }
  put(join(root.path, 'old.hesk'))
  const listeners = pages.map(() => vi.fn<(event: { rootId: string }) => void>())
  for (const [index, { libraryWatcher }] of pages.entries()) {
    libraryWatcher.onEvent(listeners[index]!)
    await libraryWatcher.start(root)
  }
  let count = 0
  await vi.waitFor(
    () => {
      put(join(root.path, `${++count}.hesk`))
      for (const seen of listeners) expect(seen).toHaveBeenCalledWith(expect.objectContaining({ rootId: 'ws' }))
    },
    { interval: 400 },
  )
  await pages[1]!.libraryWatcher.stop(root)
  expect(await host.page.libraryWatcher.watchedRoots()).toEqual(['ws'])
})
