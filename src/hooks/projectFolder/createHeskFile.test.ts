import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskFile, ProjectManifest } from '../../model/records.ts'
import { createWebProject } from '../../services/projectFolder/project/webProjects.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { canvas, forgetEverything, getState } from '../saving/savingFixture.ts'
import { deriveDefaultLocationKind, executeFileCreation, executeProjectCreation } from './createHeskFile.ts'
import { classifyImportSource } from './importTarget.ts'
import { creationDeps } from './useCreateHeskFile.ts'
import { projectFolderOperations, type ProjectFolderContextValue } from './useProjectFolderV2.tsx'

let disk: TroubledBackend
const deps = {
  ...creationDeps(projectFolderOperations as ProjectFolderContextValue, ''),
  createProjectFolder: createWebProject,
}
beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
  forgetEverything()
  setCurrentStorageBackend(disk)
})
afterEach(async () => {
  await projectFolderOperations.closeProject()
  forgetEverything()
  vi.restoreAllMocks()
})
const manifest = (folder: string) => disk.json<ProjectManifest>(`projects/${folder}/project.hesk`)

it('creates files in projects of their own, and never over one that is there', async () => {
  const file = { fileType: 'design' as const, size: canvas }
  const target = { kind: 'newProject' as const, name: 'Sunday' }
  const first = await executeFileCreation('Welcome', '', file, deps, { target })
  expect(first).toMatchObject({ path: 'projects/Sunday', editorMode: 'design', fileType: 'design' })
  expect(getState()).toMatchObject({ activeFileId: first.fileId, currentProjectPath: 'projects/Sunday' })
  expect(getState().slides[0]!.designRole).toBe('title')
  getState().renameFile(first.fileId!, 'Hello')
  const { id } = await manifest('Sunday')
  const second = await executeFileCreation('Welcome', '', file, deps, { target })
  expect(second.path).not.toBe(first.path)
  expect((await manifest('Sunday')).id).toBe(id)
  expect(await disk.json<HeskFile>('projects/Sunday/files/Hello.hesk')).toMatchObject({ name: 'Hello' })
})

it('keeps the open project when its changes can not be saved and the user says so', async () => {
  await executeFileCreation('A', '', { fileType: 'design' }, deps)
  const { currentProjectPath } = getState()
  const closeProject = async () => false
  await expect(executeProjectCreation('B', '', { ...deps, closeProject })).rejects.toThrow('kept open')
  expect(getState().currentProjectPath).toBe(currentProjectPath)
})

it.each([
  [null, 'no-project'],
  [{ folderPath: 'C:\\Hesk\\Themes\\Dark', role: undefined }, 'theme-source'],
  [{ folderPath: '/w/Downloads/pack' }, 'downloaded-pack'],
  [{ folderPath: '/w/Playlists', role: 'playlists' }, 'playlists'],
  [{ folderPath: '/w/Projects/Sunday' }, null],
  [{ folderPath: 'C:\\Users\\Ann\\Downloads\\Sunday' }, null],
  [{ folderPath: '/home/ann/Downloads/pack', role: 'download' }, 'downloaded-pack'],
  [{ folderPath: '/home/ann/Downloads/Hesk/Downloads/pack' }, 'downloaded-pack'],
])('%j takes imports unless it is a %s', (source, kind) => {
  expect(classifyImportSource(source as never)).toBe(kind)
})
it.each([
  ['presentation', false, true, 'library'],
  ['design', false, true, 'project'],
  ['design', false, false, 'newProject'],
] as const)('a %s goes to the right place', (type, isLibrary, isOpen, place) => {
  expect(deriveDefaultLocationKind(type, isLibrary, isOpen)).toBe(place)
})
