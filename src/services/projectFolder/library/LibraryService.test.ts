/*
 * Runs the library service on a fixture workspace and checks that its lists follow the disk
 * through cached starts, scans, watcher events and shared projects. Putting a file on the
 * fixture's disk and telling the service about it with an event are separate steps, so a test
 * chooses what the service hears and when. The service handles events later, which is why most
 * expectations after an event are repeated until they hold. Some tests start a second library on
 * the same workspace to see what the cache left by the first one is worth.
 */
import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { createLibraryFixture, presentation } from './libraryFixture.ts'
import type { LibraryService } from './LibraryService.ts'

const easter = '/w/Projects/Easter'
let world: ReturnType<typeof createLibraryFixture>
let library: LibraryService
/**
 * The list is sorted by name, so tests can compare the whole array whatever order the files were
 * found in.
 */
const names = () => library.listPresentations().map(({ name }) => name)
/**
 * Tries the check every 5 milliseconds until it passes or the wait runs out.
 */
const settled = (check: () => void) => vi.waitFor(check, { interval: 5 })

beforeEach(async () => {
  world = createLibraryFixture()
  world.putProject('/w/Library', 'library', { Song: presentation('Song', { song: { key: 'G' } }) })
  // The second file lies one folder deeper than the others and must stay out of the lists, as the
  // first expectation below shows.
  world.putProject(easter, 'easter', { Sermon: presentation('Sermon'), 'deep/Hidden': presentation('Hidden') })
  library = await world.start()
})
afterEach(async () => {
  await library.shutdown()
  // The last test uses fake timers and would leave them to the next one if it failed halfway.
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('starts from its cache while the workspace is unchanged, and scans it otherwise', async () => {
  expect(names()).toEqual(['Sermon', 'Song'])
  const read = vi.spyOn(world.disk.fs, 'readFile')
  const write = vi.spyOn(world.disk.fs, 'writeFile')
  const second = await world.start()
  expect(second.listPresentations()).toHaveLength(2)
  // The single read is the cache file. Nothing is written, because the cache is current, and the
  // library knows that nobody has compared it with the disk yet.
  expect([read.mock.calls.length, write.mock.calls.length, second.needsRevalidation()]).toEqual([1, 0, true])
  // The elements are evaluated from left to right, so the second question is asked after the
  // comparison has finished.
  expect([await second.revalidate(), second.needsRevalidation()]).toEqual([false, false])

  // The new file makes the stamp in the cache outdated, so the next start scans.
  world.disk.put(`${easter}/files/New.hesk`, presentation('New'))
  expect((await world.start()).listPresentations()).toHaveLength(3)
  // A cache that breaks off in the middle of its JSON counts as no cache.
  world.disk.put('/w/Settings/index.cache.json', '{"stamp"')
  expect((await world.start()).listPresentations()).toHaveLength(3)
})

it('reads only the files again that changed since its cache was written', async () => {
  world.disk.put(`${easter}/files/Sermon.hesk`, presentation('Sermon', { name: 'Sermon 2' }))
  world.disk.put(`${easter}/files/New.hesk`, presentation('New'))
  const read = vi.spyOn(world.disk.fs, 'readFile')
  // Keeps the part behind the files folder. Manifests and the cache have no such part and drop
  // out.
  const filesRead = () => read.mock.calls.map(([path]) => path.split('/files/')[1]).filter(Boolean)
  const second = await world.start()
  // A set, because the order in which a scan reads files is not what this test is about.
  expect(new Set(filesRead())).toEqual(new Set(['New.hesk', 'Sermon.hesk']))
  expect(second.listPresentations().map(({ name }) => name)).toEqual(['New', 'Sermon 2', 'Song'])
  // The new name is only in memory. The rebuild therefore reads this one file again and brings
  // back the name on the disk.
  second.renameFile('Song', 'Only in the list')
  await second.rebuildIndex()
  // The first two reads belong to the start above.
  expect(filesRead().slice(2)).toEqual(['Song.hesk'])
  expect(second.listPresentations().map(({ name }) => name)).toEqual(['New', 'Sermon 2', 'Song'])
  world.disk.put('/w/Library/files/Hymn.hesk', presentation('Hymn'))
  await second.indexProjectFolder('/w/Library')
  expect(filesRead().slice(3)).toEqual(['Hymn.hesk'])
  expect(second.listPresentations().map(({ name }) => name)).toEqual(['Hymn', 'New', 'Sermon 2', 'Song'])
  await second.shutdown()
})

it('learns from one look at an unchanged library which files it need not read again', async () => {
  const cache = '/w/Settings/index.cache.json'
  // A cache without marks still has a stamp that fits, so the start accepts it, but it can't tell
  // which files are unchanged. The comparison that follows reads them and passes their marks on,
  // and the rebuild then reads no song or presentation.
  const { marks: _marks, ...older } = world.disk.json(cache)
  world.disk.put(cache, older)
  const second = await world.start()
  expect(await second.revalidate()).toBe(false)
  const read = vi.spyOn(world.disk.fs, 'readFile')
  await second.rebuildIndex()
  expect(read.mock.calls.flat().filter((path) => path.includes('/files/'))).toEqual([])
  await second.shutdown()
})

it('follows files and projects that come, change and go', async () => {
  const listener = vi.fn()
  library.subscribe(listener)
  world.disk.put(`${easter}/files/New.hesk`, presentation('New'))
  world.emit('add', `${easter}/files/New.hesk`, 'workspace:projects')
  await settled(() => expect(names()).toEqual(['New', 'Sermon', 'Song']))
  world.disk.put(`${easter}/files/New.hesk`, presentation('New', { name: 'Other' }))
  world.emit('change', `${easter}/files/New.hesk`, 'workspace:projects')
  world.emit('unlink', `${easter}/files/Sermon.hesk`, 'workspace:projects')
  await settled(() => expect(names()).toEqual(['Other', 'Song']))
  // One call for each of the three events. The last two were sent together but still change the
  // index at separate moments.
  expect(listener).toHaveBeenCalledTimes(3)

  // A folder that is copied in can report its files before its manifest.
  world.putProject('/w/Projects/Copied', 'copied', { Inside: presentation('Inside') })
  world.emit('add', '/w/Projects/Copied/files/Inside.hesk')
  world.emit('add', '/w/Projects/Copied/project.hesk')
  await settled(() => expect(names()).toContain('Inside'))
  // One event for the folder has to take the project's files along.
  world.emit('unlinkDir', '/w/Projects/Copied')
  await settled(() => expect(names()).not.toContain('Inside'))
})

it('lists a project and a file again when a copy of them, made outside the program, is deleted', async () => {
  const sermon = () => library.getPresentationById('Sermon')?.filePath
  // Announces a copy, waits until it has taken the place of the original, then reports it as
  // deleted and waits for the original to return. Only events are sent: the copy itself stays on
  // the fixture's disk.
  const comesAndGoes = async (copy: string, added: string, gone: 'unlink' | 'unlinkDir') => {
    world.emit('add', added)
    await settled(() => expect(sermon()).toContain(copy))
    world.emit(gone, copy)
    await settled(() => expect(sermon()).toBe(`${easter}/files/Sermon.hesk`))
  }
  world.putProject('/w/Projects/Easter copy', 'easter', { Sermon: presentation('Sermon') })
  await comesAndGoes('/w/Projects/Easter copy', '/w/Projects/Easter copy/project.hesk', 'unlinkDir')
  const file = `${easter}/files/Sermon copy.hesk`
  world.disk.put(file, presentation('Sermon'))
  await comesAndGoes(file, file, 'unlink')

  // The folder reported as deleted is still on the disk, so a scan finds it and it comes first
  // again.
  await library.rebuildIndex()
  expect(sermon()).toContain('Easter copy')
  await library.shutdown()
  library = await world.start()
  // The comparison finds no difference, yet it has to teach the cached index about the original
  // that stands behind the copy. Without that the next event would leave nothing to show.
  expect(await library.revalidate()).toBe(false)
  world.emit('unlinkDir', '/w/Projects/Easter copy')
  // The project now holds two files with this id, so only the folder is checked.
  await settled(() => expect(sermon()).toContain(`${easter}/files/`))
})

it('knows what came and went while it read the workspace anew', async () => {
  // Not awaited here, so that the next steps happen while the scan is running.
  const rebuilt = library.rebuildIndex()
  world.putProject('/w/Projects/New', 'new', { Fresh: presentation('Fresh') })
  await library.indexProjectFolder('/w/Projects/New')
  // The scan may have read this file before the event came, and the finished index must leave it
  // out all the same.
  world.emit('unlink', `${easter}/files/Sermon.hesk`)
  await rebuilt
  expect(names()).toEqual(['Fresh', 'Song'])
})

it('shows a conflicted copy beside its file and keeps it through changes until it is deleted', async () => {
  // It has the same id as its file, like the plain copy in an earlier test, but its name marks it
  // as a conflict. It is therefore listed under the entry and doesn't replace it.
  const copy = `${easter}/files/Sermon (Anna's conflicted copy 2026-03-05).hesk`
  world.disk.put(copy, presentation('Sermon'))
  world.emit('add', copy)
  // The change makes the service read the original again, and the new entry must keep the
  // conflict.
  world.emit('change', `${easter}/files/Sermon.hesk`)
  await settled(() => expect(library.getPresentationById('Sermon')?.conflicts).toEqual([copy]))
  expect(library.getPresentationById('Sermon')?.filePath).toBe(`${easter}/files/Sermon.hesk`)
  world.emit('unlink', copy)
  await settled(() => expect(library.getPresentationById('Sermon')?.conflicts).toEqual([]))
})

it('lists shared projects, also while they are out of reach, until they are no longer shared', async () => {
  world.putProject('/cloud', 'team', { Plan: presentation('Plan') })
  const { id } = world.share('/cloud', { readOnly: true })
  await library.refreshSharedProjects()
  const team = () => library.getProjectByOrigin('shared', 'team')
  expect(team()).toMatchObject({ sharedLabel: 'cloud', readOnly: true, available: true })
  expect(world.watched.has(id)).toBe(true)

  // A shared project out of reach stays in the list, marked as unavailable, but is no longer
  // watched.
  world.shared.availability[id] = false
  world.pushShared()
  await settled(() => expect(team()?.available).toBe(false))
  await settled(() => expect(world.watched.has(id)).toBe(false))
  world.reachable.set('/cloud', false)
  // A scan of the workspace, and a start without a usable cache, can't see it either.
  await library.rebuildIndex()
  expect(team()?.available).toBe(false)
  // The additional project makes the cache outdated, so the second library has to scan. It can
  // know the shared project only from that outdated cache.
  world.putProject('/w/Projects/More', 'more')
  const second = await world.start()
  expect(second.getProjectByOrigin('shared', 'team')?.available).toBe(false)

  world.shared.availability[id] = true
  world.pushShared()
  await settled(() => expect(team()?.available).toBe(true))
  // Being no longer shared differs from being out of reach: the project and its files both leave
  // the lists.
  world.shared.projects = []
  world.pushShared()
  await settled(() => expect([team(), names().includes('Plan')]).toEqual([null, false]))
  await second.shutdown()
})

it('registers a new project beside grouped ones once, after its files have settled', async () => {
  world.putProject('/group/One', 'one')
  world.share('/group/One', { parentFolder: '/group' })
  await library.refreshSharedProjects()
  // The watch on the parent folder must be running before the clock is replaced, because this wait
  // needs real time.
  await settled(() => expect(world.watched.has('shared-parent:/group')).toBe(true))
  vi.useFakeTimers()
  world.putProject('/group/Two', 'two')
  // Three events for one new folder must end in a single registration.
  for (const name of ['project.hesk', 'files/a.hesk', 'files/b.hesk']) {
    world.emit('add', `/group/Two/${name}`, 'shared-parent:/group')
  }
  // Neither a folder without a manifest nor a hidden one may be registered.
  world.emit('addDir', '/group/Not a project', 'shared-parent:/group')
  world.emit('add', '/group/.hidden/x', 'shared-parent:/group')
  // Moves the clock past the time that a new folder is given to settle.
  await vi.advanceTimersByTimeAsync(5000)
  expect(world.register.mock.calls).toEqual([['/group/Two', '/group']])
  vi.useRealTimers()
  await settled(() => expect(library.getProject('two')).not.toBeNull())
})
