import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { _resetCache, updateConfig } from '../../app/config.ts'
import { notifyWorkspaceRootChanged } from '../../app/workspaceRoot.ts'
import { FakeHostFiles } from '../storage/fakeHostFiles.ts'
import {
  createSlideGroup,
  findSlideGroup,
  loadSlideGroups,
  refreshSlideGroups,
  subscribeSlideGroups,
} from './slideGroups.ts'

const path = '/w/Settings/groups.json'
const added = { id: 'ours', name: 'Ours', displayColor: '#123456' }
let disk: FakeHostFiles
beforeEach(async () => {
  disk = new FakeHostFiles()
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs: disk.fs })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem() {} })
  _resetCache()
  disk.folders.add('/w')
  await updateConfig({ libraryPath: '/w' })
  notifyWorkspaceRootChanged()
})
afterEach(() => {
  vi.restoreAllMocks()
  vi.unstubAllGlobals()
  _resetCache()
  notifyWorkspaceRootChanged()
})

it('seeds a new workspace, and adds groups one after the other', async () => {
  const seed = await loadSlideGroups()
  expect(disk.json(path)).toEqual(seed)
  const seen = vi.fn()
  const stop = subscribeSlideGroups(seen)
  await Promise.all([createSlideGroup(added), createSlideGroup({ ...added, id: 'more' })])
  stop()
  expect(seen).toHaveBeenCalledTimes(2)
  expect(disk.json<typeof seed>(path).groups.map(({ id }) => id)).toEqual([
    ...seed.groups.map(({ id }) => id),
    'ours',
    'more',
  ])
  expect(findSlideGroup('more')).toMatchObject({ order: seed.groups.length + 1 })
})

it('keeps what another computer has added to the same workspace meanwhile', async () => {
  const { groups } = await loadSlideGroups()
  disk.put(path, { groups: [...groups, { ...added, id: 'theirs', order: 8 }] })
  await createSlideGroup(added)
  expect(disk.json<{ groups: object[] }>(path).groups.slice(-2)).toMatchObject([
    { id: 'theirs' },
    { id: 'ours', order: 9 },
  ])
  expect(findSlideGroup('theirs')).not.toBeNull()
})

it('shows what another computer has added once the list is opened, in this workspace alone', async () => {
  const { groups } = await loadSlideGroups()
  const seen = vi.fn()
  const stop = subscribeSlideGroups(seen)
  await refreshSlideGroups()
  expect(seen).not.toHaveBeenCalled()
  disk.put(path, { groups: [...groups, { ...added, id: 'theirs', order: 8 }] })
  await refreshSlideGroups()
  expect(seen).toHaveBeenCalledTimes(1)
  expect(findSlideGroup('theirs')).not.toBeNull()

  disk.put(path, { groups: [{ ...added, order: 0 }] })
  const refreshed = refreshSlideGroups()
  await Promise.resolve()
  await updateConfig({ libraryPath: '/other' })
  notifyWorkspaceRootChanged()
  await refreshed
  stop()
  expect(findSlideGroup('ours')).toBeNull()
})

it('never replaces a file that it can’t use', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  disk.put(path, [1])
  expect((await loadSlideGroups()).groups.length).toBeGreaterThan(0)
  await expect(createSlideGroup(added)).rejects.toThrow()
  expect(disk.json(path)).toEqual([1])

  disk.put(path, { groups: [{ ...added, order: 0 }] })
  notifyWorkspaceRootChanged()
  const read = vi.spyOn(disk.fs, 'readFile').mockResolvedValue(null)
  await loadSlideGroups()
  await expect(createSlideGroup(added)).rejects.toThrow()
  read.mockRestore()
  expect((await loadSlideGroups()).groups).toHaveLength(1)
})
