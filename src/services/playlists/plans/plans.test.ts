/*
 * Tests the sync to Planning Center, the pull from it, the changes since a last look and the steps
 * of Planning Center Live against a loopback server that records its calls. Before each test a new
 * server starts, the plan is fetched from it and imported as rows, so plan and playlist agree at
 * first. The plan holds a, b, c and d in that order, of which b and c are songs.
 */
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { makerSettings } from '../../app/makerServices.ts'
import { writeSecret } from '../../app/secrets.ts'
import { restoredPlanningCenter, type PlanItem } from '../../planningCenter/index.ts'
import { resource, startLoopback, sundayPlanPath, sundayRoutes } from '../../planningCenter/loopbackPlanningCenter.ts'
import type { LibraryFileEntry } from '../../projectFolder/library/libraryEntries.ts'
import { getLibraryService } from '../../projectFolder/library/LibraryService.ts'
import { attachRef, copyOfItem, detachRef, moveListItem, newTimedItem, planItemIdOf } from '../items.ts'
import type { Playlist, PlaylistItem, PresentationItem } from '../records.ts'
import { playlistItemCardMeta } from '../cardMeta.ts'
import { advancePcoLiveToItem } from './pcoLive.ts'
import { changesSince } from './planLooks.ts'
import { comparePlanSongs, hasPullChanges, withPlanPulled } from './planPull.ts'
import { attachChosen, linkedPlanItemIds, rowsOfPlan } from './planRows.ts'
import { applyPlanSync, diffPlaylistAgainstPlan, hasChanges, withSyncRecorded } from './planSync.ts'

const pcoLink = { serviceTypeId: '1', serviceTypeName: '', planId: '10', planName: '', lastSyncedAt: 0 }
let server: Awaited<ReturnType<typeof startLoopback>>
let plan: PlanItem[]
let rows: PlaylistItem[]
/**
 * The synced ids come from the imported rows, whatever items are passed, so a row left out is
 * still on record as synced.
 */
const playlistOf = (items: PlaylistItem[]) =>
  ({ items, pcoLink: { ...pcoLink, syncedItemIds: linkedPlanItemIds(rows) } }) as Playlist
const requests = () => server.calls.map(({ route }) => route.replace(sundayPlanPath, ''))

beforeEach(async () => {
  server = await startLoopback(sundayRoutes())
  makerSettings.HESK_PCO_API_ADDRESS = server.address
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, secrets: { read: async () => ({}), write() {} } })
  await writeSecret('pco', { access_token: 'token', user: { id: '1', name: 'Ann' } })
  plan = (await (await restoredPlanningCenter()).getPlanDetails('10', '1')).items
  rows = rowsOfPlan(plan).items
  // Fetching the plan left calls of its own; after this the list holds only what the test itself
  // causes.
  server.calls.length = 0
})
afterEach(() => server.close())

