import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { FakeHostFiles } from '../projectFolder/storage/fakeHostFiles.ts'
import { addUserMediaFolder, listFolderMedia, loadUserMediaFolders, removeUserMediaFolder } from './userMediaFolders.ts'

const list = '/d/Hesk Editor/Settings/mediaFolders.json'
let disk: FakeHostFiles
beforeEach(() => {
  disk = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs, getDocumentsPath: async () => '/d' })
})
afterEach(() => vi.unstubAllGlobals())

it('lists each folder once, loses none that are added together, and never replaces a damaged list', async () => {
  const [first, again, other] = await Promise.all(
    ['/a/Pictures/', '/a/Pictures', '/b'].map((path) => addUserMediaFolder(path)),
  )
  expect([first!.name, again!.id]).toEqual(['Pictures', first!.id])
  await removeUserMediaFolder(first!.id)
  expect(disk.json(list)).toEqual({ version: 1, folders: [other] })
  expect(await loadUserMediaFolders()).toEqual([other])
  disk.put(list, { folders: 'none' })
  await expect(addUserMediaFolder('/c')).rejects.toThrow('is damaged')
  expect(disk.json(list)).toEqual({ folders: 'none' })
})

it.each([
  [false, ['z.MOV']],
  [true, ['z.MOV', 'b.jpg', 'deep.png']],
])('finds pictures and clips, the nearest first, with subfolders: %s', async (recursive, names) => {
  for (const path of ['a/a/deep.png', 'a/b.jpg', 'z.MOV', 'notes.txt', '._z.MOV', '.cache/c.png'])
    disk.put(`/m/${path}`, 'x')
  expect((await listFolderMedia(disk.fs.readdir, '/m/', recursive)).map(({ name }) => name)).toEqual(names)
})
