import { parseKey } from '../../../content/songs/keys.ts'
import type { PlanDetails, PlanItem } from '../../planningCenter/records.ts'
import { getLibraryService } from '../../projectFolder/library/LibraryService.ts'
import { isSongTitled } from '../../projectFolder/library/songTitles.ts'
import { generateUuid } from '../../../model/ids.ts'
import { transposeFor } from '../cardMeta.ts'
import { attachRef, planItemIdOf } from '../items.ts'
import { locateItemFile } from '../libraryFiles.ts'
import {
  PENDING_PROJECT_ID,
  type PcoNote,
  type PlaylistItem,
  type PlaylistRef,
  type PresentationItem,
} from '../records.ts'

export type PlanSong = PlanItem & Required<Pick<PlanItem, 'song'>>
export const isPlanSong = (item: PlanItem): item is PlanSong => item.itemType === 'song' && item.song !== undefined

/** Whoever compares with a part of a plan would take the rest for removed. */
export function allItemsOf({ items, hasUnreadItems }: PlanDetails): PlanItem[] {
  if (hasUnreadItems) throw new Error('Planning Center did not send all items of this plan.')
  return items
}

export const pcoNotesOf = ({ itemNotes }: PlanItem): PcoNote[] | undefined =>
  itemNotes?.length ? itemNotes.map(({ category, content }) => ({ category, text: content })) : undefined

export function plannedFieldsOf(item: PlanItem): Pick<PlaylistItem, 'lengthSec' | 'note' | 'pcoNotes'> {
  const pcoNotes = pcoNotesOf(item)
  return {
    ...(item.length && { lengthSec: item.length }),
    ...(item.description && { note: item.description }),
    ...(pcoNotes && { pcoNotes }),
  }
}

export const linkedPlanItemIds = (items: readonly PlaylistItem[]): string[] =>
  items.flatMap((item) => planItemIdOf(item) ?? [])

/** The library's song stays in its own key; the row moves it to the plan's. */
export function inPlannedKey(row: PresentationItem, plannedKey?: string): PresentationItem {
  const written = locateItemFile(row)?.entry.song?.key
  const [from, to] = [parseKey(written), parseKey(plannedKey)]
  // G and Em can be the same chords.
  if (!from || !to || from.isMinor !== to.isMinor) return row
  return { ...row, transpose: transposeFor(written!, plannedKey!) }
}

/** Whichever file of a planned song somebody chooses, it is played in the plan's key. */
export function attachChosen(item: PlaylistItem, ref: PlaylistRef, name?: string): PresentationItem {
  const row = attachRef(item, ref, name)
  return inPlannedKey(row, row.pcoOrigin?.keyAtImport)
}

/** With the library's song of that title, else a placeholder. */
export function songRowOf(item: PlanSong): { row: PresentationItem; keyMatches: boolean } {
  const { song, keyName } = item
  const alike = getLibraryService().findSongMatch({ title: song.title, key: keyName })
  const { match, keyMatches = false } = alike.find((one) => isSongTitled(one.match.name, song.title)) ?? {}
  const keyAtImport = keyName ?? match?.song?.key ?? ''
  const row: PresentationItem = {
    kind: 'item',
    id: generateUuid(),
    ref: { source: 'hesk', projectId: match?.projectId ?? PENDING_PROJECT_ID, fileId: match?.id ?? item.id },
    ...plannedFieldsOf(item),
    titleCache: song.title,
    pcoOrigin: { itemId: item.id, songId: song.id, ccliNumber: song.ccliNumber, keyAtImport },
  }
  return { row: inPlannedKey(row, keyName), keyMatches }
}

/** `linked` counts the songs that the library has in the plan's key. */
export function rowsOfPlan(planItems: readonly PlanItem[]): { items: PlaylistItem[]; linked: number } {
  let linked = 0
  const items = planItems.flatMap((item): PlaylistItem[] => {
    const divider = { kind: 'divider', id: generateUuid(), label: item.title, pcoItemId: item.id } as const
    if (item.itemType === 'header') return [{ ...divider, role: 'header' }]
    if (!isPlanSong(item)) return item.title ? [{ ...divider, role: 'item', ...plannedFieldsOf(item) }] : []
    const { row, keyMatches } = songRowOf(item)
    if (keyMatches) linked++
    return [row]
  })
  return { items, linked }
}
