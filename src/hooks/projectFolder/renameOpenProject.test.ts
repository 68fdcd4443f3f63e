import { afterEach, expect, it, vi } from 'vitest'
import type { HeskFile } from '../../services/projectFolder/model/records.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'
import { forgetEverything, getState, storedFile, type, wordsOf } from '../saving/savingFixture.ts'
import { executeProjectRename } from './createHeskFile.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

afterEach(async () => {
  await folder.closeProject()
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('renames the open project with its last edits, and goes on saving at the new place', async () => {
  for (const name of ['log', 'info', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  const host = new FakeHostFiles()
  const api = { isDesktopHost: true, fs: host.fs }
  vi.stubGlobal('desktopAPI', api)
  const { backend: _place, ...areas } = createWebProjectApi(new DesktopStorageBackend('/'))
  vi.stubGlobal('desktopAPI', { ...api, ...areas })
  const files = [{ filename: 'a.hesk', type: 'presentation', order: 0, id: 'a' }]
  host.put('/w/Projects/Sunday/project.hesk', { type: 'project', id: 'p', name: 'Sunday', files, settings: {} })
  host.put('/w/Projects/Sunday/files/a.hesk', storedFile('a', { a1: 'one' }))
  const words = () => wordsOf(host.json<HeskFile>('/w/Projects/Monday/files/a.hesk')).a1

  expect(await folder.openProjectByDesktopPath('/w/Projects/Sunday')).not.toBeNull()
  await folder.loadFromFolder()
  type('before')
  expect(await executeProjectRename('/w', { path: '/w/Projects/Sunday' }, 'Monday')).toBe('/w/Projects/Monday')
  expect(words()).toBe('before')
  expect(getState()).toMatchObject({ currentProjectPath: '/w/Projects/Monday', activeFileId: 'a', isDirty: false })
  type('after')
  await getState().flushAutoSaveNow()
  expect(words()).toBe('after')
  expect([...host.files.keys()].filter((path) => path.includes('/Sunday/'))).toEqual([])
})
