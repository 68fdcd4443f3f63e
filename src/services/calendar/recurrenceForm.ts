import { dayKeyOf } from './dates.ts'
import { parseRecurrenceRule, weekdayCodes } from './recurrence.ts'

/** A rule as the editor of schedules shows it. */
export interface RecurrenceForm {
  freq: 'once' | 'daily' | 'weekly' | 'monthly'
  interval: number
  /** Of a weekly one. */
  byDay: number[]
  ends: { type: 'never' } | { type: 'count'; count: number } | { type: 'until'; date: string }
}

export const weekdayNames = ['Sun', 'Mon', 'Tue', 'Wed', 'Thu', 'Fri', 'Sat']
export const recurrenceUnits = { daily: 'days', weekly: 'weeks', monthly: 'months' }
const daysOf = ({ freq, byDay }: RecurrenceForm) => (freq === 'weekly' ? [...new Set(byDay)].sort((a, b) => a - b) : [])

export function recurrenceFormToRule(form: RecurrenceForm): string | undefined {
  const { freq, interval, ends } = form
  if (freq === 'once') return undefined
  const days = daysOf(form).map((day) => weekdayCodes[day])
  const parts = [
    `FREQ=${freq.toUpperCase()}`,
    interval > 1 && `INTERVAL=${Math.floor(interval)}`,
    days.length && `BYDAY=${days.join(',')}`,
    ends.type === 'count' && `COUNT=${Math.max(1, Math.floor(ends.count))}`,
    // The whole of that day counts.
    ends.type === 'until' && `UNTIL=${ends.date.replaceAll('-', '')}T235959`,
  ]
  return parts.filter(Boolean).join(';')
}

export function ruleToRecurrenceForm(text = ''): RecurrenceForm {
  const { freq: given, interval, byDay, count, until } = parseRecurrenceRule(text)
  const freq = (['daily', 'weekly', 'monthly'] as const).find((one) => one === given.toLowerCase()) ?? 'once'
  return {
    freq,
    interval,
    byDay: freq === 'weekly' ? byDay.filter(({ ordinal }) => !ordinal).map(({ weekday }) => weekday) : [],
    ends: count ? { type: 'count', count } : until ? { type: 'until', date: dayKeyOf(until) } : { type: 'never' },
  }
}

/** "Every 2 weeks on Mon, Wed · 10 times" */
export function describeRecurrence(form: RecurrenceForm): string {
  const { freq, interval, ends } = form
  if (freq === 'once') return 'One time'
  const often = interval > 1 ? `Every ${interval} ${recurrenceUnits[freq]}` : freq[0]!.toUpperCase() + freq.slice(1)
  const days = daysOf(form).map((day) => weekdayNames[day])
  const end = ends.type === 'count' ? ` · ${ends.count} times` : ends.type === 'until' ? ` · until ${ends.date}` : ''
  return often + (days.length ? ` on ${days.join(', ')}` : '') + end
}
