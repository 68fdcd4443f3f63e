import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { toastService } from '../../app/toastService.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { TroubledBackend } from '../storage/troubledBackend.ts'
import { createWebProjectApi } from '../storage/webProjectApi.ts'
import { getManifestStore, manifestPlace } from './manifestStore.ts'
import { ProjectFileService } from './ProjectFileService.ts'
import { joinProjectPorts } from './projectPorts.ts'

let disk: TroubledBackend
let service: ProjectFileService
beforeEach(async () => {
  disk = new TroubledBackend()
  service = new ProjectFileService(createWebProjectApi(disk))
  await service.createProject('Projects', 'Easter: 2026')
  vi.spyOn(console, 'error').mockImplementation(() => {})
})
afterEach(() => {
  joinProjectPorts({
    sharedProjectForPath: () => null,
    isFileContentConfirmed: () => false,
    buttonDesignFile: () => null,
  })
  vi.restoreAllMocks()
})
const root = 'Projects/Easter 2026'
const slides = (count: number) => ({ id: 'f', slides: Array.from({ length: count }, (_, id) => ({ id })) })

it('creates a project once and refuses its folder to the next one', async () => {
  expect(await disk.json(`${root}/project.hesk`)).toMatchObject({
    type: 'project',
    name: 'Easter: 2026',
    slug: 'easter-2026',
  })
  await expect(service.createProject('Projects', 'Easter/2026')).rejects.toThrow(
    'A project named "Easter 2026" already exists',
  )
})

it('brings the file list in line on opening, reads older entries and writes it once', async () => {
  await disk.text(
    'old/project.hesk',
    '{"id":"p","name":"Old","files":[{"name":"Notes","fileType":"document"},{"name":"b.hesk","order":7}]}',
  )
  for (const name of ['Notes', 'b', 'sub/new']) await disk.text(`old/files/${name}.hesk`, '{"type":"presentation"}')
  const manifest = await service.openProject('old')
  expect(manifest!.files).toEqual([
    { filename: 'Notes.hesk', type: 'document', order: 0 },
    { filename: 'b.hesk', type: 'design', order: 7 },
    { filename: 'sub/new.hesk', type: 'presentation', order: 2 },
  ])
  expect(await disk.json('old/project.hesk')).toMatchObject({ type: 'project', id: 'p', files: manifest!.files })
  disk.writes = []
  await service.openProject('old')
  expect(disk.writes).toEqual([])
})

it('finds a project again whose manifest was lost', async () => {
  await disk.text('Lost/Lost.hesk', '{"type":"hesk-editor-project","version":1}')
  await disk.text('Lost/files/a.hesk', '{"type":"design"}')
  const manifest = await service.openProject('Lost')
  expect(manifest).toMatchObject({ type: 'project', name: 'Lost', files: [{ filename: 'a.hesk' }] })
  expect((await service.openProject('Lost'))!.id).toBe(manifest!.id)
})

it('keeps what others wrote to the manifest, and its own unsaved entries', async () => {
  const held = service.manifest!
  service.addFileToManifest('mine.hesk', 'design')
  const store = getManifestStore(manifestPlace(disk, root))
  await store.change((fresh) => void fresh.fonts.push({ family: 'Inter' }))
  expect(held).toMatchObject({ fonts: [{ family: 'Inter' }], files: [{ filename: 'mine.hesk' }] })
  await service.saveManifest()
  expect(await disk.json(`${root}/project.hesk`)).toMatchObject({
    fonts: [{ family: 'Inter' }],
    files: [{ filename: 'mine.hesk' }],
  })
})

it('keeps fields that the editor never writes, and drops those that it removed', async () => {
  await disk.text(`${root}/files/a.hesk`, '{"id":"f","createdAt":"then","song":1,"newer":2,"themeId":"t","slides":[]}')
  const written = await service.writeFile('a.hesk', { id: 'f', createdAt: 'now', slides: [] })
  expect(written).toEqual({ id: 'f', createdAt: 'then', song: 1, newer: 2, slides: [] })
  expect(await service.writeFile('a.hesk', { id: 'g' }, { newIdentity: true })).toEqual({ id: 'g' })
  expect(await service.readFile('files/a.hesk')).toEqual({ id: 'g' })
})

it('keeps the fields of others also when the file that it has read is locked at the save', async () => {
  const path = `${root}/files/a.hesk`
  await disk.text(path, '{"id":"f","createdAt":"then","groupOverrides":[1],"slides":[]}')
  await service.readFile('a.hesk')
  disk.unreadable = [path]
  await service.writeFile('a.hesk', { id: 'f', slides: [] })
  expect(await disk.json(path)).toEqual({ id: 'f', createdAt: 'then', groupOverrides: [1], slides: [] })
})

