import { readPageSettings } from '../../bridge/pageSettings.ts'

/** A graphics card counts with seven digits: after days, motion would stutter. At this hour nobody sees the step. */
const NEW_DAY_HOUR = 4

function dayBegunAt(wallMs: number): number {
  const begin = new Date(wallMs)
  if (begin.getHours() < NEW_DAY_HOUR) begin.setDate(begin.getDate() - 1)
  return begin.setHours(NEW_DAY_HOUR, 0, 0, 0)
}

let startedAt: number | null = null

/** The time of the show, the same in every window: it counts from the program's start. */
export const sharedBackgroundClock = {
  /** In epoch milliseconds. A page that no host opened counts from the first time that it asks. */
  ensureOrigin(wallMs: number): number {
    startedAt ??= readPageSettings(globalThis.location?.search).startedAt ?? wallMs
    return Math.max(startedAt, dayBegunAt(wallMs))
  },
  timeSecAt: (wallMs: number): number => Math.max(0, wallMs - sharedBackgroundClock.ensureOrigin(wallMs)) / 1000,
}
