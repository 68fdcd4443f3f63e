import { expect, test, vi } from 'vitest'
import { writePageSettings } from '../../bridge/pageSettings.ts'
import { sharedBackgroundClock } from './backgroundClock.ts'

test('a window that opens late counts from the program’s start, and anew from each night', () => {
  const at = (day: number, hour: number) => new Date(2026, 5, day, hour).getTime()
  const settings = { automation: false, outputResolution: 1, isSecondEditor: false, startedAt: at(6, 18) }
  vi.stubGlobal('location', { search: writePageSettings(settings) })
  const hours = [at(6, 20), at(7, 3), at(7, 10)].map((now) => sharedBackgroundClock.timeSecAt(now) / 3600)
  expect(hours).toEqual([2, 9, 6])
})
