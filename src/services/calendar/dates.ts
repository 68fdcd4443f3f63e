/** The end is not part of it. */
export interface TimeRange {
  start: Date
  end: Date
}
/** A value without a time stands for the local midnight that begins its day. */
export interface CalendarDate {
  date: Date
  dateOnly: boolean
}

export const DAY_MS = 86_400_000
const twoDigits = (value: number) => String(value).padStart(2, '0')

/** "2027-01-10", on this machine's calendar. */
export const dayKeyOf = (date: Date): string =>
  `${String(date.getFullYear()).padStart(4, '0')}-${twoDigits(date.getMonth() + 1)}-${twoDigits(date.getDate())}`
/** "09:30" */
export const clockOf = (date: Date): string => `${twoDigits(date.getHours())}:${twoDigits(date.getMinutes())}`

export function parseTime(text: string | null | undefined): Date | null {
  const date = new Date(text ?? '')
  return Number.isNaN(date.getTime()) ? null : date
}
/** A day and a time on this machine's clock. */
export const localTime = (dayKey: string | undefined, clock?: string): Date | null =>
  /^\d{4}-\d\d-\d\d$/.test(dayKey ?? '') ? parseTime(`${dayKey}T${clock || '00:00'}`) : null

/** Keeps the time of day, also across a change of the clocks. */
export function addDays(date: Date, days: number): Date {
  const moved = new Date(date)
  moved.setDate(moved.getDate() + days)
  return moved
}

export const touches = (start: Date, lengthMs: number, range: TimeRange): boolean =>
  start < range.end && start.getTime() + lengthMs > range.start.getTime()

const zoneClocks = new Map<string, Intl.DateTimeFormat>()
/** Milliseconds east of UTC. Fails for a zone that the platform doesn't know. */
function timeZoneOffsetAt(instant: Date, timeZone: string): number {
  const numeric = { year: 'numeric', month: 'numeric', day: 'numeric', hour: 'numeric', minute: 'numeric' } as const
  const clock =
    zoneClocks.get(timeZone) ??
    new Intl.DateTimeFormat('en-US', { ...numeric, second: 'numeric', hourCycle: 'h23', timeZone })
  zoneClocks.set(timeZone, clock)
  const parts = clock.formatToParts(instant)
  const read = (type: string) => Number(parts.find((part) => part.type === type)?.value)
  const wall = Date.UTC(read('year'), read('month') - 1, read('day'), read('hour'), read('minute'), read('second'))
  return wall - Math.floor(instant.getTime() / 1000) * 1000
}

function wallTimeIn(wallMs: number, timeZone: string): Date | null {
  try {
    // Twice: the first offset may be the one from the other side of a change of the clocks.
    const guess = new Date(wallMs - timeZoneOffsetAt(new Date(wallMs), timeZone))
    return new Date(wallMs - timeZoneOffsetAt(guess, timeZone))
  } catch {
    return null
  }
}

/** "20270110", "20270110T093000" and "20270110T093000Z", as calendars write them. */
export function parseIcsDateValue(text: string, params: Record<string, string | undefined> = {}): CalendarDate | null {
  const found = /^(\d{4})(\d\d)(\d\d)(?:T(\d\d)(\d\d)(\d\d)(Z)?)?$/.exec(text.trim())
  if (!found) return null
  const [year = 0, month = 1, day = 1, hour = 0, minute = 0, second = 0] = found.slice(1, 7).map(Number)
  if (!found[4] || params['VALUE']?.toUpperCase() === 'DATE')
    return { date: new Date(year, month - 1, day), dateOnly: true }
  const wallMs = Date.UTC(year, month - 1, day, hour, minute, second)
  const zoned = found[7] ? new Date(wallMs) : params['TZID'] ? wallTimeIn(wallMs, params['TZID']) : null
  return { date: zoned ?? new Date(year, month - 1, day, hour, minute, second), dateOnly: false }
}

/** The whole weeks, from Sunday, that a month lies in. */
export function weeksOf(year: number, month: number): Date[][] {
  const before = new Date(year, month, 1).getDay()
  const count = Math.ceil((before + new Date(year, month + 1, 0).getDate()) / 7)
  const dayAt = (place: number) => new Date(year, month, 1 - before + place)
  return Array.from({ length: count }, (_, week) => Array.from({ length: 7 }, (_day, day) => dayAt(week * 7 + day)))
}
