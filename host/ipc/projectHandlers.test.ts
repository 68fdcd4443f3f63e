import { existsSync, mkdirSync, readdirSync, readFileSync, symlinkSync, writeFileSync } from 'node:fs'
import { dirname } from 'node:path'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { ProjectManifest } from '../../src/model/records.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { registerAssetHandlers } from './assetHandlers.ts'
import { registerProjectHandlers } from './projectHandlers.ts'

const disk = vi.hoisted(() => ({ hasLinks: true }))
vi.mock('node:fs/promises', async (load) => {
  const files = await load<typeof import('node:fs/promises')>()
  const link: typeof files.link = (...paths) =>
    disk.hasLinks ? files.link(...paths) : Promise.reject(Object.assign(new Error('EPERM'), { code: 'EPERM' }))
  return { ...files, link }
})

let host: ReturnType<typeof startInTestFolder>
const at = (...names: string[]) => host.at('home', 'Show', ...names)
const put = (name: string, text = '{}') => {
  mkdirSync(dirname(at(name)), { recursive: true })
  writeFileSync(at(name), text)
}
const text = (name: string) => readFileSync(at(name), 'utf8')

beforeEach(() => {
  disk.hasLinks = true
  host = startInTestFolder()
  registerProjectHandlers(host)
  registerAssetHandlers(host)
  vi.spyOn(console, 'warn').mockImplementation(() => {})
})
afterEach(async () => {
  await host.end()
  vi.restoreAllMocks()
})

it('makes a project, finds its manifest by either name and lists its files', async () => {
  const { project } = host.page
  expect(await project.create(host.at('home'), 'Show')).toBe(at())
  expect(readdirSync(at()).sort()).toEqual(['assets', 'exports', 'files', 'previews', 'settings'])
  expect(await project.readManifest(at())).toBeNull()
  put('B.hesk')
  put('A.hesk', '{"name":"A"}')
  expect(await project.readManifest(at())).toEqual({ name: 'A' })
  await project.writeManifest(at(), { name: 'A2' } as ProjectManifest)
  expect([existsSync(at('project.hesk')), text('A.hesk')]).toEqual([false, '{\n  "name": "A2"\n}'])
  const deep = `files${'/d'.repeat(8)}/in.hesk`
  for (const name of ['files/a.hesk', 'files/Series/b.hesk', 'files/.hidden.hesk', 'files/c.HESK', deep]) put(name)
  put(`files${'/d'.repeat(9)}/out.hesk`)
  expect((await project.listFiles(at())).sort()).toEqual(['Series/b.hesk', 'a.hesk', 'd/d/d/d/d/d/d/d/in.hesk'])
  expect(await project.scanOnlineOnly(at())).toMatchObject({ total: 6, onlineOnly: 0 })
  await expect(project.writeManifest(at('gone'), {} as ProjectManifest)).rejects.toThrow('ENOENT')
})

it('keeps the newest of saves that overlap, with what they replaced', async () => {
  const { heskfile } = host.page
  put('files/a.hesk', '{"edit":0}')
  await Promise.all(Array.from({ length: 20 }, (_, edit) => heskfile.write(at('files/a.hesk'), { edit: edit + 1 })))
  expect(await heskfile.read(at('files/a.hesk'))).toEqual({ edit: 20 })
  const [version] = await heskfile.listVersions(at('files/a.hesk'))
  await heskfile.restoreVersion(at('files/a.hesk'), version!.id)
  expect(text('files/a.hesk')).toBe('{"edit":0}')
  expect(readdirSync(at('files')).sort()).toEqual(['.hesk-versions', 'a.hesk'])
  for (const folder of ['files/', 'files/.']) await heskfile.purgeVersions(`${at('')}/${folder}`)
  expect(await heskfile.listVersions(at('files/a.hesk'))).not.toEqual([])
  await heskfile.purgeVersions(at('files/a.hesk'))
  expect(await heskfile.listVersions(at('files/a.hesk'))).toEqual([])
})

it('removes what a killed program left half written, once it is surely no longer in the making', async () => {
  const leftovers = ['files/.a.hesk.tmp-1234abcd', 'files/.hesk-versions/a.hesk/.v.hesk.tmp-1234abcd']
  for (const name of [...leftovers, 'files/a.hesk']) put(name)
  const twoDays = 2 * 24 * 60 * 60 * 1000
  vi.useFakeTimers({ toFake: ['Date'], now: Date.now() + twoDays })
  await host.page.heskfile.write(at('files/a.hesk'), {})
  vi.useRealTimers()
  expect(leftovers.filter((name) => existsSync(at(name)))).toEqual([])
})

it('never renames one presentation over another', async () => {
  const { heskfile } = host.page
  put('files/a.hesk', '"a"')
  put('files/b.hesk', '"b"')
  await expect(heskfile.rename(at('files/a.hesk'), at('files/b.hesk'))).rejects.toThrow('already exists')
  expect([text('files/a.hesk'), text('files/b.hesk')]).toEqual(['"a"', '"b"'])
  await heskfile.rename(at('files/a.hesk'), at('files/new/A.hesk'))
  expect(text('files/new/A.hesk')).toBe('"a"')
})