it.each([
  { disk: 2, content: 0, written: false },
  { disk: 0, content: 0, written: true },
  { disk: 2, content: 1, written: true },
  { disk: 2, content: 0, confirmed: true, written: true },
  { disk: 2, content: 0, unreadable: true, written: false },
])('saves $content slides over $disk: $written ($confirmed, $unreadable)', async (given) => {
  const path = `${root}/files/a.hesk`
  const warning = vi.spyOn(toastService, 'warning')
  await disk.text(path, JSON.stringify(slides(given.disk)))
  if (given.unreadable) disk.unreadable = [path]
  joinProjectPorts({ isFileContentConfirmed: () => given.confirmed === true })
  const result = await service.saveActiveFile('a.hesk', slides(given.content), 'f')
  expect(result !== null).toBe(given.written)
  expect(warning).toHaveBeenCalledTimes(given.written ? 0 : 1)
  expect((await disk.json<{ slides: [] }>(path)).slides).toHaveLength(given.written ? given.content : given.disk)
})

it('keeps what another computer saved into an open file, and says so', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const warning = vi.spyOn(toastService, 'warning')
  const api = createWebProjectApi(disk)
  const path = `${root}/files/a.hesk`
  const snapshot = vi.fn(async () => true)
  service = new ProjectFileService({ ...api, heskfile: { ...api.heskfile, snapshot } })
  await service.openProject(root)
  const edited = (updatedAt: string) => ({ ...slides(1), name: 'Song', updatedAt })
  for (const own of ['1', '2']) await service.writeFile('a.hesk', edited(own))
  expect(snapshot).not.toHaveBeenCalled()
  await disk.text(path, JSON.stringify(edited('of another')))
  for (const own of ['3', '4']) await service.writeFile('a.hesk', edited(own))
  expect(snapshot.mock.calls).toEqual([[path]])
  expect(warning.mock.calls).toEqual([[expect.stringContaining('"Song" was also changed elsewhere'), 10_000]])
  // Renamed there and back, with an edit in between.
  await service.renameFile('a.hesk', 'b.hesk')
  await service.writeFile('b.hesk', edited('5'))
  await service.renameFile('b.hesk', 'a.hesk')
  await service.writeFile('a.hesk', edited('6'))
  expect(warning).toHaveBeenCalledTimes(1)
  await disk.text(path, JSON.stringify(edited('of another again')))
  await service.renameFile('a.hesk', 'b.hesk')
  await service.writeFile('b.hesk', edited('7'))
  expect(warning).toHaveBeenCalledTimes(2)
})

it('writes nothing into a read-only shared project but pictures beside it', async () => {
  joinProjectPorts({ sharedProjectForPath: (path) => (path === root ? { id: 's1', readOnly: true } : null) })
  await service.openProject(root)
  disk.writes = []
  expect(await service.saveActiveFile('a.hesk', slides(1), 'f')).toBeNull()
  await service.writeFile('a.hesk', slides(1))
  await service.saveManifest()
  await service.writeSettings('x.json', {})
  expect(await service.importAssetBuffer('a.png', new Uint8Array(1))).toBe('')
  await service.writeThumbnail('a.webp', new Uint8Array(1))
  expect(disk.writes).toEqual([expect.stringMatching(/Settings\/SharedPreviews\/s1\/previews\/a\.webp$/)])
})

it('puts no pictures where the folder was before it was renamed or its drive was gone', async () => {
  const { backend: _backend, ...api } = createWebProjectApi(disk)
  const host = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { fs: { ...host.fs, exists: async () => isThere } })
  let isThere = true
  const hosted = new ProjectFileService(api)
  await hosted.openProject(root)
  for (isThere of [true, false]) await hosted.writeThumbnail(`${isThere}.webp`, new Uint8Array(1))
  vi.unstubAllGlobals()
  expect(disk.writes.filter((path) => path.endsWith('.webp'))).toEqual([`${root}/previews/true.webp`])
})

it('works on the place of the open project, wherever that is', async () => {
  const other = new TroubledBackend()
  await other.text('project.hesk', '{"id":"o","name":"Other","type":"project","files":[]}')
  expect(await service.openProject('.', other)).toMatchObject({ id: 'o' })
  disk.writes = []
  await service.writeFile('a.hesk', slides(1))
  const image = new File(['x'], 'My: photo?.jpeg', { type: 'image/jpeg' })
  const first = await service.importImageFileWithHash(image)
  expect(await service.importImageFileWithHash(image, 'again')).toEqual(first)
  expect(disk.writes).toEqual([])
  expect(other.getAllPaths().filter((path) => /^(files|assets)\//.test(path))).toEqual([
    'files/a.hesk',
    'assets/My-photo.jpg',
  ])
})
