import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { restoreVersionAndReload, versionedPathOf } from './restoreVersion.ts'
import {
  canvas,
  fileOnDisk,
  forgetEverything,
  getState,
  openProject,
  storedFile,
  type,
  wordsOf,
} from './savingFixture.ts'
import { savingPorts } from './savingPorts.ts'

let disk: TroubledBackend
beforeEach(async () => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  await openProject(disk, [storedFile('a', { a1: 'old' }), storedFile('b', { b1: 'b' })])
  await getState().setActiveFile('a')
  type('new')
  await getState().flushAutoSaveNow()
})
afterEach(() => {
  forgetEverything()
  vi.restoreAllMocks()
})

it.each([true, false])(
  'restores a file for good, and keeps the latest edits as a version (active: %s)',
  async (isActive) => {
    const path = versionedPathOf('a')!
    const [version] = await fileVersions.list(path)
    type('newest')
    if (!isActive) await getState().setActiveFile('b')
    await restoreVersionAndReload(path, version!.id, 'a')
    if (!isActive) await getState().setActiveFile('a')
    expect(getState().layers.map((layer) => layer.text?.content)).toEqual(['old'])
    getState().undo()
    type('after')
    await getState().flushAutoSaveNow()
    expect(wordsOf(await fileOnDisk(disk, 'a'))).toEqual({ a1: 'after' })
    const kept = await Promise.all((await fileVersions.list(path)).map(({ path: at }) => fileVersions.read(at)))
    expect(kept.map((file) => wordsOf(file as never).a1)).toContain('newest')
  },
)

it('brings back nothing that the file got after the version, but its name', async () => {
  getState().renameFile('a', 'Renamed')
  await getState().flushAutoSaveNow()
  const path = versionedPathOf('a')!
  const [version] = await fileVersions.list(path)
  getState().setFileArrangements('a', [{ id: 'later', name: 'Later', groupIds: [] } as never])
  getState().setFileThemeId('a', 'later')
  await getState().flushAutoSaveNow()
  expect(await fileOnDisk(disk, 'Renamed')).toMatchObject({ themeId: 'later', arrangements: [{ id: 'later' }] })
  await restoreVersionAndReload(path, version!.id, 'a')
  type('after')
  await getState().flushAutoSaveNow()
  const { name, themeId, arrangements } = await fileOnDisk(disk, 'Renamed')
  expect([name, themeId, arrangements]).toEqual(['Renamed', undefined, undefined])
})

it('shows the restored slides in the console too', async () => {
  const path = versionedPathOf('a')!
  const [version] = await fileVersions.list(path)
  const refresh = vi.spyOn(savingPorts.presenting, 'refreshFromSavedFile')
  await restoreVersionAndReload(path, version!.id, 'a')
  await getState().flushAutoSaveNow()
  expect(refresh.mock.calls.map(([id, content]) => [id, wordsOf(content)])).toEqual([['a', { a1: 'old' }]])
})

it('restores nothing while the latest edits are on no disk', async () => {
  const path = versionedPathOf('a')!
  const [version] = await fileVersions.list(path)
  type('precious')
  disk.failingWrites = [/\/\.?a\.hesk/]
  await expect(restoreVersionAndReload(path, version!.id, 'a')).rejects.toThrow('could not be saved')
  expect(getState().layers[0]?.text?.content).toBe('precious')
})

it('shows a restored document again, beside which its presentation is the open file', async () => {
  const id = getState().addFile('Sermon', 'document', canvas)
  const content = () => getState().documents.find((document) => document.id === id)?.content
  await getState().flushAutoSaveNow()
  const [empty, typed] = [content(), { type: 'doc', content: [{ type: 'heading' }] }]
  getState().updateDocumentMetadata(id, { content: typed, updatedAt: Date.now() })
  await getState().flushAutoSaveNow()
  getState().renameFile(id, 'Easter')
  await getState().setActiveFile('b', { keepEditorMode: true })
  await getState().flushAutoSaveNow()
  const path = versionedPathOf(id)!
  const version = (await fileVersions.list(path)).at(-1)
  await restoreVersionAndReload(path, version!.id, id)
  expect([getState().activeDocumentId, content()]).toEqual([id, empty])
  expect(getState().documents.map((document) => document.name)).toEqual(['Easter'])
})
