import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { forgetEverything, canvas, getState } from '../../hooks/saving/savingFixture.ts'
import { buildEditorTimelineProgram } from '../../hooks/timeline/editProgram.ts'
import { _resetCache, setConfigPath } from '../../services/app/config.ts'
import { DesktopStorageBackend } from '../../services/projectFolder/storage/desktopStorageBackend.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { createWebProjectApi } from '../../services/projectFolder/storage/webProjectApi.ts'
import { projectFolder } from '../projectFolder.ts'
import { useProjectStart } from '../projectStart.ts'
import { createChosenFile, createFile } from './newFile.ts'

beforeEach(() => {
  for (const name of ['log', 'info', 'warn', 'error'] as const) vi.spyOn(console, name).mockReturnValue()
  const host = new FakeHostFiles()
  host.put('/w/app-config.json', { libraryPath: '/w' })
  vi.stubGlobal('location', { search: '' })
  const api = { isDesktopHost: true, fs: host.fs }
  vi.stubGlobal('desktopAPI', api)
  const { backend: _place, ...areas } = createWebProjectApi(new DesktopStorageBackend('/'))
  vi.stubGlobal('desktopAPI', { ...api, ...areas })
  vi.stubGlobal('localStorage', { getItem: () => null, setItem: () => {}, removeItem: () => {} })
  _resetCache()
  setConfigPath('/w')
  useProjectStart.setState({ phase: 'finished' })
})
afterEach(async () => {
  await projectFolder().closeProject()
  forgetEverything()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('gives the very first file the look of the theme, and leaves it alone when a document is made', async () => {
  const fileId = await createFile('Easter', 'presentation', canvas)
  const layers = () => getState().slides.find((slide) => slide.fileId === fileId)!.layers
  expect(layers().length).toBeGreaterThan(0)
  getState().undo()
  expect(layers()).toEqual([])
  await createFile('Sermon', 'document', canvas)
  expect(layers()).toEqual([])
})

it('makes a video that the timeline takes, empty and under the chosen name', async () => {
  getState().setTimelineEditModeEnabled(true)
  const size = { width: 1080, height: 1920 }
  const fileId = await createChosenFile('Easter film', 'video', size)
  const { file, blocks } = buildEditorTimelineProgram(getState())
  expect([file?.id, file?.name, file?.defaultSize, blocks]).toEqual([fileId, 'Easter film', size, []])
  expect(getState().editorMode).toBe('timeline')
})
