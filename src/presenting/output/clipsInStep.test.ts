import { expect, it } from 'vitest'
import { followTime } from './clipsInStep.ts'

it.each([
  ['in step', { currentTime: 5 }, 5.02, { rate: 1, time: 5 }],
  ['a little behind', { currentTime: 5 }, 5.1, { rate: 1.1, time: 5 }],
  ['ahead', { currentTime: 5.5 }, 5, { rate: 0.75, time: 5.5 }],
  ['far off', { currentTime: 1 }, 5, { rate: 1, time: 5 }],
  ['ahead by a pass', { currentTime: 0.1, loop: true }, 9.9, { rate: 0.8, time: 0.1 }],
  ['about to end elsewhere', { currentTime: 1 }, 12, { rate: 1, time: 1 }],
])('catches up without a jump where it can: %s', (_name, clip, wanted, { rate, time }) => {
  const clock = { duration: 10, loop: false, playbackRate: 1, defaultPlaybackRate: 1, ...clip }
  followTime(clock, wanted)
  expect(clock.playbackRate).toBeCloseTo(rate)
  expect(clock.currentTime).toBe(time)
})
