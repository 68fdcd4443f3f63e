import { beforeAll, beforeEach, expect, onTestFinished, test, vi } from 'vitest'
import { changeRunningItems } from '../../hooks/playlists/runningPlaylist.ts'
import { saveState } from '../../hooks/saving/saveState.ts'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { deckOf, startConsole } from '../../presenting/console/consoleFixture.ts'
import { ovcNextSlide, ovcPrevSlide, ovcRunClear } from '../../presenting/console/index.ts'
import { toastService } from '../../services/app/toastService.ts'
import type { ProjectManifest, StoreFile } from '../../model/records.ts'
import { startLoopback } from '../../services/planningCenter/loopbackPlanningCenter.ts'
import { newSectionHeader, newTimedItem, removeItem, updateItemById } from '../../services/playlists/items.ts'
import type { PlaylistItem } from '../../services/playlists/records.ts'
import { fileVersions } from '../../services/projectFolder/fileVersions.ts'
import { createLibraryFixture } from '../../services/projectFolder/library/libraryFixture.ts'
import { getLibraryService } from '../../services/projectFolder/library/LibraryService.ts'
import { getProjectFileService } from '../../services/projectFolder/project/ProjectFileService.ts'
import { deckLoaded } from './consoleLoader.ts'
import { followRunsheet } from './followRunsheet.ts'
import { ovcSelectNext, ovcSetSelectedItemId, ovcSelectActivePlaylist } from './runsheet.ts'

const state = useEditorStore.getState
const row = (id: string, more = {}): PlaylistItem => ({
  kind: 'item',
  id,
  ref: { source: 'hesk', projectId: 'library', fileId: id },
  ...more,
})
const onAir = (slideId: string) => vi.waitFor(() => expect(state().ovcLiveSlide?.slideId).toBe(slideId), 60_000)
let library: ReturnType<typeof createLibraryFixture>
let host: object

async function run(...items: PlaylistItem[]): Promise<void> {
  await ovcSelectActivePlaylist(
    (await state().addPlaylist('', { name: 'Sunday', playlistType: 'hesk', content: { items } })).id,
  )
  await deckLoaded()
}

beforeAll(async () => {
  library = createLibraryFixture()
  host = globalThis.desktopAPI!
  const decks = ['a', 'b', 'c'].map((id) => [id, deckOf({ [`${id}1`]: {}, [`${id}2`]: {} }, id)] as const)
  library.putProject('/w/Library', 'library', Object.fromEntries(decks))
  await library.start(getLibraryService())
  await followRunsheet()
})
beforeEach(() => {
  startConsole()
  vi.stubGlobal('desktopAPI', { ...host, ...globalThis.desktopAPI })
})

test('selecting shows slides and leaves the air alone; "Next" starts the row, then steps in it', async () => {
  await run(newSectionHeader(), row('a'), { ...newTimedItem(), id: 'prayer' }, newSectionHeader(), row('b'))
  expect([state().ovcActivePresentationFileId, state().ovcLiveSlide]).toEqual(['a', null])
  await ovcNextSlide()
  await onAir('a1')
  ovcSelectNext()
  await ovcNextSlide()
  await expect.poll(() => state().ovcActiveItemId).toBe('prayer')
  expect([state().ovcActivePresentationFile, state().ovcLiveSlide?.slideId]).toEqual([null, 'a1'])
  ovcSelectNext()
  await ovcNextSlide()
  await onAir('b1')
  await ovcNextSlide()
  await onAir('b2')
  expect(state().ovcPresentationTimerTriggerOrder).toEqual(['a', 'prayer', 'b'])
})

test("an arrangement that a row asks for and the file has lost comes back from the file's versions", async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const arrangements = [{ id: 'short', name: 'Short', slideIds: ['c2'] }]
  vi.spyOn(fileVersions, 'list').mockResolvedValueOnce([{ id: 'v1', path: 'v1' }] as never)
  vi.spyOn(fileVersions, 'read').mockResolvedValueOnce({ arrangements } as never)
  await run(row('c', { ref: { source: 'hesk', projectId: 'library', fileId: 'c', arrangement: 'Short' } }))
  expect(state().ovcCurrentPresentationSlides.map(({ id }) => id)).toEqual(['c2'])
})

