import { parseTime, touches, type TimeRange } from './dates.ts'
import { expandRecurrence, parseRecurrenceRule } from './recurrence.ts'

export interface ScheduleRun {
  at: string
  outcome: 'ok' | 'skipped' | 'error'
  detail?: string
}
/** Content that plays on outputs at set times, with nobody at the desk. */
export interface Schedule {
  id: string
  name: string
  enabled: boolean
  /** "2027-01-10T09:30", on this machine's clock. */
  start: string
  /** Without it, until another takes over. */
  durationMinutes?: number | null
  rrule?: string
  content: { projectId: string; fileId: string; kind: 'presentation' | 'playlist' }
  armDestinationIds: string[]
  /** Whatever is not "hold" clears the outputs and turns off those that it turned on. */
  endAction: 'hold' | 'clear'
  lastRun?: ScheduleRun
}
export interface ScheduleOccurrence {
  schedule: Schedule
  startMs: number
  endMs: number | null
}

/** A morning's open-ended schedule must not begin again for whoever starts the program the next day. */
const openEndedSpanMs = 12 * 3_600_000

export function expandScheduleOccurrences(schedule: Schedule, window: TimeRange): ScheduleOccurrence[] {
  const { durationMinutes = null, rrule } = schedule
  const first = parseTime(schedule.start)
  const lengthMs = durationMinutes === null ? null : durationMinutes * 60_000
  if (!first || (lengthMs !== null && !(lengthMs > 0))) return []
  const spanMs = lengthMs ?? openEndedSpanMs
  const starts = rrule
    ? expandRecurrence(first, parseRecurrenceRule(rrule), window, spanMs)
    : [first].filter((start) => touches(start, spanMs, window))
  return starts.map(Number).map((startMs) => ({ schedule, startMs, endMs: lengthMs && startMs + lengthMs }))
}

/** The last of `active` is the one that plays. */
export function computeActiveOccurrences(schedules: readonly Schedule[], now: number, windowMs: number) {
  const window = { start: new Date(now), end: new Date(now + windowMs) }
  const all = schedules.filter(({ enabled }) => enabled).flatMap((one) => expandScheduleOccurrences(one, window))
  const active = all
    .filter(({ startMs }) => startMs <= now)
    .sort((a, b) => a.startMs - b.startMs || a.schedule.id.localeCompare(b.schedule.id))
  const times = all.flatMap(({ startMs, endMs }) => (startMs > now ? startMs : (endMs ?? [])))
  return { active, nextTransitionAt: times.length ? Math.min(...times) : null }
}
