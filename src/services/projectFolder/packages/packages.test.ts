/*
 * Checks packing, sharing and importing of projects against a fake host and a fake backend. Before
 * each test both are made anew, and the backend gets a small project p that also holds things a
 * package must leave out. The tests then pack from the backend or zip entries by hand, and look at
 * the result in the archive, in the backend or among the host's files. Stubs and spies are taken
 * back after each test, so none reaches the next.
 */
import { strToU8, unzipSync, zipSync } from 'fflate'
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { assetPorts } from '../assets/assetPorts.ts'
import type { HeskFile } from '../../../model/records.ts'
import { projectPorts } from '../project/projectPorts.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { openArchive } from './archive.ts'
import { localizeProjectFileAssetRefs } from './localizeRefs.ts'
import { createHeskFile, importHeskProject } from './projectPackage.ts'
import { stripShareOnlyFields } from './shareFields.ts'
import { buildStandaloneSharePackage } from './sharePackage.ts'
import { sniffPackage } from './sniffPackage.ts'

const bytesOf = async (blob: Blob) => new Uint8Array(await blob.arrayBuffer())
const parse = <T>(bytes: Uint8Array | undefined) => JSON.parse(new TextDecoder().decode(bytes)) as T
const image = (id: string, fields: object) => ({ id, type: 'image', image: fields })
/**
 * One slide with one variant, whose key the tests use again to find the layers in the result.
 */
const slideWith = (layers: object[]) => ({ id: 's', variants: { 'en.hd.main': { canvasSize: {}, layers } } })
const workspace = { kind: 'workspace' as const, workspaceRoot: '/w' }

let host: FakeHostFiles
let disk: TroubledBackend
beforeEach(async () => {
  host = new FakeHostFiles()
  // Refuses each registration, so an import into a folder can show that it passes the reason on.
  const register = async () => ({ ok: false as const, reason: 'nested' })
  // There is no zip here: the tests hand over archives as bytes, which are unpacked through fs
  // alone.
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: host.fs, sharedProjects: { register } })
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  // Sharing must take out derivedFrom and script. The same content is also written as an older
  // version below, where it would slip out if that folder were packed.
  const file = { id: 'f', derivedFrom: { provider: 'x' }, script: 'secret', slides: [slideWith([])] }
  await disk.writeJSON('p/project.hesk', { id: 'p', name: 'Easter: 2026', files: [] })
  await disk.writeJSON('p/files/a.hesk', file)
  await disk.writeJSON('p/files/.hesk-versions/a.hesk/1.hesk', file)
  // Only the last two of these belong into a package: the first two are leftovers of a session and
  // of a write, and exports are left out unless asked for.
  for (const path of [
    'files/.a.hesk-collab',
    'files/.a.hesk.tmp-1',
    'exports/a.png',
    'export-cache.json',
    'assets/ü.png',
  ])
    await disk.text(`p/${path}`, 'secret in exports')
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('takes a project to another workspace, without what is nobody else’s business', async () => {
  const archive = await bytesOf(await createHeskFile('p', disk))
  expect(await sniffPackage(archive)).toBe('project')
  const result = await importHeskProject({ archive, archiveName: 'x.heskproject', destination: workspace })
  // The folder's name loses the colon, while the project's name in the result keeps it.
  const projectPath = '/w/Projects/Easter 2026'
  // The count of 4 includes the manifest. No reason is given, since an import into the workspace
  // doesn't try to register.
  expect(result).toEqual({ projectPath, projectName: 'Easter: 2026', fileCount: 4, registered: false })
  expect([...host.files.keys()].sort()).toEqual(
    ['assets/ü.png', 'export-cache.json', 'files/a.hesk', 'project.hesk'].map((path) => `${projectPath}/${path}`),
  )
  expect(host.json(`${projectPath}/files/a.hesk`)).toEqual({ id: 'f', slides: [slideWith([])] })

  // The first import is still there, so the second gets a folder with (2), and because its id
  // counts as taken, also a new id.
  const again = { archive, archiveName: 'x.heskproject', destination: workspace, isProjectIdTaken: () => true }
  expect((await importHeskProject(again)).projectPath).toBe(`${projectPath} (2)`)
  expect(host.json(`${projectPath} (2)/project.hesk`).id).not.toBe('p')
})