describe('a sync', () => {
  const diffOf = (items: PlaylistItem[], planItems = plan) =>
    diffPlaylistAgainstPlan(planItems, items, linkedPlanItemIds(rows))
  // Runs after the outer setup, on the server started there. Of the items, d gets a route for
  // changes and a does not, which the failure test relies on for its 404.
  beforeEach(() => {
    server.routes[`POST ${sundayPlanPath}/items`] = { data: { id: 'new' } }
    server.routes[`POST ${sundayPlanPath}/item_reorder`] = {}
    server.routes[`PATCH ${sundayPlanPath}/items/d`] = {}
  })
  const order = () => server.calls.at(-1)!.body.data!.attributes!['sequence']

  test('of a playlist as it was imported has nothing to do', () => expect(hasChanges(diffOf(rows))).toBe(false))

  test('adds, changes, deletes and orders, and leaves alone what others added', async () => {
    const theirs = { id: 'x', title: 'Baptism', itemType: 'item', sequence: 0 }
    // The rows become a, Prayer, d, b: c is dropped, and d loses its note and gets 30 seconds. x
    // was never linked here, so it goes to place 5 although its sequence is 0.
    const items = [rows[0]!, newTimedItem('Prayer'), { ...rows[3]!, note: '', lengthSec: 30 }, rows[1]!]
    const diff = diffOf(items, [theirs, ...plan])
    const outcome = await applyPlanSync(pcoLink, diff)
    expect(requests()).toEqual([
      'POST /items',
      'PATCH /items/d',
      'PATCH /items/d',
      'DELETE /items/c',
      'POST /item_reorder',
    ])
    // The first change to d is the note, sent as an empty text so that the plan's is cleared.
    expect(server.calls[1]!.body.data!.attributes).toEqual({ description: '' })
    expect(order()).toEqual(['a', 'new', 'd', 'b', 'x'])
    expect(withSyncRecorded(playlistOf(items), diff, outcome).pcoLink!.syncedItemIds).toEqual(['a', 'new', 'd', 'b'])
  })

  test('adds a copied song as that song, which a pull before it leaves alone', () => {
    const copied = playlistOf([...rows, copyOfItem(rows[1]!)])
    expect(hasPullChanges(comparePlanSongs(plan, copied.items))).toBe(false)
    // The four imported rows take places 1 to 4, so the copy is created at 5. It carries the song
    // id of b, while b itself stays linked to the row that was copied.
    const { creates, removes } = diffOf(withPlanPulled(copied, plan).items)
    expect([creates, removes]).toMatchObject([[{ itemType: 'song', songId: plan[1]!.song!.id, sequence: 5 }], []])
  })

  test('deletes nothing after a failure, and still can the next time', async () => {
    // Renames a and drops c. The rename fails, so c is not deleted, yet it still has to be named
    // in the order and goes last.
    const items = [{ ...rows[0]!, label: 'Songs' }, rows[1]!, rows[3]!]
    const diff = diffOf(items)
    const outcome = await applyPlanSync(pcoLink, diff)
    expect(outcome.errors).toEqual([
      'Couldn\'t rename "Worship": Failed to update plan item (404)',
      expect.stringContaining('Skipped removing 1 item(s)'),
    ])
    expect(order()).toEqual(['a', 'b', 'd', 'c'])
    // c is still on record, so the next comparison offers its deletion again.
    const { syncedItemIds } = withSyncRecorded(playlistOf(items), diff, outcome).pcoLink!
    expect(diffPlaylistAgainstPlan(plan, items, syncedItemIds).removes).toMatchObject([{ pcoItemId: 'c' }])
  })
})

