import { expect, it, vi } from 'vitest'
import { followTime, keepClipsInStep } from './clipsInStep.ts'

it.each([
  ['in step', { currentTime: 5 }, 5.02, { rate: 1, time: 5 }],
  ['a little behind', { currentTime: 5 }, 5.1, { rate: 1.1, time: 5 }],
  ['ahead', { currentTime: 5.5 }, 5, { rate: 0.75, time: 5.5 }],
  ['far off', { currentTime: 1 }, 5, { rate: 1, time: 5 }],
  ['ahead by a pass', { currentTime: 0.1, loop: true }, 9.9, { rate: 0.8, time: 0.1 }],
  ['about to end elsewhere', { currentTime: 1 }, 12, { rate: 1, time: 1 }],
])('catches up without a jump where it can: %s', (_name, clip, wanted, { rate, time }) => {
  const clock = { duration: 10, loop: false, playbackRate: 1, defaultPlaybackRate: 1, seeking: false, ...clip }
  followTime(clock, wanted)
  expect(clock.playbackRate).toBeCloseTo(rate)
  expect(clock.currentTime).toBe(time)
})

it('catches up although each jump takes longer than what it may be off', () => {
  const [everySec, jumpTakesSec] = [0.5, 2.2]
  let [time, arrivesAt] = [0, Infinity]
  const clip = {
    duration: 600,
    loop: false,
    playbackRate: 1,
    defaultPlaybackRate: 1,
    seeking: false,
    at: 0,
    get currentTime() {
      return this.at
    },
    set currentTime(to) {
      Object.assign(this, { at: to, seeking: true })
      arrivesAt = time + jumpTakesSec
    },
  }
  for (; time < 20; time += everySec) {
    followTime(clip, 100 + time)
    if (time >= arrivesAt) clip.seeking = false
    if (!clip.seeking) clip.at += everySec * clip.playbackRate
  }
  expect(Math.abs(clip.at - (100 + time))).toBeLessThan(0.1)
})

it('gives the lead back when it comes after the window has left', async () => {
  const request = vi.fn<(name: string, options: object, run: () => Promise<void>) => Promise<void>>(
    () => new Promise(() => {}),
  )
  vi.stubGlobal('navigator', { locks: { request } })
  const leave = keepClipsInStep()
  await vi.waitFor(() => expect(request).toHaveBeenCalled())
  leave()
  await request.mock.calls[0]![2]()
})
