import { expect, it } from 'vitest'
import { ShowClock } from './showClock.ts'

it('lets a change go on after a stall, and follows the time of day while nothing moves', () => {
  let time = 1000
  const clock = new ShowClock(() => time)
  const step = (ms: number, isMoving = true) => {
    const before = clock.now()
    time += ms
    return Math.round(clock.step(isMoving) - before)
  }
  clock.begin()
  expect([step(250), step(17), step(90), step(300), step(17)]).toEqual([17, 17, 90, 100, 17])
  // Not for ever: the room waits for its slide.
  expect([step(300), step(300)]).toEqual([200, 300])
  expect(step(60_000, false)).toBe(60_000)
})