it("takes a file's versions along to its new name, and leaves those that another file had there", async () => {
  const { heskfile } = host.page
  const versionsOf = async (name: string) => (await heskfile.listVersions(at(`files/${name}.hesk`))).length
  for (const name of ['a', 'b']) {
    put(`files/${name}.hesk`, '{}')
    await heskfile.write(at(`files/${name}.hesk`), { name })
  }
  await heskfile.rename(at('files/a.hesk'), at('files/Series/c.hesk'))
  expect([await versionsOf('a'), await versionsOf('Series/c')]).toEqual([0, 1])
  await heskfile.delete(at('files/b.hesk'))
  await heskfile.rename(at('files/Series/c.hesk'), at('files/b.hesk'))
  expect([await versionsOf('Series/c'), await versionsOf('b')]).toEqual([1, 1])
})

it('refuses what would leave the project', async () => {
  const { heskfile, preview, settings } = host.page
  const outside = `${at('files')}/../../x.hesk`
  put('files/a.hesk')
  put('settings/broken.json', '{')
  await expect(heskfile.write(outside, {})).rejects.toThrow('Access denied: path escapes the project')
  await expect(heskfile.rename(at('files/a.hesk'), outside)).rejects.toThrow('path escapes the project')
  await expect(heskfile.restoreVersion(at('files/a.hesk'), '../x.hesk')).rejects.toThrow(
    'Access denied: version id escapes the version trail',
  )
  const bytes = new Uint8Array([1])
  await preview.write(at(), '../x.webp', bytes)
  await preview.write(at(), '', bytes)
  await settings.write(at(), '../x.json', {})
  expect([
    await heskfile.read(outside),
    await heskfile.listVersions(outside),
    await heskfile.snapshot(outside),
    await preview.writeIndex(at(), '../x.json', '{}'),
    await preview.delete(at(), ''),
    await preview.list(at(), '..'),
    await settings.read(at(), 'broken.json'),
  ]).toEqual([null, [], false, false, false, [], null])
  expect(readdirSync(host.at('home')).sort()).toEqual(['Documents', 'Show'])
  expect(readdirSync(at()).sort()).toEqual(['files', 'settings'])
})

it('reads no record and no picture that a project only links to', async () => {
  const { heskfile, preview, settings } = host.page
  writeFileSync(host.at('home', 'private.json'), '{"token":"PRIVATE"}')
  for (const name of ['project.hesk', 'files/a.hesk', 'settings/a.json', 'previews/a.webp']) put(name, '{"own":1}')
  for (const name of ['files/b.hesk', 'settings/b.json', 'previews/b.webp']) symlinkSync('../../private.json', at(name))
  symlinkSync('a.hesk', at('files/c.hesk'))
  const read = ['a', 'b', 'c'].map((name) => heskfile.read(at(`files/${name}.hesk`)))
  expect(await Promise.all(read)).toEqual([{ own: 1 }, null, { own: 1 }])
  expect([await settings.read(at(), 'b.json'), await preview.read(at(), 'b.webp')]).toEqual([null, null])
  await expect(heskfile.restoreVersion(at('files/a.hesk'), '1.hesk')).rejects.toThrow('Version not found')
})

it('keeps previews and settings below their folders', async () => {
  const { preview, settings } = host.page
  await preview.write(at(), 'a/1.webp', new Uint8Array([7]))
  expect(await preview.writeIndex(at(), 'a/index.json', '{}')).toBe(true)
  expect((await preview.list(at(), '')).sort()).toEqual(['a/1.webp', 'a/index.json'])
  expect(await preview.read(at(), 'a/1.webp')).toEqual(new Uint8Array([7]))
  expect([await preview.delete(at(), 'a'), await preview.list(at(), 'a')]).toEqual([true, []])
  await settings.write(at(), 'x.json', { a: 1 })
  expect([text('settings/x.json'), await settings.read(at(), 'x.json')]).toEqual(['{\n  "a": 1\n}', { a: 1 }])
})

it('stores media by name, once for the same content and numbered for other', async () => {
  const { asset } = host.page
  const source = host.at('downloads', 'a.png')
  const importing = async (content: string) => {
    writeFileSync(source, content)
    return asset.import(source, at())
  }
  const stored = []
  for (const content of ['one', 'one', 'two', 'three', 'two']) stored.push(await importing(content))
  expect(stored).toEqual(['a.png', 'a.png', 'a (2).png', 'a (3).png', 'a (4).png'].map((name) => `../assets/${name}`))

  const buffer = (name: string, content: string) => asset.importBuffer(at(), name, Buffer.from(content))
  const together = await Promise.all(['1', '2', '3', '3'].map((content) => buffer('README', content)))
  expect(new Set(together).size).toBeGreaterThanOrEqual(3)
  expect(together.map((path) => text(`assets/${path.slice(10)}`))).toEqual(['1', '2', '3', '3'])
  mkdirSync(at('assets/sub'))
  expect([await buffer('../x.png', 'x'), await buffer('sub/x.png', 'x')]).toEqual(['', '../assets/sub/x.png'])
  expect([await asset.exists(at(), '../../etc'), await asset.exists(at(), 'a.png')]).toEqual([false, true])
  expect((await asset.list(at())).filter((name) => name.startsWith('.'))).toEqual([])
  await expect(asset.import(host.at('gone.png'), at())).rejects.toThrow('ENOENT')
})

it('keeps media apart that come together on a disk without hard links', async () => {
  disk.hasLinks = false
  const names = Array.from({ length: 20 }, (_, index) => String(index))
  const stored = await Promise.all(names.map((name) => host.page.asset.importBuffer(at(), 'a.png', Buffer.from(name))))
  expect(stored.map((path) => text(`assets/${path.slice(10)}`))).toEqual(names)
})