test('of two quick selections only the second reaches the console, whichever is read first', async () => {
  await run(row('a'), row('b'), row('c'))
  const { readFile } = library.disk.fs
  let release = () => {}
  const slow = vi.spyOn(library.disk.fs, 'readFile').mockImplementation(async (path) => {
    if (path.endsWith('b.hesk')) await new Promise<void>((resolve) => (release = resolve))
    return readFile(path)
  })
  ovcSetSelectedItemId('b')
  ovcSetSelectedItemId('c')
  await deckLoaded()
  release()
  await new Promise((resolve) => setTimeout(resolve))
  slow.mockRestore()
  expect(state().ovcActivePresentationFileId).toBe('c')
})

test('a row that can not be loaded says so, and never plays the slides of the row before', async () => {
  const logged = vi.spyOn(console, 'warn').mockImplementation(() => {})
  const told = vi.spyOn(toastService, 'error')
  await run(row('a'), row('gone', { titleCache: 'Lost song' }))
  ovcSelectNext()
  await ovcNextSlide()
  await deckLoaded()
  expect([state().ovcCurrentPresentationSlides, state().ovcLiveSlide]).toEqual([[], null])
  expect(told.mock.calls[0]![0]).toContain('Lost song')
  expect(logged.mock.calls.join('\n')).toContain('Library has no entry for fileId=gone (ref.projectId=library)')
})

test('of a project that was copied with its ids, the folder that is open plays', async () => {
  const service = getProjectFileService()
  vi.spyOn(service, 'projectPath', 'get').mockReturnValue('/w/Projects/Library copy')
  vi.spyOn(service, 'manifest', 'get').mockReturnValue({ id: 'library' } as ProjectManifest)
  vi.spyOn(service, 'readFile').mockResolvedValue(deckOf({ mended: {} }, 'a'))
  saveState.withoutMarks(() => useEditorStore.setState({ files: [{ id: 'a', name: 'a' } as StoreFile] }))
  onTestFinished(() => {
    vi.restoreAllMocks()
    saveState.withoutMarks(() => useEditorStore.setState({ files: [] }))
  })
  await run(row('a'))
  expect(state().ovcCurrentPresentationSlides.map(({ id }) => id)).toEqual(['mended'])
  expect(state().ovcActivePresentationFilePath).toBe('/w/Projects/Library copy/files/a.hesk')
})

test('a file that moved to another project still plays, and edits of its row leave it on air', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  await run(row('a', { ref: { source: 'hesk', projectId: 'former', fileId: 'a' } }))
  await ovcNextSlide()
  await onAir('a1')
  const read = vi.spyOn(library.disk.fs, 'readFile')
  await changeRunningItems((items) => updateItemById(items, 'a', (item) => ({ ...item, transpose: 2, note: 'Slow' })))
  await deckLoaded()
  expect(read.mock.calls.flat()).not.toContain('/w/Library/files/a.hesk')
  await changeRunningItems((items) => removeItem(items, 'a'))
  expect([state().ovcSelectedItemId, state().ovcActiveItemId, state().ovcLiveSlide?.slideId]).toEqual([
    null,
    null,
    'a1',
  ])
})

test('a row with a time of its own hands over to the next', async () => {
  await run(row('a', { autoAdvance: { afterMs: 5 } }), row('b'))
  await ovcNextSlide()
  await onAir('b1')
})

test('a ProPresenter playlist drives a ProPresenter whose files lie on another computer', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {})
  const routes = Object.fromEntries(
    ['presentation/song', 'presentation/song/0/trigger', 'trigger/next', 'trigger/previous', 'clear/layer/slide'].map(
      (route) => [`GET /v1/${route}`, {}],
    ),
  )
  const server = await startLoopback(routes)
  onTestFinished(server.close)
  useEditorStore.setState({ ppHost: '127.0.0.1', ppPort: Number(new URL(server.address).port), ppStatus: 'connected' })
  const items = [row('song', { ref: { source: 'pp', uuid: 'song' } })]
  await ovcSelectActivePlaylist(
    (await state().addPlaylist('', { name: 'PP', playlistType: 'propresenter', content: { items } })).id,
  )
  await ovcNextSlide()
  await expect.poll(() => state().ovcActiveItemId).toBe('song')
  await ovcNextSlide()
  await ovcPrevSlide()
  await ovcRunClear('slide')
  await expect.poll(() => server.calls.map(({ route }) => route)).toEqual(Object.keys(routes))
})
