import { expect, it } from 'vitest'
import {
  buildReceiverHealthRow,
  buildSiteHealthRow,
  isLiveSnapshotThemeStale,
  isRecheckDue,
  recordLiveSnapshotTheme,
} from './screenHealth.ts'

it.each([
  [true, undefined, true],
  [true, 2999, false],
  [true, 3000, true],
  [false, 9000, false],
])('an output that is on (%s) and had its last picture %s ms ago is stalled: %s', (armed, age, expected) => {
  expect(isRecheckDue(armed, age && 10_000 - age, 10_000)).toBe(expected)
})

it('marks receivers and the site as old only where somebody sees them', () => {
  expect(isLiveSnapshotThemeStale('night')).toBe(false)
  recordLiveSnapshotTheme('day')
  expect([isLiveSnapshotThemeStale('day'), isLiveSnapshotThemeStale('night'), isLiveSnapshotThemeStale(null)]).toEqual([
    false,
    true,
    true,
  ])
  expect([0, 3].map((count) => buildReceiverHealthRow('tv', count, true).stale.theme)).toEqual([false, true])
  expect(buildSiteHealthRow({ registered: false, anyStale: true })).toMatchObject({
    armed: false,
    stale: { page: false },
  })
})
