import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { useEditorStore } from '../../hooks/useEditorStore.ts'
import { projectFolder } from '../../projects/projectFolder.ts'
import { useProjectStart } from '../../projects/projectStart.ts'
import { loadConfig, setConfigPath } from '../../services/app/config.ts'
import { FakeHostFiles } from '../../services/projectFolder/storage/fakeHostFiles.ts'
import { openBrandProject } from './brandProject.ts'
import { markCompleted, markSkipped, readSetupAssistantState } from './setupState.ts'
import type { SetupStep } from './steps.ts'
import { firstStepIndex } from './useSetupSteps.ts'
import { isRestartPending, readPermissions, requestPermission } from './permissionRequests.ts'

const stored = new Map<string, string>()
beforeEach(() => {
  stored.clear()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  })
})
afterEach(() => vi.unstubAllGlobals())

it('reads what is of use in a damaged record', () => {
  markSkipped([])
  const key = Array.from(stored.keys())[0]!
  stored.set(key, '{"skipped":["brand",7],"completed":"all","answeredAt":5}')
  expect(readSetupAssistantState()).toEqual({ skipped: ['brand'] })
  stored.set(key, '{"half')
  expect(readSetupAssistantState()).toEqual({ skipped: [] })
})

it('begins at what is still to do, and at first start from the beginning', () => {
  const steps = ['workspace', 'connections', 'ready'].map((id) => ({ id }) as SetupStep)
  const first = (variant: 'boot' | 'dialog', initialSection?: string) =>
    firstStepIndex(steps, { variant, initialSection })
  markSkipped(['workspace'])
  markCompleted('workspace')
  expect(readSetupAssistantState()).toEqual({ skipped: [], completed: ['workspace'] })
  expect([first('dialog'), first('boot'), first('dialog', 'workspace')]).toEqual([1, 0, 0])
  markCompleted('connections')
  markCompleted('ready')
  expect(first('dialog')).toBe(2)
})

it('opens the system settings for a refused screen, and remembers the restart and the question for the network', async () => {
  const opened: string[] = []
  const permissions = {
    getStatus: async () => ({ platform: 'darwin', microphone: 'granted', camera: 'denied', screen: 'not-determined' }),
    requestMedia: () => Promise.reject(new Error('no answer')),
    requestScreen: async () => 'not-determined',
    primeLocalNetwork: async () => {},
    openSettings: async (pane: string) => void opened.push(pane),
  }
  vi.stubGlobal('desktopAPI', { permissions })
  expect([await requestPermission('camera'), isRestartPending()]).toEqual(['denied', false])
  expect([await requestPermission('screen'), isRestartPending(), opened]).toEqual(['denied', true, ['screen']])
  expect((await readPermissions()).localNetwork).toBe('not-determined')
  await requestPermission('localNetwork')
  expect((await readPermissions()).localNetwork).toBe('requested')
})

it('finds the project of the brand after it was renamed', async () => {
  const host = new FakeHostFiles()
  const readManifest = async (path: string) => host.json(`${path}/project.hesk`)
  const api = { isDesktopHost: true, fs: host.fs, getDocumentsPath: async () => '/docs', project: { readManifest } }
  vi.stubGlobal('desktopAPI', api)
  host.put('/w/app-config.json', { libraryPath: '/w', defaultProjectPath: '/w/Projects/Grace' })
  const project = { type: 'project', files: [], settings: {} }
  host.put('/w/Projects/Easter/project.hesk', { ...project, id: 'e', name: 'Easter' })
  host.put('/w/Projects/Hope/project.hesk', { ...project, id: 'h', name: 'Hope', isBrand: true, brandMeta: {} })
  setConfigPath('/w')
  useProjectStart.setState({ phase: 'finished' })
  await openBrandProject('/w/Projects/Grace')
  expect(useEditorStore.getState().currentProjectPath).toBe('/w/Projects/Hope')
  expect(await loadConfig()).toMatchObject({ defaultProjectPath: '/w/Projects/Hope' })
  await projectFolder().closeProject()
})
