import { addDays, parseIcsDateValue, touches, type TimeRange } from './dates.ts'

/** From Sunday, as a date counts its weekday. */
export const weekdayCodes = ['SU', 'MO', 'TU', 'WE', 'TH', 'FR', 'SA']

export interface RecurrenceRule {
  freq: string
  interval: number
  count: number | null
  until: Date | null
  /** The ordinal is 0 for every such weekday, and counts from the month's end when negative. */
  byDay: { ordinal: number; weekday: number }[]
  byMonthDay: number[]
  weekStart: number
  /** It holds something that is not understood here: only its first start is shown. */
  unsupported: boolean
}

const positive = (text: string) => (Number.isFinite(Number(text)) && Number(text) > 0 ? Math.floor(Number(text)) : null)

function readByDay(rule: RecurrenceRule, item: string): void {
  const [, ordinal = 0, code = ''] = /^([+-]?\d+)?([a-z]{2})$/i.exec(item.trim()) ?? []
  const weekday = weekdayCodes.indexOf(code.toUpperCase())
  if (weekday < 0) rule.unsupported = true
  else rule.byDay.push({ ordinal: Number(ordinal), weekday })
}
function readByMonthDay(rule: RecurrenceRule, item: string): void {
  const day = Math.trunc(Number(item))
  if (Number.isFinite(day) && day) rule.byMonthDay.push(day)
  else rule.unsupported = true
}

function readPart(rule: RecurrenceRule, part: string): void {
  const [, name = '', text = ''] = /^([^=]*)=(.*)$/s.exec(part) ?? []
  const [key, value] = [name.trim().toUpperCase(), text.trim()]
  if (key === 'FREQ') rule.freq = value.toUpperCase()
  else if (key === 'INTERVAL') rule.interval = positive(value) || 1
  else if (key === 'COUNT') rule.count = positive(value)
  else if (key === 'UNTIL') rule.until = readUntil(value)
  else if (key === 'BYDAY') for (const item of value.split(',')) readByDay(rule, item)
  else if (key === 'BYMONTHDAY') for (const item of value.split(',')) readByMonthDay(rule, item)
  else if (key !== 'WKST') rule.unsupported = true
  else if (weekdayCodes.includes(value.toUpperCase())) rule.weekStart = weekdayCodes.indexOf(value.toUpperCase())
}
const readUntil = (value: string) => parseIcsDateValue(value)?.date ?? null

/** Never fails. */
export function parseRecurrenceRule(text: string): RecurrenceRule {
  const limits = { interval: 1, count: null, until: null }
  const rule: RecurrenceRule = { freq: '', ...limits, byDay: [], byMonthDay: [], weekStart: 1, unsupported: false }
  for (const part of text.split(';').filter((one) => one.trim())) readPart(rule, part)
  if (!Object.hasOwn(periods, rule.freq)) rule.unsupported = true
  return rule
}

const onDay = (first: Date, year: number, month: number, day: number) =>
  new Date(year, month, day, first.getHours(), first.getMinutes(), first.getSeconds(), first.getMilliseconds())

function daysOfMonth({ byDay, byMonthDay }: RecurrenceRule, first: Date, year: number, month: number): number[] {
  const length = new Date(year, month + 1, 0).getDate()
  const days = Array.from({ length }, (_, index) => index + 1)
  if (byMonthDay.length) return days.filter((day) => byMonthDay.includes(day) || byMonthDay.includes(day - length - 1))
  if (!byDay.length) return days.filter((day) => day === first.getDate())
  const firstWeekday = new Date(year, month, 1).getDay()
  return days.filter((day) => {
    const ordinals = [0, Math.ceil(day / 7), -Math.ceil((length - day + 1) / 7)]
    return byDay.some(({ ordinal, weekday }) => weekday === (firstWeekday + day - 1) % 7 && ordinals.includes(ordinal))
  })
}

/** The starts within the day, week, month or year that lies so many of them after the first. */
const periods: Record<string, (rule: RecurrenceRule, first: Date, later: number) => Date[]> = {
  DAILY: (_rule, first, later) => [addDays(first, later)],
  WEEKLY({ byDay, weekStart }, first, later) {
    const placeOf = (weekday: number) => (weekday - weekStart + 7) % 7
    const places = new Set(byDay.length ? byDay.map(({ weekday }) => placeOf(weekday)) : [placeOf(first.getDay())])
    return [...places].sort((a, b) => a - b).map((place) => addDays(first, later * 7 + place - placeOf(first.getDay())))
  },
  MONTHLY(rule, first, later) {
    const [year, month] = [first.getFullYear(), first.getMonth() + later]
    return daysOfMonth(rule, first, year, month).map((day) => onDay(first, year, month, day))
  },
  YEARLY: (_rule, first, later) =>
    [onDay(first, first.getFullYear() + later, first.getMonth(), first.getDate())].filter(
      (start) => start.getDate() === first.getDate(),
    ),
}
/** More than fifty years of a daily series. */
const maxSteps = 20_000

/** The starts, in order, whose `spanMs` reaches into the window. `count` counts from the first of all. */
export function expandRecurrence(first: Date, rule: RecurrenceRule, window: TimeRange, spanMs: number): Date[] {
  if (rule.unsupported) return touches(first, spanMs, window) ? [first] : []
  const starts: Date[] = []
  let left = rule.count ?? Infinity
  for (let step = 0; step < maxSteps; step++) {
    for (const start of periods[rule.freq]!(rule, first, step * rule.interval)) {
      if (start < first) continue
      if (left-- <= 0 || (rule.until && start > rule.until) || !(start < window.end)) return starts
      if (touches(start, spanMs, window)) starts.push(start)
    }
  }
  return starts
}
