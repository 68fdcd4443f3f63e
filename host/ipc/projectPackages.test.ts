import { existsSync, mkdirSync, readdirSync, readFileSync, statfsSync, statSync, writeFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { zipSync } from 'fflate'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import {
  createHeskFile,
  importHeskProject,
  saveHeskFile,
} from '../../src/services/projectFolder/packages/projectPackage.ts'
import { DesktopStorageBackend } from '../../src/services/projectFolder/storage/desktopStorageBackend.ts'
import { startInTestFolder } from '../files/testFolders.ts'
import { MemoryShell } from '../shell/memoryShell.ts'
import { registerArchiveHandlers } from './archiveHandlers.ts'
import { registerFsHandlers } from './fsHandlers.ts'

let host: ReturnType<typeof startInTestFolder>
beforeEach(() => {
  host = startInTestFolder()
  registerFsHandlers(host)
  registerArchiveHandlers({ ...host, shell: new MemoryShell() })
  vi.stubGlobal('desktopAPI', { ...host.page, isDesktopHost: true })
})
afterEach(async () => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
  await host.end()
})

const put = (path: string, content: string | Uint8Array) => {
  mkdirSync(dirname(path), { recursive: true })
  writeFileSync(path, content)
}
const contentOf = (folder: string) =>
  Object.fromEntries(
    readdirSync(folder, { recursive: true, encoding: 'utf8' })
      .filter((name) => statSync(join(folder, name)).isFile())
      .toSorted()
      .map((name) => [name, readFileSync(join(folder, name), 'utf8')]),
  )
const disk = new DesktopStorageBackend('')
const film = 'frames'.repeat(200_000)
function putProject(): string {
  const folder = host.at('home/Show')
  const files = {
    'project.hesk': '{"id":"p","name":"Easter: 2026","files":[]}',
    'files/sub/a.hesk': '{ "id": "f", "script": "secret", "derivedFrom": {} }',
    'files/b.hesk': '{ "id": "g" }',
    'files/.hesk-versions/a.hesk/1.hesk': 'secret',
    'assets/ü film.mp4': film,
    'assets/empty.png': '',
    'exports/a.png': 'secret',
  }
  for (const [name, content] of Object.entries(files)) put(join(folder, name), content)
  return folder
}

it.each(['memory', 'disk'])('takes a project to another workspace through the %s', async (road) => {
  const project = putProject()
  const archivePath = host.at('home/out/x.heskproject')
  const steps: number[] = []
  const onProgress = (_text: string, percent: number) => void steps.push(percent)
  if (road === 'disk') await saveHeskFile(project, disk, archivePath, { onProgress })
  else put(archivePath, new Uint8Array(await (await createHeskFile(project, disk, { onProgress })).arrayBuffer()))

  const result = await importHeskProject({
    archive: road === 'disk' ? archivePath : new Uint8Array(readFileSync(archivePath)),
    archiveName: 'x.heskproject',
    destination: { kind: 'workspace', workspaceRoot: host.at('home/w') },
    isProjectIdTaken: () => true,
    onProgress,
  })
  const projectPath = host.at('home/w/Projects/Easter 2026')
  expect(result).toEqual({ projectPath, projectName: 'Easter: 2026', fileCount: 5, registered: false })
  const { 'project.hesk': manifest, ...content } = contentOf(projectPath)
  expect(content).toEqual({
    'assets/empty.png': '',
    'assets/ü film.mp4': film,
    'files/b.hesk': '{ "id": "g" }',
    'files/sub/a.hesk': '{"id":"f"}',
  })
  expect(JSON.parse(manifest!)).toEqual({ id: expect.not.stringMatching(/^p$/), name: 'Easter: 2026', files: [] })
  const [packing, unpacking] = [steps.slice(0, steps.indexOf(100) + 1), steps.slice(steps.indexOf(100) + 1)]
  for (const part of [packing, unpacking]) {
    expect(part).toEqual(part.toSorted((a, b) => a - b))
    expect([part[0], part.at(-1)]).toEqual([0, 100])
  }
})

