import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskFile } from '../../model/records.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'
import { forgetEverything, getState, storedFile, type, wordsOf } from '../saving/savingFixture.ts'
import { useEditorStore } from '../useEditorStore.ts'
import { executeProjectRename } from './createHeskFile.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

afterEach(async () => {
  await folder.closeProject()
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

let host: FakeHostFiles
const project = (name: string, id: string) => {
  const files = [{ filename: `${id}.hesk`, type: 'presentation', order: 0, id }]
  host.put(`/w/Projects/${name}/project.hesk`, { type: 'project', id: `p-${id}`, name, files, settings: {} })
  host.put(`/w/Projects/${name}/files/${id}.hesk`, storedFile(id, { [`${id}1`]: 'one' }))
}
const lastPath = vi.fn()
beforeEach(() => {
  for (const name of ['log', 'info', 'warn'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  host = new FakeHostFiles()
  const api = { isDesktopHost: true, getDocumentsPath: async () => '/documents', fs: host.fs }
  vi.stubGlobal('desktopAPI', api)
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: lastPath })
  const { backend: _place, ...areas } = createWebProjectApi(new DesktopStorageBackend('/'))
  vi.stubGlobal('desktopAPI', { ...api, ...areas })
  project('Sunday', 'a')
})

it('renames the open project with its last edits, and goes on saving at the new place, also from the console', async () => {
  const words = () => wordsOf(host.json<HeskFile>('/w/Projects/Monday/files/a.hesk')).a1
  expect(await folder.openProjectByDesktopPath('/w/Projects/Sunday')).not.toBeNull()
  await folder.loadFromFolder()
  type('before')
  const loaded = (name: string) => ({
    ovcActivePresentationProjectPath: `/w/Projects/${name}`,
    ovcActivePresentationFilePath: `/w/Projects/${name}/files/a.hesk`,
  })
  useEditorStore.setState(loaded('Sunday'))
  expect(await executeProjectRename('/w', { path: '/w/Projects/Sunday' }, 'Monday')).toBe('/w/Projects/Monday')
  expect(words()).toBe('before')
  expect(getState()).toMatchObject(loaded('Monday'))
  expect(getState()).toMatchObject({ currentProjectPath: '/w/Projects/Monday', activeFileId: 'a', isDirty: false })
  expect(lastPath).toHaveBeenCalledWith('hesk-editor-last-desktop-path', '/w/Projects/Monday')
  type('after')
  await getState().flushAutoSaveNow()
  expect(words()).toBe('after')
  expect([...host.files.keys()].filter((path) => path.includes('/Sunday/'))).toEqual([])
})

it('lets no other project open between the steps of a rename', async () => {
  project('Evening', 'b')
  await folder.openProjectByDesktopPath('/w/Projects/Sunday')
  await folder.loadFromFolder()
  type('before')
  const renaming = executeProjectRename('/w', { path: '/w/Projects/Sunday' }, 'Monday')
  // The rename has looked at the folder and is about to close the project.
  await vi.waitFor(() => expect(getState().isDirty).toBe(false), 10_000)
  await Promise.all([renaming, folder.openProjectByDesktopPath('/w/Projects/Evening')])
  expect(getState()).toMatchObject({ currentProjectPath: '/w/Projects/Evening', currentProjectName: 'Evening' })
  expect(wordsOf(host.json<HeskFile>('/w/Projects/Monday/files/a.hesk'))).toEqual({ a1: 'before' })
  expect([...host.files.keys()].filter((path) => path.includes('/Sunday/'))).toEqual([])
})
