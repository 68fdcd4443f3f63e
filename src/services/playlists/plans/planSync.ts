/*
 * Brings a Planning Center plan into line with a playlist in three steps that depend on each
 * other. Comparing plan items with rows gives a diff; sending the diff makes one request at a time
 * and gathers new ids, deleted ids and error sentences in an outcome; recording both links the new
 * rows and stores which plan items count as synced. The next comparison needs that stored list to
 * tell a row dropped here from an item added in Planning Center.
 */
import { errorText } from '../../app/errorText.ts'
import { getPlanningCenter } from '../../planningCenter/index.ts'
import type { NewPlanItem, PlanItem } from '../../planningCenter/records.ts'
import { planItemIdOf } from '../items.ts'
import { savedPlaylistItemTitle } from '../libraryFiles.ts'
import type { PcoLink, Playlist, PlaylistItem } from '../records.ts'
import { isPlanSong, linkedPlanItemIds } from './planRows.ts'

type Named = { pcoItemId: string; title: string }
export interface PlanSyncDiff {
  creates: (NewPlanItem & { playlistItemId: string })[]
  retitles: { pcoItemId: string; oldTitle: string; newTitle: string }[]
  relengths: (Named & { oldSec: number; newSec: number })[]
  renotes: (Named & { newNote: string })[]
  resequences: (Named & { oldSequence: number; newSequence: number })[]
  /** Added in Planning Center: kept, and moved behind the playlist's items. */
  pcoOnly: Named[]
  /** Linked at the last sync, and no longer in the playlist. */
  removes: Named[]
  /**
   * The whole plan as it should be, first to last. A row without a plan item stands here by its
   * own id until its creation returns one.
   */
  desiredOrder: ({ pcoItemId: string } | { playlistItemId: string })[]
}
export interface PlanSyncOutcome {
  /** New plan items by row. */
  created: Map<string, string>
  removedIds: string[]
  errors: string[]
}

function createFor(item: PlaylistItem, sequence: number): PlanSyncDiff['creates'][number] {
  const songId = item.kind === 'item' ? item.pcoOrigin?.songId : undefined
  const isHeader = item.kind === 'divider' && item.role !== 'item'
  return {
    playlistItemId: item.id,
    title: savedPlaylistItemTitle(item),
    itemType: songId ? 'song' : isHeader ? 'header' : 'item',
    sequence,
    ...(songId && { songId }),
    ...(item.lengthSec && { lengthSec: item.lengthSec }),
    ...(item.note && { description: item.note }),
  }
}

/**
 * push returns the new length, so places count from 1: an item with sequence 4 that becomes the
 * third entry is noted as 4 to 3. A missing sequence becomes -1, which equals no place, so that
 * item is noted too.
 */
function takePlace(diff: PlanSyncDiff, { id: pcoItemId, title, sequence = -1 }: PlanItem): void {
  const newSequence = diff.desiredOrder.push({ pcoItemId })
  if (sequence !== newSequence) diff.resequences.push({ pcoItemId, title, oldSequence: sequence, newSequence })
}

/**
 * Undefined in a row means that the playlist says nothing about it, and the plan keeps its own
 * length or note. An empty note is a value and clears the plan's.
 */
function compareFields(diff: PlanSyncDiff, item: PlaylistItem, planned: PlanItem): void {
  const { id: pcoItemId, title, length: oldSec = 0, description: oldNote = '' } = planned
  const { lengthSec: newSec, note: newNote } = item
  // A song has its own title, also where the playlist still says "Song 1".
  if (item.kind === 'divider' && item.label !== title && !isPlanSong(planned))
    diff.retitles.push({ pcoItemId, oldTitle: title, newTitle: item.label })
  if (newSec !== undefined && newSec !== oldSec) diff.relengths.push({ pcoItemId, title, oldSec, newSec })
  if (newNote !== undefined && newNote !== oldNote) diff.renotes.push({ pcoItemId, title, newNote })
}

/** What has to happen to the plan so that it is as the playlist. */
export function diffPlaylistAgainstPlan(
  planItems: readonly PlanItem[],
  items: readonly PlaylistItem[],
  syncedItemIds: readonly string[] = [],
): PlanSyncDiff {
  const changes = { creates: [], retitles: [], relengths: [], renotes: [], resequences: [], removes: [] }
  const diff: PlanSyncDiff = { ...changes, pcoOnly: [], desiredOrder: [] }
  // The plan items that no row has claimed yet. Claiming takes an item out, so a second row with
  // the same plan item id finds nothing and becomes a new item, and what is left after the loop
  // has no row.
  const unlinked = new Map(planItems.map((item) => [item.id, item]))
  for (const item of items) {
    const planned = unlinked.get(planItemIdOf(item) ?? '')
    if (!planned) {
      diff.creates.push(createFor(item, diff.desiredOrder.push({ playlistItemId: item.id })))
      continue
    }
    unlinked.delete(planned.id)
    compareFields(diff, item, planned)
    takePlace(diff, planned)
  }
  // The rest keeps its own order, behind all rows. Items to be removed get no place, so those
  // after them move up. Without synced ids nothing is removed.
  for (const planned of [...unlinked.values()].sort((a, b) => (a.sequence ?? 0) - (b.sequence ?? 0))) {
    const isRemoved = syncedItemIds.includes(planned.id)
    diff[isRemoved ? 'removes' : 'pcoOnly'].push({ pcoItemId: planned.id, title: planned.title })
    if (!isRemoved) takePlace(diff, planned)
  }
  return diff
}

