import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { markCompleted, markSkipped, readSetupAssistantState } from './setupState.ts'
import type { SetupStep } from './steps.ts'
import { firstStepIndex } from './useSetupSteps.ts'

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
