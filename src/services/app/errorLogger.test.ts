import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { ErrorLogger } from './errorLogger.ts'

const stored = new Map<string, string>()
beforeEach(() => {
  stored.clear()
  for (const name of ['warn', 'error'] as const) vi.spyOn(console, name).mockImplementation(() => {})
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => stored.get(key) ?? null,
    setItem: (key: string, value: string) => void stored.set(key, value),
  })
})
afterEach(() => {
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

it('keeps the latest errors over restarts, with the type of the lowest selected layer', () => {
  const layers = [
    { id: 'a', type: 'text' },
    { id: 'b', type: 'shape' },
  ]
  vi.stubGlobal('__editorStore', { getState: () => ({ layers, selectedLayerIds: ['b', 'a'] }) })
  const logger = new ErrorLogger()
  for (let index = 0; index <= 50; index++) logger.log(new Error(`e${index}`))
  const logs = new ErrorLogger().getLogs()
  expect([logs.length, logs[0]!.error, logs.at(-1)!.error]).toEqual([50, 'e50', 'e1'])
  expect(logs[0]!.editorState).toMatchObject({ activeLayerType: 'text', layerCount: 2 })
})

it.each(['{"not":"a list"}', 'no JSON'])('logs on over damaged records (%s) and a broken store', (text) => {
  vi.stubGlobal('localStorage', { getItem: () => text, setItem: () => {} })
  const getState = () => {
    throw new Error('broken')
  }
  vi.stubGlobal('__editorStore', { getState })
  const logger = new ErrorLogger()
  logger.log(new Error('first'))
  expect(logger.getLogs()).toMatchObject([{ error: 'first' }])
  expect(logger.hasRecentCrashes()).toBe(true)
})
