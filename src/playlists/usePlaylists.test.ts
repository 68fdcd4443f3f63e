import { expect, it } from 'vitest'
import { useEditorStore } from '../hooks/useEditorStore.ts'
import type { Playlist } from '../services/playlists/records.ts'
import { fileEntryOf } from '../services/projectFolder/library/libraryEntries.ts'
import { areKnown } from './usePlaylists.ts'

const playlist = (id: string, change: Partial<Playlist> = {}) =>
  ({ id, type: 'playlist', name: id, items: [], updatedAt: '2026-01-04T09:00:00.123Z', ...change }) as Playlist
const listed = (playlists: Playlist[], origin: 'workspace' | 'shared' = 'workspace') =>
  playlists.map((one) => fileEntryOf(one, `/w/${one.id}.hesk`, 'p', { origin })!)

it('takes only what another computer did for news', () => {
  const [a, b] = [playlist('a'), playlist('b')]
  useEditorStore.setState({ playlists: [a, b] })
  expect(areKnown(listed([b, a]))).toBe(true)
  expect(areKnown([...listed([a, b]), ...listed([playlist('c')], 'shared')])).toBe(true)
  const changed = [
    [a],
    [a, b, playlist('c')],
    [a, playlist('b', { name: 'New' })],
    [a, playlist('b', { updatedAt: '2026-01-04T08:00:00.000Z' })],
  ]
  expect(changed.map((playlists) => areKnown(listed(playlists)))).toEqual([false, false, false, false])
})
