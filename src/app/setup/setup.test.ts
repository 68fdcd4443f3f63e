import { afterEach, beforeEach, expect, it, vi } from 'vitest'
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
