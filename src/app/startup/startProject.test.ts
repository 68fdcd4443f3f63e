import { beforeEach, expect, it, vi } from 'vitest'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { _resetCache } from '../../services/app/config.ts'
import { toastService } from '../../services/app/toastService.ts'
import { driveTiming } from '../../services/projectFolder/project/silentDrives.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { startProject, type StartOptions } from './startProject.ts'

const opened = (lastState?: object) => ({ loadProject: async () => ({ id: 'p', settings: { lastState } }) })
const calls: string[] = []
function options(given: Omit<Partial<StartOptions>, 'project'> & { project?: object; state?: object }): StartOptions {
  const state = {
    editorMode: 'home',
    slidesEnabled: true,
    timelineEditModeEnabled: false,
    setEditorMode: (mode: string) => void calls.push(`mode ${mode}`),
    ...given.state,
  } as unknown as EditorState
  return {
    getState: () => state,
    last: {},
    lastMode: null,
    isModeChosen: () => false,
    lastControlPage: null,
    forgetLastProject: () => void calls.push('forget'),
    fitSoon: () => void calls.push('fit'),
    ...given,
    project: {
      ...projectFolder(),
      createNewProject: async () => (calls.push('create'), opened()),
      ...given.project,
    } as unknown as StartOptions['project'],
  }
}
beforeEach(() => {
  calls.length = 0
  for (const name of ['log', 'warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
})

it('opens the last folder and goes where the project was left', async () => {
  const project = { openProjectByDesktopPath: async () => opened({ editorMode: 'document' }) }
  await startProject(options({ project, last: { path: '/w/Sunday', storageMode: 'filesystem' }, lastMode: 'home' }))
  expect(calls).toEqual(['fit', 'mode document'])
})

it('stays in the mode that was pressed while the project was opening', async () => {
  const project = { openProjectByDesktopPath: async () => opened({ editorMode: 'document' }) }
  await startProject(options({ project, last: { path: '/w', storageMode: 'filesystem' }, isModeChosen: () => true }))
  expect(calls).toEqual(['fit'])
})

it.each([
  ['home', ['forget']],
  ['projects', ['forget', 'mode projects']],
  ['design', ['forget', 'create', 'fit', 'mode design']],
  ['timeline', ['forget', 'create', 'fit']],
])('with no project that opens, lands on what was left last: %s', async (lastMode, expected) => {
  const project = { openProjectByDesktopPath: async () => Promise.reject(new Error('unplugged')) }
  await startProject(options({ project, last: { path: '/gone', id: 'p', storageMode: 'filesystem' }, lastMode }))
  expect(calls).toEqual(expected)
})

it('says that the last project is gone from its place, before another one opens', async () => {
  const toast = vi.spyOn(toastService, 'warning').mockImplementation(() => {})
  const project = { openProjectByDesktopPath: async () => null }
  await startProject(options({ project, last: { path: '/w/Sunday', storageMode: 'filesystem' } }))
  expect([calls, toast.mock.calls[0]![0]]).toEqual([
    ['create', 'fit'],
    expect.stringContaining('"Sunday" is no longer at /w/Sunday'),
  ])
})

it('keeps the last project in mind while its drive does not answer', async () => {
  vi.stubGlobal('desktopAPI', {
    isDesktopHost: true,
    fs: { addAllowedPath: async () => {}, exists: () => new Promise(() => {}) },
  })
  driveTiming.answersWithinMs = 5
  const toast = vi.spyOn(toastService, 'error').mockImplementation(() => {})
  await startProject(options({ last: { path: '/nas/Sunday', id: 'p', storageMode: 'filesystem' }, lastMode: 'design' }))
  vi.unstubAllGlobals()
  expect([calls, toast.mock.calls[0]![0]]).toEqual([[], expect.stringContaining('"Sunday"')])
})

it('keeps the last project in mind while the stick with the whole workspace is unplugged', async () => {
  const fs = { addAllowedPath: async () => {}, exists: async () => false, readFile: async () => null }
  vi.stubGlobal('desktopAPI', { isDesktopHost: true, fs })
  vi.stubGlobal('localStorage', { getItem: () => '{"libraryPath":"/stick/Church"}' })
  _resetCache()
  const toast = vi.spyOn(toastService, 'error').mockImplementation(() => {})
  const project = { openProjectByDesktopPath: async () => null }
  const last = { path: '/stick/Church/Projects/Sunday', id: 'p', storageMode: 'filesystem' }
  await startProject(options({ project, last, lastMode: 'design' }))
  vi.unstubAllGlobals()
  _resetCache()
  expect([calls, toast.mock.lastCall![0]]).toEqual([[], expect.stringContaining('is not at /stick/Church.')])
})

it('says at the very first start that the usual folder can not be made', async () => {
  const exists = async () => false
  const api = { isDesktopHost: true, fs: { exists }, getDocumentsPath: async () => '/locked' }
  vi.stubGlobal('desktopAPI', api)
  vi.stubGlobal('localStorage', { getItem: () => null })
  const toast = vi.spyOn(toastService, 'error').mockImplementation(() => {})
  const project = { createNewProject: async () => Promise.reject(new Error('EACCES: /locked/Hesk Editor')) }
  await startProject(options({ project }))
  vi.unstubAllGlobals()
  _resetCache()
  expect(toast.mock.lastCall![0]).toMatch(/choose a folder.*EACCES/)
})

it('keeps the last project in mind while its Dropbox is out of reach', async () => {
  const toast = vi.spyOn(toastService, 'error').mockImplementation(() => {})
  const project = { openExistingProject: async () => null }
  await startProject(options({ project, last: { id: 'p', storageMode: 'dropbox' }, lastMode: 'design' }))
  expect([calls, toast.mock.lastCall![0]]).toEqual([[], expect.stringContaining('Dropbox')])
})
