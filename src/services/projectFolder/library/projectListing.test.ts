import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, setConfigPath, updateConfig } from '../../app/config.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import { parseConflictedCopyName } from './conflictedCopies.ts'
import { fileEntryOf, projectEntryOf } from './libraryEntries.ts'
import { classifyLibraryChanges, projectCaches } from './projectCaches.ts'
import { ProjectListing } from './projectListing.ts'
import { buildSharedProjectSummary } from './sharedProjectSummaries.ts'

let disk: FakeHostFiles
let emit: (filename: string) => void
beforeEach(() => {
  disk = new FakeHostFiles()
  emit = () => {}
  const onChanged = (listener: (event: object) => void) => {
    emit = (filename) => listener({ path: '/w/Projects', eventType: 'change', filename })
    return () => (emit = () => {})
  }
  const fs = { ...disk.fs, onChanged, watch: vi.fn(async () => {}), unwatch: vi.fn(async () => {}) }
  vi.stubGlobal('desktopAPI', { getDocumentsPath: async () => '/nowhere', isDesktopHost: true, fs })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} })
  _resetCache()
})
afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
  _resetCache()
})

it.each([
  [['A/previews/a.webp', 'b.STAMP'], false, false],
  [['a.webp', 'A/files/a.hesk'], true, true],
  [['notes.txt'], false, true],
  [['a.webp', ''], true, true],
  [[], true, true],
])('forgets only what changes of %j can have touched', (names, contents, listings) => {
  const [forgetContents, forgetListings] = [vi.fn(), vi.fn()]
  projectCaches.fileContents.add(forgetContents)
  projectCaches.listings.add(forgetListings)
  classifyLibraryChanges(names)
  expect([forgetContents.mock.calls.length, forgetListings.mock.calls.length]).toEqual([+contents, +listings])
  projectCaches.fileContents.delete(forgetContents)
  projectCaches.listings.delete(forgetListings)
})

it('lists the workspace, follows a burst of changes with one load, and ends with its last reader', async () => {
  setConfigPath('/w')
  await updateConfig({ libraryPath: '/w' })
  disk.put('/w/Projects/Easter/project.hesk', { type: 'project', id: 'e' })
  const listing = new ProjectListing()
  const stop = listing.subscribe(() => {})
  await vi.waitFor(() => expect(listing.getState()).toMatchObject({ isLoading: false, libraryPath: '/w' }), 10_000)
  expect(listing.getState().projects.map(({ name }) => name)).toEqual(['Easter'])

  vi.useFakeTimers()
  disk.put('/w/Projects/Advent/project.hesk', { type: 'project', id: 'a' })
  const read = vi.spyOn(globalThis.desktopAPI!.fs, 'readFile')
  for (const name of ['Advent', 'Advent/project.hesk', 'Advent/files']) emit(name)
  await vi.advanceTimersByTimeAsync(600)
  vi.useRealTimers()
  await vi.waitFor(() => expect(listing.getState().projects).toHaveLength(2), 10_000)
  // Each save of a song would else read hundreds of projects.
  const projectsRead = read.mock.calls.flatMap(([path]) => /Projects\/(.*?)\//.exec(path)?.[1] ?? [])
  expect(new Set(projectsRead)).toEqual(new Set(['Advent']))
  await listing.deleteProject({ path: '/w/Projects/Advent' })
  expect(listing.getState().projects).toHaveLength(1)
  await expect(listing.deleteProject({ path: '/cloud/Team', origin: 'shared' })).rejects.toThrow('shared')
  stop()
  expect(vi.mocked(globalThis.desktopAPI!.fs.unwatch)).toHaveBeenCalledTimes(2)
})

it('says that no workspace is set instead of creating a project somewhere', async () => {
  const listing = new ProjectListing()
  const stop = listing.subscribe(() => {})
  await vi.waitFor(
    () => expect(listing.getState()).toMatchObject({ isLoading: false, projects: [], error: null }),
    10_000,
  )
  await expect(listing.createProject('Easter')).rejects.toThrow('Library path not set')
  stop()
})

it('says where the workspace should be while it is not there, and lists it when it is', async () => {
  await updateConfig({ libraryPath: '/stick' })
  const listing = new ProjectListing()
  await listing.refresh()
  expect(listing.getState().error).toContain('is not at /stick.')
  disk.put('/stick/Projects/Easter/project.hesk', { type: 'project', id: 'e' })
  await listing.refresh()
  expect(listing.getState()).toMatchObject({ error: null, projects: [{ name: 'Easter' }] })
})

it('makes a card of a shared project from the index alone', () => {
  const place = { origin: 'shared', sharedLabel: 'Team', available: false } as const
  const project = projectEntryOf({ type: 'project', id: 'p', name: 'Plan' }, '/cloud/Plan', place)!
  const file = (path: string, type = 'design') => fileEntryOf({ id: path, type }, `/cloud/Plan/${path}`, 'p', place)!
  const files = [file('files/A.hesk'), file('files/in/B.hesk'), file('C.hesk'), file('files/D.hesk', 'document')]
  expect(buildSharedProjectSummary(project, files)).toMatchObject({
    designCount: 3,
    documentCount: 1,
    available: false,
    sharedLabel: 'Team',
    designThumbnailPaths: ['A_thumb.webp', 'in__B_thumb.webp'].map((name) => `/cloud/Plan/previews/files/${name}`),
  })
})

it.each([
  ["/x/Notes (Office iMac's conflicted copy 2024-03-05).hesk", 'Office iMac', true],
  ['/x/Notes (conflicted copy of Studio PC 2024-03-05).hesk', 'Studio', true],
  ['/x/Notes.hesk', undefined, false],
])('reads whose copy %s is', (path, machine, hasDate) => {
  const found = parseConflictedCopyName(path)
  expect(found.machine).toBe(machine)
  const day = new Date(2024, 2, 5).toLocaleDateString([], { month: 'short', day: 'numeric' })
  expect(found.date).toBe(hasDate ? day : undefined)
})
