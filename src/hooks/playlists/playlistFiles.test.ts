import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { newSectionHeader, newTimedItem } from '../../services/playlists/items.ts'
import type { Playlist, PlaylistItem } from '../../services/playlists/records.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { initialPlaylistFields } from '../editorStore/playlistSlice.ts'
import { useEditorStore } from '../useEditorStore.ts'

const state = useEditorStore.getState
const path = '/w/Playlists/files/Sunday.hesk'
const song = { projectId: 'library', fileId: 'song' }
let disk: FakeHostFiles
let id: string

const stored = () => disk.json<Playlist>(path)
const labels = () => stored().items.map((item) => (item.kind === 'divider' ? item.label : item.ref))
const append = (item: PlaylistItem) =>
  state().mutatePlaylist('/w', id, (playlist) => ({ ...playlist, items: [...playlist.items, item] }))

beforeEach(async () => {
  disk = new FakeHostFiles()
  disk.put('/w/Playlists/project.hesk', { type: 'project', id: 'playlists', files: [] })
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs })
  useEditorStore.setState(initialPlaylistFields())
  ;({ id } = await state().addPlaylist('/w', { name: 'Sunday', playlistType: 'hesk' }))
})
afterEach(() => vi.unstubAllGlobals())

test('playlists of one name get a file each, are found again, and leave no trace when deleted', async () => {
  const twin = await state().addPlaylist('/w', { name: 'Sunday', playlistType: 'propresenter' })
  useEditorStore.setState(initialPlaylistFields())
  await state().refreshPlaylists('/w')
  expect(state().playlists.map((playlist) => playlist.id)).toEqual([id, twin.id])
  await state().deletePlaylistById('/w', id)
  expect(disk.files.has(path)).toBe(false)
  expect(disk.json('/w/Playlists/project.hesk').files).toMatchObject([{ filename: 'Sunday (2).hesk', id: twin.id }])
})

test('changes that overlap all reach the file, over what somebody else wrote', async () => {
  disk.put(path, { ...stored(), items: [newTimedItem('Theirs')], unknown: 1 })
  await Promise.all(['A', 'B', 'C'].map((label) => append(newTimedItem(label))))
  expect(labels()).toEqual(['Theirs', 'A', 'B', 'C'])
  expect(stored()).toMatchObject({ unknown: 1 })
})

test('a change takes fields away but never the identity', async () => {
  const { createdAt } = stored()
  await state().updatePlaylistById('/w', id, { serviceStart: '10:00' })
  await state().mutatePlaylist('/w', id, ({ serviceStart: _start, ...rest }) => ({ ...rest, id: 'x', createdAt: '' }))
  expect(stored()).toMatchObject({ id, createdAt })
  expect(stored()).not.toHaveProperty('serviceStart')
})

test('a half-written file is neither replaced nor dropped from the list', async () => {
  disk.put(path, '{"id":')
  await expect(append(newTimedItem())).rejects.toThrow()
  await state().refreshPlaylists('/w')
  expect(state().playlists).toHaveLength(1)
  expect(new TextDecoder().decode(disk.files.get(path)!.bytes)).toBe('{"id":')
})

test('undo reaches back to the opening of the overlay, and a failed write costs no step', async () => {
  await append(newTimedItem('Before'))
  await state().openPlaylistOverlay({ playlistId: id, libraryPath: '/w' })
  await append(newTimedItem('A'))
  await append(newTimedItem('B'))
  disk.changesLeft = 0
  await expect(state().undoPlaylistOverlay('/w')).rejects.toThrow()
  disk.changesLeft = Infinity
  expect(await Promise.all([1, 2, 3].map(() => state().undoPlaylistOverlay('/w')))).toEqual([true, true, false])
  expect(labels()).toEqual(['Before'])
  await state().redoPlaylistOverlay('/w')
  expect(state().openPlaylistFile?.items).toHaveLength(2)
  await append(newTimedItem('C'))
  expect(await state().redoPlaylistOverlay('/w')).toBe(false)
})

test('a row chosen while its playlist is still read stays chosen', async () => {
  const { readFile } = disk.fs
  vi.spyOn(disk.fs, 'readFile').mockImplementation((file) => {
    state().selectItem('row')
    return readFile(file)
  })
  await state().openPlaylistOverlay({ playlistId: id, libraryPath: '/w' })
  expect(state().selectedItemId).toBe('row')
})

test('undo and redo leave alone what another window or computer changed since', async () => {
  const rows = ['A', 'B', 'C'].map((label) => newTimedItem(label))
  await state().setPlaylistItems('/w', id, rows)
  await state().openPlaylistOverlay({ playlistId: id, libraryPath: '/w' })
  await state().mutatePlaylist('/w', id, ({ items, ...playlist }) => ({ ...playlist, items: items.slice(1) }))
  await append(newTimedItem('Mine'))
  const [b, c, mine] = stored().items
  disk.put(path, { ...stored(), items: [b, newTimedItem('Theirs'), { ...c, lengthSec: 90 }, mine] })
  for (const [step, expected] of [
    ['undo', ['B', 'Theirs', 'C']],
    ['undo', ['A', 'B', 'Theirs', 'C']],
    ['redo', ['B', 'Theirs', 'C']],
    ['redo', ['B', 'Theirs', 'C', 'Mine']],
  ] as const) {
    await state()[`${step}PlaylistOverlay`]('/w')
    expect(labels()).toEqual(expected)
  }
  expect(stored().items[2]).toMatchObject({ lengthSec: 90 })
})

test('a header takes a presentation in its place; a row that has one needs an answer first', async () => {
  const header = { ...newSectionHeader('Sermon'), pcoItemId: '7', lengthSec: 60 }
  await append(header)
  const attach = (fileId: string, resolution?: 'replace' | 'insert-after') =>
    state().attachHandoffPresentationToPlaylistItem('/w', id, header.id, { ...song, fileId }, resolution)
  expect(await attach('first')).toEqual({ ok: true })
  expect(stored().items).toMatchObject([{ id: header.id, lengthSec: 60, pcoOrigin: { itemId: '7', keyAtImport: '' } }])
  expect(await attach('second')).toEqual({ ok: false, reason: 'needs-resolution', existingTitle: 'Sermon' })
  await attach('third', 'insert-after')
  await attach('fourth', 'replace')
  expect(labels()).toMatchObject([{ fileId: 'fourth' }, { fileId: 'third' }])
  expect(await state().attachHandoffPresentationToPlaylistItem('/w', id, 'gone', song)).toMatchObject({ ok: false })
})
