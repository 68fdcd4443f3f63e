import type { PlanItem } from '../../planningCenter/records.ts'
import { jsonValuesEqual } from '../../../model/equality.ts'
import { isSongTitled } from '../../projectFolder/library/songTitles.ts'
import { insertAt, planItemIdOf } from '../items.ts'
import { savedPlaylistItemTitle } from '../libraryFiles.ts'
import type { Playlist, PlaylistItem } from '../records.ts'
import { inPlannedKey, isPlanSong, pcoNotesOf, plannedFieldsOf, songRowOf, type PlanSong } from './planRows.ts'

type Row = { itemId: string; title: string }
/** How the songs of a plan differ from the rows that are linked to it. */
export interface PlanPull {
  added: PlanSong[]
  removed: Row[]
  /** Only told while the same songs are on both sides. */
  reordered: boolean
  keyChanged: (Row & { oldKey: string; newKey: string })[]
  notesChanged: (Row & { planned: PlanSong })[]
}

/** A note or length that only the playlist has stays. */
const withPlanned = (item: PlaylistItem, planned: PlanSong): PlaylistItem => ({
  ...item,
  pcoNotes: pcoNotesOf(planned),
  ...plannedFieldsOf(planned),
})
const notesOf = ({ note, lengthSec, pcoNotes = [] }: PlaylistItem) => [note ?? '', lengthSec ?? 0, pcoNotes]

/** The plan had no song there yet, or has another one now. One whose presentation was detached keeps its title. */
function isOfOtherSong(item: PlaylistItem, { title, song }: PlanSong): boolean {
  if (item.kind === 'item') return (item.pcoOrigin?.songId || song.id) !== song.id
  return item.role === 'item' && ![title, song.title].some((name) => isSongTitled(item.label, name))
}

const songRowsIn = (items: readonly PlaylistItem[], songs: readonly PlanSong[]) =>
  items.filter((item) => item.kind === 'item' && songs.some(({ id }) => id === item.pcoOrigin?.itemId))

export function comparePlanSongs(planItems: readonly PlanItem[], items: readonly PlaylistItem[]): PlanPull {
  const songs = planItems.filter(isPlanSong)
  const pull: PlanPull = { added: [], removed: [], reordered: false, keyChanged: [], notesChanged: [] }
  for (const planned of songs) {
    const item = items.find((one) => planItemIdOf(one) === planned.id)
    const isNew = !item || isOfOtherSong(item, planned)
    if (isNew) pull.added.push(planned)
    if (isNew || item.kind !== 'item') continue
    const row = { itemId: item.id, title: planned.song.title }
    const [oldKey, newKey] = [item.pcoOrigin?.keyAtImport, planned.keyName]
    if (oldKey && newKey && oldKey !== newKey) pull.keyChanged.push({ ...row, oldKey, newKey })
    if (!jsonValuesEqual(notesOf(item), notesOf(withPlanned(item, planned))))
      pull.notesChanged.push({ ...row, planned })
  }
  // The sermon's row is linked too, though to no song: it goes only when its item has left the plan.
  const isGone = (item: PlaylistItem) => {
    const planned = planItems.find(({ id }) => id === planItemIdOf(item))
    return planned ? isPlanSong(planned) && isOfOtherSong(item, planned) : item.kind === 'item'
  }
  pull.removed = items
    .filter((item) => planItemIdOf(item) && isGone(item))
    .map((item) => ({ itemId: item.id, title: savedPlaylistItemTitle(item) }))
  const isSameSongs = !pull.added.length && !pull.removed.length
  pull.reordered = isSameSongs && inPlanOrder(items, songs).some((item, index) => item !== items[index])
  return pull
}

export const hasPullChanges = ({ added, removed, reordered, keyChanged, notesChanged }: PlanPull): boolean =>
  reordered || [added, removed, keyChanged, notesChanged].some((list) => list.length > 0)

/** The songs change places among themselves; all other rows stay where they are. */
function inPlanOrder(items: readonly PlaylistItem[], songs: readonly PlanSong[]): PlaylistItem[] {
  const rows = songRowsIn(items, songs)
  const placeOf = (item: PlaylistItem) => songs.findIndex(({ id }) => id === planItemIdOf(item))
  const sorted = rows.toSorted((a, b) => placeOf(a) - placeOf(b))
  return items.map((item) => sorted[rows.indexOf(item)] ?? item)
}

/** Behind the nearest row that stands before it in the plan. */
function withSongAdded(items: PlaylistItem[], song: PlanSong, planItems: readonly PlanItem[]): PlaylistItem[] {
  const places = planItems
    .slice(0, planItems.indexOf(song))
    .map(({ id }) => items.findIndex((item) => planItemIdOf(item) === id))
  return insertAt(items, (places.findLast((index) => index >= 0) ?? -1) + 1, songRowOf(song).row)
}

export function withPlanPulled(playlist: Playlist, planItems: readonly PlanItem[]): Playlist {
  const { pcoLink } = playlist
  if (!pcoLink) return playlist
  const pull = comparePlanSongs(planItems, playlist.items)
  const change = (item: PlaylistItem): PlaylistItem => {
    const isOf = ({ itemId }: Row) => itemId === item.id
    const [notes, key] = [pull.notesChanged.find(isOf), pull.keyChanged.find(isOf)]
    const noted = notes ? withPlanned(item, notes.planned) : item
    if (!key || noted.kind !== 'item') return noted
    return inPlannedKey({ ...noted, pcoOrigin: { ...noted.pcoOrigin!, keyAtImport: key.newKey } }, key.newKey)
  }
  const kept = playlist.items.filter(({ id }) => !pull.removed.some(({ itemId }) => itemId === id)).map(change)
  const ordered = pull.reordered ? inPlanOrder(kept, planItems.filter(isPlanSong)) : kept
  const items = pull.added.reduce((rows, song) => withSongAdded(rows, song, planItems), ordered)
  const syncedItemIds = [...new Set([...(pcoLink.syncedItemIds ?? []), ...pull.added.map(({ id }) => id)])]
  return { ...playlist, items, pcoLink: { ...pcoLink, lastSyncedAt: Date.now(), syncedItemIds } }
}