it('reports a file that it can not read instead of leaving it out', async () => {
  // The error must name the file by its path within the project, without the leading p.
  disk.unreadable = ['p/files/a.hesk']
  await expect(createHeskFile('p', disk)).rejects.toThrow("These files can't be read right now: files/a.hesk")
})

it('unpacks below a common folder, never outside its own, and nothing by halves', async () => {
  // With the common folder top taken off, the third entry would climb out of the target and is
  // dropped. .DS_Store is ignored before the common folder is sought; otherwise it would hide that
  // there is one. That leaves 2 files.
  const archive = zipSync({
    'top/files/a.hesk': strToU8('{}'),
    'top/assets/u\u0308.png': strToU8('from a Mac'),
    'top/../../evil.hesk': strToU8('{}'),
    '.DS_Store': strToU8(''),
  })
  const destination = { kind: 'folder' as const, folderPath: '/shared' }
  // Without a manifest the name comes from the archive's file name, whose ending is cut in
  // whatever case it is written.
  expect(await importHeskProject({ archive, archiveName: 'Sunday.HeskProject', destination })).toMatchObject({
    projectPath: '/shared/Sunday',
    fileCount: 2,
    registerRefusedReason: 'nested',
  })
  // The u and its separate dots have become the single character ü.
  expect([...host.files.keys()]).toEqual(['/shared/Sunday/files/a.hesk', '/shared/Sunday/assets/\u00fc.png'])
  const junk = zipSync({ '__MACOSX/a': strToU8('') })
  await expect(importHeskProject({ archive: junk, archiveName: 'a', destination })).rejects.toThrow(
    'That .heskproject is empty.',
  )
  // The import has already made the folder when the write fails, so this shows that it removes it
  // again.
  vi.spyOn(host.fs, 'writeFile').mockRejectedValue(new Error('disk full'))
  await expect(importHeskProject({ archive, archiveName: 'Full', destination })).rejects.toThrow('disk full')
  expect(await host.fs.exists('/shared/Full')).toBe(false)
})

// A file with nothing to take out keeps its very text: the third row still has its blanks, while
// the first is written anew without them. Packed bytes, broken JSON and files with another ending
// pass unchanged. keepScript spares the script, but derivedFrom goes all the same.
it.each([
  ['a.hesk', ' {"id":1,"script":"x","derivedFrom":2}', {}, '{"id":1}'],
  ['a.hesk', '{"id":1,"script":"x","derivedFrom":2}', { keepScript: true }, '{"id":1,"script":"x"}'],
  ['a.hesk', '{ "id": 1 }', {}, '{ "id": 1 }'],
  ['a.hesk', 'PK..', {}, 'PK..'],
  ['a.hesk', '{broken', {}, '{broken'],
  ['a.json', '{"script":1}', {}, '{"script":1}'],
])('shares %s with %s as %s', (path, text, options, expected) => {
  expect(new TextDecoder().decode(stripShareOnlyFields(path, strToU8(text), options))).toBe(expected)
})