it('leaves neither half a package nor half a project, and the old package as it was', async () => {
  const project = putProject()
  const archivePath = host.at('home/out/x.heskproject')
  put(archivePath, 'old')
  const cancelAt = (text: string) => {
    const cancelling = new AbortController()
    const onProgress = (step: string) => step.startsWith(text) && cancelling.abort()
    return { signal: cancelling.signal, onProgress }
  }
  await expect(saveHeskFile(project, disk, archivePath, cancelAt('Compressing: '))).rejects.toThrow('aborted')
  const lost = { listDirectory: async () => [{ name: 'gone.mp4', type: 'file' as const }] }
  const forgetful = Object.assign(new DesktopStorageBackend(''), lost)
  await expect(saveHeskFile(project, forgetful, archivePath)).rejects.toThrow("can't be read right now: gone.mp4")
  expect(contentOf(host.at('home/out'))).toEqual({ 'x.heskproject': 'old' })

  await saveHeskFile(project, disk, archivePath)
  const destination = { kind: 'workspace' as const, workspaceRoot: host.at('home/w') }
  const whole = { archive: archivePath, archiveName: 'x', destination }
  await expect(importHeskProject({ ...whole, ...cancelAt('Extracting: ') })).rejects.toThrow('aborted')
  const torn = host.at('home/torn.heskproject')
  const bytes = readFileSync(archivePath)
  // The list of its entries is whole, the film is not.
  put(torn, bytes.fill(0xff, bytes.indexOf('film.mp4') + 20, bytes.indexOf('film.mp4') + 200))
  await expect(importHeskProject({ ...whole, archive: torn })).rejects.toThrow('film.mp4" is damaged')
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  put(torn, 'no archive')
  await expect(importHeskProject({ ...whole, archive: torn })).rejects.toThrow('Could not read that .heskproject file.')
  expect(existsSync(host.at('home/w/Projects/Easter 2026'))).toBe(false)
})

it('says that a package is being written, and ends with the program without a trace', async () => {
  const said: unknown[] = []
  const onProgress = (step: string) => {
    if (!step.startsWith('Compressing: ')) return
    said.push(host.closingWarning())
    void host.shutDown()
  }
  const packing = saveHeskFile(putProject(), disk, host.at('home/out/x.heskproject'), { onProgress })
  await expect(packing).rejects.toThrow()
  expect(said[0]).toBe('A project is still being packed or unpacked.')
  expect(contentOf(host.at('home/out'))).toEqual({})
  expect(host.closingWarning()).toBeUndefined()
})

it('unpacks nothing that would fill the disk or the memory', async () => {
  const { bavail, bsize } = statfsSync(host.at('home'))
  const declaredBytes = 0xff_ff_ff_f0
  const count = Math.ceil((bavail * bsize) / declaredBytes) + 1
  const names = ['project.hesk', ...Array.from({ length: count }, (_, index) => `assets/${index}.mp4`)]
  const bytes = Buffer.from(zipSync(Object.fromEntries(names.map((name) => [name, new Uint8Array(99)]))))
  const record = Buffer.from('PK\u0001\u0002')
  for (let at = bytes.indexOf(record); at >= 0; at = bytes.indexOf(record, at + 4))
    bytes.writeUInt32LE(declaredBytes, at + 24)
  const archivePath = host.at('stick/bomb.heskproject')
  put(archivePath, bytes)
  const { zip } = host.page
  await expect(zip.readEntry(archivePath, 'project.hesk')).rejects.toThrow('too large')
  const entries = names.map((name) => ({ name, path: name }))
  await expect(zip.unpack({ archivePath, folder: host.at('home/w/new'), entries })).rejects.toThrow('enough room')
  expect(contentOf(host.at('home'))).toEqual({})
})

it('writes only where pages may write, whatever an archive or a page says', async () => {
  const { zip } = host.page
  const archivePath = host.at('stick/x.heskproject')
  put(archivePath, zipSync({ 'top/files/a.hesk': new Uint8Array(2), 'top/../../evil.hesk': new Uint8Array(2) }))
  const destination = { kind: 'workspace' as const, workspaceRoot: host.at('home/w') }
  const { projectPath } = await importHeskProject({ archive: archivePath, archiveName: 'x', destination })
  expect(Object.keys(contentOf(host.at('home')))).toEqual(['w/Projects/x/files/a.hesk'])

  const entries = [{ name: 'top/files/a.hesk', path: '../a' }]
  await expect(zip.unpack({ archivePath, folder: projectPath, entries })).rejects.toThrow('Access denied')
  await expect(zip.unpack({ archivePath, folder: host.at('stick'), entries: [] })).rejects.toThrow('Access denied')
  const packing = { sourceDir: projectPath, outputPath: host.at('home/y'), files: ['../../../../stick/x.heskproject'] }
  await expect(zip.packProject(packing)).rejects.toThrow('Access denied')
  const outside = { ...packing, files: [], outputPath: host.at('stick/y') }
  await expect(zip.packProject(outside)).rejects.toThrow('Access denied')
})
