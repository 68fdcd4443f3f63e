import { afterEach, expect, it, vi } from 'vitest'
import { hasBrokenStarts, noteCrashScreen } from './brokenStarts.ts'

afterEach(() => {
  vi.useRealTimers()
  vi.unstubAllGlobals()
})

it('gives up after three starts that broke in a row, once', () => {
  vi.useFakeTimers()
  const kept = new Map<string, string>()
  vi.stubGlobal('localStorage', {
    getItem: (key: string) => kept.get(key) ?? null,
    setItem: (key: string, value: string) => kept.set(key, value),
    removeItem: (key: string) => kept.delete(key),
  })
  const starts = (count: number) => Array.from({ length: count }, hasBrokenStarts)
  expect(starts(5)).toEqual([false, false, false, true, false])
  vi.advanceTimersByTime(15_000)
  expect(starts(3)).toEqual([false, false, false])
  noteCrashScreen()
  vi.advanceTimersByTime(15_000)
  expect(starts(1)).toEqual([true])
})
