import { localTime } from './dates.ts'
import type { EventFields } from './events.ts'

/** "Sunday, March 2", or "March 2 – March 4". */
export function formatEventDateText({ startDate, endDate }: Pick<EventFields, 'startDate' | 'endDate'>): string {
  const [start, end] = [localTime(startDate), localTime(endDate)]
  const day = { month: 'long', day: 'numeric' } as const
  if (!start) return ''
  if (!end || endDate === startDate) return start.toLocaleDateString('en-US', { weekday: 'long', ...day })
  return [start, end].map((date) => date.toLocaleDateString('en-US', day)).join(' – ')
}

/** "6:00 PM – 8:00 PM"; empty for a whole day. */
export function formatEventTimeText({ startDate, startTime, endTime }: EventFields): string {
  const clocks = new Set(startTime ? [startTime, endTime ?? startTime] : [])
  return [...clocks]
    .flatMap((clock) => localTime(startDate, clock)?.toLocaleTimeString('en-US', { timeStyle: 'short' }) ?? [])
    .join(' – ')
    .replaceAll('\u202f', ' ')
}

/** By the fields of an event's slide. All are given: nothing of the event picked before may stay. */
export const eventSlideValues = (event: EventFields): Record<string, string> => ({
  title: event.name.trim(),
  date: formatEventDateText(event),
  time: formatEventTimeText(event),
  location: event.location?.trim() ?? '',
  description: event.description?.trim() ?? '',
})