/**
 * pcoOnly alone is no change: such an item counts only when it has to move, and then resequences
 * holds it.
 */
export const hasChanges = ({ creates, retitles, relengths, renotes, resequences, removes }: PlanSyncDiff): boolean =>
  [creates, retitles, relengths, renotes, resequences, removes].some((list) => list.length > 0)

/** One request after the other. One that fails adds a sentence and the next goes on, but nothing is deleted then. */
export async function applyPlanSync({ serviceTypeId, planId }: PcoLink, diff: PlanSyncDiff): Promise<PlanSyncOutcome> {
  const pco = getPlanningCenter()
  const plan = [serviceTypeId, planId] as const
  const outcome: PlanSyncOutcome = { created: new Map(), removedIds: [], errors: [] }
  const { created, removedIds, errors } = outcome
  // The failure is caught here, so the loops go on after it. The request is already running when
  // it is passed in, which is why each loop awaits before it makes the next.
  const attempt = (what: string, request: Promise<unknown>) =>
    request.catch((error: unknown) => errors.push(`Couldn't ${what}: ${errorText(error, String(error))}`))
  for (const { playlistItemId, ...item } of diff.creates) {
    const adding = pco.createPlanItem(...plan, item).then(({ id }) => created.set(playlistItemId, id))
    await attempt(`add "${item.title}"`, adding)
  }
  for (const { pcoItemId, title, newNote } of diff.renotes)
    await attempt(`update the note on "${title}"`, pco.updatePlanItem(...plan, pcoItemId, { description: newNote }))
  for (const { pcoItemId, oldTitle, newTitle } of diff.retitles)
    await attempt(`rename "${oldTitle}"`, pco.updatePlanItem(...plan, pcoItemId, { title: newTitle }))
  for (const { pcoItemId, title, newSec } of diff.relengths)
    await attempt(`retime "${title}"`, pco.updatePlanItem(...plan, pcoItemId, { lengthSec: newSec }))
  // Decided once, before the first deletion: one that fails does not stop those after it.
  const removes = errors.length ? [] : diff.removes
  if (removes.length < diff.removes.length)
    errors.push(
      `Skipped removing ${diff.removes.length} item(s) from Planning Center — earlier changes failed; re-sync once those are fixed.`,
    )
  for (const { pcoItemId, title } of removes) {
    const removing = pco.deletePlanItem(...plan, pcoItemId).then(() => removedIds.push(pcoItemId))
    await attempt(`remove "${title}"`, removing)
  }
  // Comes last, since the order needs the ids of created items and leaves out the deleted ones.
  if (diff.creates.length || diff.resequences.length)
    await attempt('reorder the plan', pco.reorderPlanItems(...plan, orderAfter(diff, outcome)))
  return outcome
}

const stillToRemove = ({ removes }: PlanSyncDiff, { removedIds }: PlanSyncOutcome) =>
  removes.map(({ pcoItemId }) => pcoItemId).filter((id) => !removedIds.includes(id))

/** Planning Center wants every item of the plan named. */
const orderAfter = (diff: PlanSyncDiff, outcome: PlanSyncOutcome): string[] => [
  ...diff.desiredOrder.flatMap((place) =>
    'pcoItemId' in place ? place.pcoItemId : (outcome.created.get(place.playlistItemId) ?? []),
  ),
  ...stillToRemove(diff, outcome),
]

/**
 * The new id goes over whatever id the origin had, such as the empty one of a copied row, while
 * the empty keyAtImport only fills in where there was no origin.
 */
function linkTo(item: PlaylistItem, itemId: string | undefined): PlaylistItem {
  if (!itemId) return item
  if (item.kind === 'divider') return { ...item, pcoItemId: itemId }
  return { ...item, pcoOrigin: { keyAtImport: '', ...item.pcoOrigin, itemId } }
}

/** What could not be deleted stays listed, so that the next sync tries again. */
export function withSyncRecorded(playlist: Playlist, diff: PlanSyncDiff, outcome: PlanSyncOutcome): Playlist {
  if (!playlist.pcoLink) return playlist
  const items = playlist.items.map((item) => linkTo(item, outcome.created.get(item.id)))
  // Read after linking, so that new items are in it. Items of pcoOnly stay out, which keeps the
  // next sync from deleting them.
  const syncedItemIds = [...linkedPlanItemIds(items), ...stillToRemove(diff, outcome)]
  const now = new Date()
  const pcoLink = { ...playlist.pcoLink, lastSyncedAt: now.getTime(), syncedItemIds }
  return { ...playlist, items, pcoLink, updatedAt: now.toISOString() }
}
