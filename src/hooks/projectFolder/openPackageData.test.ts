import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import type { HeskFile } from '../../services/projectFolder/model/records.ts'
import { buildProjectPackage } from '../../services/projectFolder/packages/singleFilePackage.ts'
import { setCurrentStorageBackend } from '../../services/projectFolder/storage/currentStorageBackend.ts'
import { TroubledBackend } from '../../services/projectFolder/storage/troubledBackend.ts'
import { forgetEverything, getState, openProject, storedFile, type, wordsOf } from '../saving/savingFixture.ts'
import { projectFolderOperations as folder } from './useProjectFolderV2.tsx'

const picture = 'data:image/png;base64,iVBORw0KGgo='
let disk: TroubledBackend
beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  disk = new TroubledBackend()
})
afterEach(async () => {
  await folder.closeProject()
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})
const choose = (bytes: Uint8Array) => {
  const file = new File([bytes as Uint8Array<ArrayBuffer>], 'Sunday.hesk')
  vi.stubGlobal('showOpenFilePicker', async () => [{ getFile: async () => file }])
}

it('brings what one file held into a project that saves itself', async () => {
  await openProject(disk, [storedFile('a', { a1: 'one', a2: 'two' }), storedFile('b', { b1: 'three' })])
  for (const id of ['a', 'b']) await getState().setActiveFile(id)
  getState().addLayer({ id: 'p', type: 'image', name: 'p', image: { src: picture } } as never)
  getState().renameProject('Sunday')
  choose(await buildProjectPackage(getState()._getProjectDataForSave()))
  expect(await getState().loadProjectFromFile()).toBe(true)

  const { currentProjectPath: path, files } = getState()
  expect(path).not.toBe('projects/Sunday')
  expect(files.map(({ name, fileType }) => [name, fileType])).toEqual([
    ['a', 'presentation'],
    ['b', 'presentation'],
  ])
  const stored = (name: string) => disk.json<HeskFile>(`${path}/files/${name}.hesk`)
  expect(Object.values(wordsOf(await stored('a')))).toEqual(['one', 'two'])
  expect(JSON.stringify(await stored('b'))).toContain(picture)
  type('typed here')
  await getState().flushAutoSaveNow()
  expect(Object.values(wordsOf(await stored('a')))).toEqual(['typed here', 'two'])
})

it('makes slides of the designs that older packages hold', async () => {
  setCurrentStorageBackend(disk)
  const layers = [{ id: 't', type: 'text', name: 't', text: { content: 'Hymn', fills: [] } }]
  const designs = [{ id: 'd', name: 'Hymn', dimensions: { width: 800, height: 600 }, layers }]
  const times = { createdAt: 1, updatedAt: 1 }
  choose(await buildProjectPackage({ id: 'x', name: 'Old', ...times, manifest: { designs }, documents: [] }))
  await getState().loadProjectFromFile()
  expect(getState()).toMatchObject({ currentProjectName: 'Old', baseCanvasSize: { width: 800, height: 600 } })
  expect(getState().layers[0]).toMatchObject({ text: { content: 'Hymn' } })
})
