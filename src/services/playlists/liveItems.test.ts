import { expect, it } from 'vitest'
import { livePlaylistItemLoadKey, statusOfItem, toLivePlaylistItem } from './liveItems.ts'
import type { Playlist, PlaylistItem } from './records.ts'

const song = (more: object = {}) =>
  ({ kind: 'item', id: 'p1', ref: { source: 'hesk', projectId: 'a', fileId: 'f' }, ...more }) as PlaylistItem

it('asks for other slides when the arrangement changes, not when the key does', () => {
  const keyOf = (item: PlaylistItem) => livePlaylistItemLoadKey('p1', [toLivePlaylistItem(item)]).key
  expect(keyOf(song({ transpose: 2 }))).toBe(keyOf(song()))
  expect(
    keyOf({ ...song(), ref: { source: 'hesk', projectId: 'a', fileId: 'f', arrangement: 'Short' } } as never),
  ).toBe('p1|a|f|Short')
  expect(keyOf(song({ ref: undefined }))).toBe('p1|empty')
  expect(livePlaylistItemLoadKey(null, []).key).toBe('none')
})

it.each([
  [song({ transpose: 2 }), 'broken'],
  [song({ ref: { source: 'pp', uuid: 'u' }, transpose: 2 }), 'transposed'],
  [song({ ref: { source: 'pp', uuid: 'u' }, pcoOrigin: { itemId: 'i', keyAtImport: '' } }), 'auto-generated'],
  [song({ ref: { source: 'pp', uuid: 'u' } }), 'linked'],
])('tells the state of a row (%#)', (item, status) => {
  const createdAt = '2026-01-01T00:00:00.000Z'
  const playlist = { items: [item], createdAt, pcoLink: { lastSyncedAt: Date.parse(createdAt) + 5000 } }
  expect(statusOfItem(playlist as unknown as Playlist, 'p1')).toBe(status)
})
