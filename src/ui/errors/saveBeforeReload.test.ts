import { afterEach, expect, it, vi } from 'vitest'
import { saveBeforeReload } from './saveBeforeReload.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it.each([
  ['what is left', async () => 'Not saved: Easter.', 'Not saved: Easter.'],
  ['nothing when all is saved', async () => null, null],
  ['nothing when saving broke too', () => Promise.reject(new Error('broken')), null],
  ['nothing without an editor', undefined, null],
  ['that a drive is silent', () => new Promise(() => {}), expect.stringContaining('not been saved yet')],
])('tells %s', async (_what, save, expected) => {
  vi.useFakeTimers()
  vi.stubGlobal('__heskFlushBeforeQuit', save)
  const answer = saveBeforeReload()
  await vi.runAllTimersAsync()
  expect(await answer).toEqual(expected)
})
