import { beforeEach, expect, it, vi } from 'vitest'
import type { EditorState } from '../../hooks/editorStore/state.ts'
import { projectFolder } from '../projectFolder.ts'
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
