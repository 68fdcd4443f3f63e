/*
 * Checks what a started library answers when asked for songs, files and media. Before each test a
 * fixture workspace gets one project with five files and a downloaded pack that repeats the file
 * id "a", and a library is started on it. The tests then put further files on the fixture's disk
 * where they need them and compare the answers. The table at the end tests the title comparison by
 * itself.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLibraryFixture, presentation } from './libraryFixture.ts'
import type { LibraryService } from './LibraryService.ts'
import { isSongTitled } from './songTitles.ts'

let world: ReturnType<typeof createLibraryFixture>
let library: LibraryService
/**
 * Without a key the file still has a song part, so it counts as a song.
 */
const song = (id: string, name: string, key?: string) => presentation(id, { name, song: { key } })

beforeEach(async () => {
  world = createLibraryFixture()
  world.putProject('/w/Library', 'library', {
    a: song('a', 'Grace Alone', 'G'),
    b: song('b', ' amazing grace ', 'a'),
    c: song('c', 'Grace'),
    d: presentation('d', { name: 'Grace talk' }),
    e: { id: 'e', name: 'Notes', type: 'document' },
  })
  // Both this pack and the project hold a file "a", so a list must show one of them while a lookup
  // through the pack must still reach the pack's own.
  world.disk.put('/w/Downloads/pack/project.hesk', { type: 'project', id: 'pack', role: 'download', pack: true })
  world.disk.put('/w/Downloads/pack/files/a.hesk', song('a', 'Grace Alone (pack)', 'G'))
  library = await world.start()
})
afterEach(async () => {
  await library.shutdown()
  vi.unstubAllGlobals()
})

it('finds songs by title, nearest first, and by their key', () => {
  const found = (title: string, key?: string) =>
    library.findSongMatch({ title, key }).map(({ match, keyMatches }) => `${match.id}${keyMatches ? '!' : ''}`)
  // The query becomes "grace": "c" equals it, "a" begins with it, and "b" only contains it. The
  // key "A" fits the "a" of the last one.
  expect(found(' GRACE', 'A')).toEqual(['c', 'a', 'b!'])
  // No name contains this longer title, so the match comes from the second pass, which compares
  // normalized titles.
  expect(found('Amazing Grace (My Chains Are Gone)')).toEqual(['b'])
  // An empty title is the beginning of every name, which leaves the three songs and neither the
  // talk nor the document.
  expect(found('')).toHaveLength(3)
  expect(library.listSongs({ title: 'álone', key: 'G' }).map(({ name }) => name)).toEqual(['Grace Alone'])
  expect(library.listDocuments().map(({ id }) => id)).toEqual(['e'])
})

it('finds a file by its own id when the project named is gone', () => {
  // The strict lookup gives up with the project, the lenient one goes on with the file id alone.
  expect(library.resolveReference({ projectId: 'gone', fileId: 'd' })).toBeNull()
  expect(library.resolveFileRef({ projectId: 'gone', fileId: 'd' })?.filePath).toBe('/w/Library/files/d.hesk')
  expect(library.resolveFileRef({ projectId: 'pack', fileId: 'a' })?.meta.name).toBe('Grace Alone (pack)')
  expect(library.resolveFileRef({ fileId: '' })).toBeNull()
})

it('lists media of projects and clips of packs, downloaded or not', async () => {
  world.disk.put('/w/Library/media/Sky.JPG', 'picture')
  world.disk.put('/w/Library/media/notes.txt', 'text')
  const renditions = { hd: { path: 'media/hd.mp4', size: 5 }, '4k': { path: 'media/4k.mp4', size: 9 } }
  world.disk.put('/w/Downloads/pack/media/hd.mp4', 'video')
  // These 4 bytes are fewer than the 9 that the clip states, so this rendition must not count as
  // local. The 5 bytes of the other one are complete.
  world.disk.put('/w/Downloads/pack/media/4k.mp4', 'half')
  world.disk.put('/w/Downloads/pack/files/clip.hesk', { type: 'clip', clipMeta: { renditions } })
  world.disk.put('/w/Downloads/pack/files/still.hesk', { type: 'clip', name: 'Still', clipMeta: { kind: 'still' } })
  const media = await library.listMedia()
  expect(media.map(({ id, kind, filename }) => [id, kind, filename])).toEqual([
    ['library/media/Sky.JPG', 'image', 'Sky.JPG'],
    ['pack/files/clip.hesk', 'motion', 'clip'],
    ['pack/files/still.hesk', 'image', 'Still'],
  ])
  expect(media[1]).toMatchObject({ renditions: { hd: { local: true }, '4k': { local: false } }, size: 5 })
  expect(await library.listMedia({ projectId: 'pack', kind: 'image' })).toHaveLength(1)
})

// An empty title is no song's title, while a title that stands wholly in brackets still equals
// itself.
it.each([
  ['Forever (Live) [G]', 'forever', true],
  ['012 Forever - Evening', 'Forever', true],
  ['Hymn 3: O come, all ye faithful', 'O Come All Ye Faithful', true],
  ['Forever Reign', 'Forever', false],
  ['This Is Amazing Grace', 'Amazing Grace', false],
  ['Forever (Live)', '', false],
  ['(Forever)', '(Forever)', true],
])('tells whether "%s" is the song "%s"', (name, title, isSame) => expect(isSongTitled(name, title)).toBe(isSame))