it('brings media of other projects along, each once', async () => {
  const library = (relPath: string) => ({ library: { projectId: 'other', relPath } })
  // Two layers with one reference: both must be rewritten, though the picture is read once.
  const layers = ['a', 'b'].map((id) => image(id, { src: 'x', assetRef: library('assets/p.png') }))
  const gone = image('c', { src: 'y', assetRef: library('gone.png') })
  await disk.writeJSON('q/files/sub/f.hesk', { slides: [slideWith([...layers, gone])] })
  const readLibraryBytes = vi.fn(async ({ relPath }: { relPath: string }) =>
    relPath === 'gone.png' ? null : new Blob(['picture'], { type: 'image/png' }),
  )
  const result = await localizeProjectFileAssetRefs('q', disk, { readLibraryBytes })
  expect(result).toMatchObject({
    rewritten: 2,
    filesChanged: ['q/files/sub/f.hesk'],
    missing: [{ relPath: 'gone.png' }],
  })
  // Three layers but two different paths, so one read for p.png and one for gone.png.
  expect(readLibraryBytes).toHaveBeenCalledTimes(2)
  const { slides } = await disk.json<HeskFile>('q/files/sub/f.hesk')
  const [first, , missing] = slides[0]!.variants['en.hd.main']!.layers as unknown as ReturnType<typeof image>[]
  expect(first!.image).toMatchObject({ assetRef: { source: 'project' }, src: expect.stringContaining('../assets/') })
  // A layer whose picture can't be had keeps its src and its reference as they were.
  expect(missing).toEqual(gone)
})

it('packs a shared project that may only be read without a change to it', async () => {
  const reference = { library: { projectId: 'other', relPath: 'assets/p.png' } }
  await disk.writeJSON('p/files/a.hesk', { slides: [slideWith([image('a', { src: 'x', assetRef: reference })])] })
  // For a read-only project nothing is fetched from others, so the reference counts as missing and
  // is reported instead of being rewritten.
  vi.spyOn(projectPorts, 'sharedProjectForPath').mockReturnValue({ id: 'p', readOnly: true })
  const report = vi.spyOn(assetPorts, 'reportMissingLibraryRefs')
  // Forgets the writes of the setup, so that those of the packing alone are counted.
  disk.writes = []
  await createHeskFile('p', disk)
  expect(disk.writes).toEqual([])
  expect(report).toHaveBeenCalledWith([reference.library])
})

it('packs one file as a project of its own, with each picture once', async () => {
  // The references differ but the src is the same, and the package must still hold one picture.
  const layers = ['a', 'b'].map((id) => image(id, { src: 'p', assetRef: { swatchId: id } }))
  const file = { id: 'f', name: '', type: 'design', slides: [slideWith([...layers, image('c', { src: 'gone' })])] }
  const archive = await buildStandaloneSharePackage({
    file: file as unknown as HeskFile,
    readAsset: async ({ src }) => (src === 'p' ? { bytes: strToU8('picture'), ext: 'png' } : null),
    fonts: [{ binaryHash: 'abc', ext: 'otf', bytes: strToU8('font') }],
  })
  const entries = unzipSync(await bytesOf(archive))
  // The picture's name in the package isn't fixed here, so it is found by its ending.
  const [picture] = Object.keys(entries).filter((name) => name.endsWith('.png'))
  expect(new Set(Object.keys(entries))).toEqual(
    new Set(['assets/manifest.json', 'files/f.hesk', 'fonts/abc.otf', 'project.hesk', picture]),
  )
  const packed = parse<HeskFile>(entries['files/f.hesk']).slides[0]!.variants['en.hd.main']!.layers
  // Both layers point to the one picture, relative to the files folder. The third loses its src,
  // since nothing could be read for it.
  expect(packed.map((layer) => layer.image?.src)).toEqual([`../${picture}`, `../${picture}`, undefined])
  // One entry for both layers, with 7 as the number of bytes in "picture".
  expect(Object.values(parse<{ assets: object }>(entries['assets/manifest.json']).assets)).toMatchObject([
    { mimeType: 'image/png', fileSize: 7 },
  ])
})

it('opens no file that says it unpacks to more than a page can hold', async () => {
  const bytes = Buffer.from(zipSync({ 'files/a.hesk': [new Uint8Array(2_000_000), { level: 0 }] }))
  // Finds the entry's header in the ZIP's central directory, where the unpacked size stands at
  // byte 24. It now claims 1,200,000,000 bytes, though the entry holds 2,000,000.
  bytes.writeUInt32LE(1_200_000_000, bytes.indexOf('PK\u0001\u0002') + 24)
  // Opening still succeeds; the claimed size is refused when the entry is read.
  const archive = await openArchive(bytes)
  await expect(archive.read('files/a.hesk')).rejects.toThrow('too large')
})