describe('a pull', () => {
  test('brings new songs to their places and keeps what was made here', () => {
    const sermon = attachRef(rows[3]!, { source: 'hesk', projectId: 'library', fileId: 'talk' })
    // Here b has its own note, an unlinked row stands before d, and d has a presentation. The plan
    // below has lost c and gained e in front of b.
    const playlist = playlistOf([rows[0]!, { ...rows[1]!, note: 'Mine' }, rows[2]!, newTimedItem(), sermon])
    const added = { ...plan[2]!, id: 'e' }
    const now = [plan[0]!, added, { ...plan[1]!, keyName: 'A', length: 300 }, plan[3]!]
    const { items } = withPlanPulled(playlist, now)
    expect(items.map(planItemIdOf)).toEqual(['a', 'e', 'b', undefined, 'd'])
    expect(items[2]).toMatchObject({ note: 'Mine', lengthSec: 300, pcoOrigin: { keyAtImport: 'A' } })
    expect(hasPullChanges(comparePlanSongs(now, items))).toBe(false)
  })
  test('plays a song of the library in the key of the plan', () => {
    const library = getLibraryService()
    const match = { id: 'grace', name: 'Amazing Grace - Live', projectId: 'songs', song: { key: 'D' } }
    // This title merely contains the song's and comes first in the results, so simply taking the
    // first result would fail the test.
    const other = { ...match, id: 'other', name: 'This Is Amazing Grace' }
    const found = [other, match].map((one) => ({ match: one as LibraryFileEntry, keyMatches: false }))
    vi.spyOn(library, 'findSongMatch').mockReturnValue(found)
    vi.spyOn(library, 'resolveFileRef').mockReturnValue({ meta: match } as never)
    const { items } = rowsOfPlan([plan[1]!])
    const pulled = withPlanPulled(playlistOf(items), [{ ...plan[1]!, keyName: 'E' }]).items
    const missing = { ...items[0], transpose: undefined } as PresentationItem
    const chosen = [attachChosen(missing, { source: 'hesk', projectId: 'songs', fileId: 'grace' }, 'Grace')]
    // D to G is 5 semitones up, D to E is 2. The chosen row starts without a transpose, so its 5
    // has to come from keyAtImport.
    const keys = [items, pulled, chosen].map(([row]) => [
      (row as PresentationItem).transpose,
      playlistItemCardMeta(row!).keyLabel,
    ])
    // Restored before the expectations, so that a failing one leaves no fake library to later
    // tests.
    vi.restoreAllMocks()
    expect(items[0]).toMatchObject({ ref: { fileId: 'grace' } })
    expect(keys).toEqual([
      [5, 'G'],
      [2, 'E'],
      [5, 'G'],
    ])
  })
  test('brings the songs that were still to be chosen, and those that took the place of others', () => {
    // Without its song, b is imported as a divider labelled "Song 1" that keeps the plan item's
    // id.
    const { song: _none, ...open } = { ...plan[1]!, title: 'Song 1' }
    const before = rowsOfPlan([plan[0]!, open, plan[2]!, plan[3]!]).items
    const now = [plan[0]!, plan[1]!, { ...plan[2]!, song: { id: '7', title: 'Be Thou My Vision' } }, plan[3]!]
    expect(diffPlaylistAgainstPlan(now, before).retitles).toEqual([])
    expect(comparePlanSongs(now, before).removed.map(({ title }) => title)).toEqual(['Song 1', 'Holy Holy Holy'])
    const { items } = withPlanPulled(playlistOf(before), now)
    const titles = items.map((item) => (item.kind === 'item' ? item.titleCache : item.label))
    expect(titles).toEqual(['Worship', 'Amazing Grace', 'Be Thou My Vision', 'Welcome'])
    expect(hasPullChanges(comparePlanSongs(now, items))).toBe(false)
    // A row that gave up its presentation still counts as the planned song, so a pull would not
    // bring it again.
    const detached = detachRef(items[1] as PresentationItem, 'Amazing Grace - Live')
    expect(hasPullChanges(comparePlanSongs(now, items.with(1, detached)))).toBe(false)
  })
  test('of the same songs in another order only orders them', () => {
    // Gives a, c, d, b. The pull puts the songs in the plan's order within the places that songs
    // hold, second and fourth, so d stays third.
    const moved = moveListItem(rows, 1, 3)
    expect(comparePlanSongs(plan, moved)).toMatchObject({ reordered: true, added: [], removed: [], notesChanged: [] })
    expect(withPlanPulled(playlistOf(moved), plan).items.map(planItemIdOf)).toEqual(['a', 'b', 'd', 'c'])
  })
})

test('since the last look, no length and a length of 0 are the same', () => {
  const items = [
    { pcoItemId: 'a', title: 'Worship' },
    { pcoItemId: 'z', title: 'Gone' },
    { pcoItemId: 'd', title: 'Hello', lengthSec: 90 },
  ]
  // a has a length of 0 and an empty description now and had neither before, so it is not listed.
  // Removed items come after those of the plan.
  expect(
    changesSince({ lookedAt: 0, items }, [{ ...plan[0]!, length: 0, description: '' }, plan[1]!, plan[3]!]),
  ).toEqual([
    { pcoItemId: 'b', title: 'Grace', kind: 'added' },
    { pcoItemId: 'd', title: 'Welcome', kind: 'changed', changedFields: ['title', 'notes'] },
    { pcoItemId: 'z', title: 'Gone', kind: 'removed' },
  ])
})

// With nothing current, control is taken first, then one step leads to a and one more to b. A
// target that is not in the plan causes no step.
test.each([
  [null, 'b', ['toggle_control', 'go_to_next_item', 'go_to_next_item']],
  ['c', 'b', ['go_to_previous_item']],
  ['b', 'b', []],
  ['a', 'unknown', []],
])('Planning Center Live goes from %s to %s', async (current, targetPcoItemId, steps) => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  // The sequences are 0, 2 and 4, so steps have to be counted by items and not by the difference
  // in sequence.
  server.routes[`GET ${sundayPlanPath}/live`] = {
    data: { id: '10', links: { controller: current && 'somebody' } },
    included: [
      ...['a', 'b', 'c'].map((id, index) => resource('Item', id, { sequence: index * 2 })),
      ...(current ? [resource('ItemTime', '1', {}, { item: { id: current } })] : []),
    ],
  }
  for (const step of steps) server.routes[`POST ${sundayPlanPath}/live/${step}`] = {}
  await advancePcoLiveToItem({ ...pcoLink, targetPcoItemId })
  expect(requests().slice(1)).toEqual(steps.map((step) => `POST /live/${step}`))
})
