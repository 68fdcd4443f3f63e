import type { PlanSummary } from '../planningCenter/records.ts'
import { addDays, clockOf, dayKeyOf, parseTime } from './dates.ts'

export type SourceKind = 'google' | 'ics' | 'pco' | 'pco-plan' | 'schedule'

/** One occurrence of an event, whatever its source. */
export interface CalendarEvent {
  instanceId: string
  /** Of the series, where it belongs to one. */
  eventId: string
  name: string
  description: string
  location: string
  startsAt: string | null
  /** Of an all-day event: some time of its last day. */
  endsAt: string | null
  allDay: boolean
  imageUrl: string | null
  recurrenceDescription: string | null
  churchCenterUrl: string | null
  htmlLink: string | null
  sourceId: string
  sourceKind: SourceKind
  schedule?: { scheduleId: string; targetLabels: string[]; enabled: boolean }
  plan?: PlanSummary
}
/** An event as a form and as the words of a slide: days are "2027-01-10", times "09:30". */
export interface EventFields {
  name: string
  allDay: boolean
  startDate: string
  startTime?: string
  endDate?: string
  endTime?: string
  location?: string
  description?: string
  /** What people are asked to do. */
  cta?: string
  imageUrl?: string
}

/** Its message asks the person to connect an account. */
export class CalendarReconnectError extends Error {
  readonly needsReconnect = true
}

type Known = Pick<CalendarEvent, 'instanceId' | 'eventId' | 'name' | 'startsAt' | 'sourceId' | 'sourceKind'>
export const calendarEvent = (known: Known & Partial<CalendarEvent>): CalendarEvent => ({
  description: '',
  location: '',
  endsAt: null,
  allDay: false,
  imageUrl: null,
  recurrenceDescription: null,
  churchCenterUrl: null,
  htmlLink: null,
  ...known,
})

/** By day, earliest first. One that lasts stands on each of its days. */
export function groupByDay(events: readonly CalendarEvent[], days: readonly Date[]): Map<string, CalendarEvent[]> {
  const timed = events.flatMap((event) => {
    const start = parseTime(event.startsAt)
    if (!start) return []
    // What ends at midnight doesn't reach into the next day.
    const last = (parseTime(event.endsAt)?.getTime() ?? 0) - (event.allDay ? 0 : 1)
    return { event, start, last: new Date(Math.max(start.getTime(), last)) }
  })
  timed.sort((a, b) => a.start.getTime() - b.start.getTime())
  const on = (day: Date) => timed.filter(({ start, last }) => start < addDays(day, 1) && last >= day)
  return new Map(days.map((day) => [dayKeyOf(day), on(day).map(({ event }) => event)]))
}

const entities: Record<string, string> = { amp: '&', lt: '<', gt: '>', quot: '"', '#39': "'", nbsp: ' ' }
/** Calendars send their descriptions as pieces of web pages. */
export const plainText = (description: string): string =>
  description
    .replace(/<(br|\/p|\/div|\/li)\b[^>]*>/gi, '\n')
    .replace(/<\/?[a-z][^>]*>/gi, '')
    .replace(/&(amp|lt|gt|quot|#39|nbsp);/g, (_entity, name: string) => entities[name]!)
    .replace(/\n{3,}/g, '\n\n')
    .trim()

export function calendarEventToEventFields(event: CalendarEvent, cta?: string): EventFields {
  const { name, allDay, location, imageUrl } = event
  const [start, end, description] = [parseTime(event.startsAt), parseTime(event.endsAt), plainText(event.description)]
  return {
    name,
    allDay,
    startDate: start ? dayKeyOf(start) : '',
    ...(start && !allDay && { startTime: clockOf(start) }),
    ...(end && { endDate: dayKeyOf(end) }),
    ...(end && !allDay && { endTime: clockOf(end) }),
    ...(location && { location }),
    ...(description && { description }),
    ...(cta && { cta }),
    ...(imageUrl && { imageUrl }),
  }
}
