import { googleSettings } from '../google/googleSettings.ts'
import { getAccessToken } from '../google/googleToken.ts'
import { addDays, dayKeyOf, localTime, parseTime, type TimeRange } from './dates.ts'
import { calendarEvent, CalendarReconnectError, type CalendarEvent, type EventFields } from './events.ts'

export interface GoogleCalendarEntry {
  id: string
  summary: string
  primary: boolean
  backgroundColor?: string
  accessRole?: string
}
interface GoogleTime {
  date?: string | null
  dateTime?: string | null
}
type Texts = 'id' | 'status' | 'summary' | 'description' | 'location' | 'recurringEventId' | 'htmlLink'
type GoogleEvent = Partial<Record<Texts, string> & Record<'start' | 'end', GoogleTime>>

const maxPages = 8
const timeoutMs = 30_000

async function failureOf(answer: Response): Promise<Error> {
  const { status } = answer
  if (status === 401) return new CalendarReconnectError('Your Google sign-in expired. Reconnect to continue.')
  if (status === 404) return new Error('That Google calendar is no longer available.')
  if (status !== 403) return new Error(`Google Calendar request failed (${status}).`)
  return /insufficient|scope|forbidden|permission/i.test(await answer.text().catch(() => ''))
    ? new CalendarReconnectError('Google needs calendar permission. Reconnect to grant it.')
    : new Error('Google Calendar refused the request.')
}

async function googleCalendarFetch<Content>(path: string, method = 'GET', body?: object): Promise<Content | null> {
  const token = await getAccessToken().catch(() => {
    throw new CalendarReconnectError('Connect a Google account to see this calendar.')
  })
  const answer = await fetch(`${googleSettings.apiHost}/calendar/v3/${path}`, {
    method,
    headers: { Authorization: `Bearer ${token}`, ...(body && { 'Content-Type': 'application/json' }) },
    signal: AbortSignal.timeout(timeoutMs),
    ...(body && { body: JSON.stringify(body) }),
  })
  if (!answer.ok) throw await failureOf(answer)
  return answer.status === 204 ? null : ((await answer.json()) as Content)
}

export async function listGoogleCalendars(): Promise<GoogleCalendarEntry[]> {
  type Listed = { items?: (Partial<GoogleCalendarEntry> & { summaryOverride?: string })[] }
  const path = 'users/me/calendarList?minAccessRole=reader&maxResults=250&showDeleted=false'
  const { items = [] } = (await googleCalendarFetch<Listed>(path)) ?? {}
  return items.flatMap(({ id, summaryOverride, summary, primary, backgroundColor, accessRole }) =>
    id ? { id, summary: summaryOverride || summary || id, primary: primary === true, backgroundColor, accessRole } : [],
  )
}

export const googleSourceId = (calendarId: string): string => `google:${calendarId}`
const eventsPath = (calendarId: string) => `calendars/${encodeURIComponent(calendarId)}/events`

/** Google names the day after the last one as the end of an all-day event. */
function endOf({ date, dateTime }: GoogleTime = {}): Date | null {
  const after = localTime(date ?? undefined)
  return dateTime ? parseTime(dateTime) : after && addDays(after, -1)
}

function googleEventToCalendarEvent(event: GoogleEvent, sourceId: string): CalendarEvent[] {
  const { date, dateTime } = event.start ?? {}
  const startsAt = (dateTime ? parseTime(dateTime) : localTime(date ?? undefined))?.toISOString()
  if (!startsAt || event.status === 'cancelled') return []
  const key = event.id || startsAt
  return [
    calendarEvent({
      instanceId: `${sourceId}:${key}`,
      eventId: event.recurringEventId ?? key,
      name: event.summary?.trim() || 'Untitled Event',
      description: event.description?.trim() ?? '',
      location: event.location?.trim() ?? '',
      startsAt,
      endsAt: endOf(event.end)?.toISOString() ?? null,
      allDay: !dateTime,
      recurrenceDescription: event.recurringEventId ? 'Repeating event' : null,
      htmlLink: event.htmlLink ?? null,
      sourceId,
      sourceKind: 'google',
    }),
  ]
}

export async function loadGoogleEvents(calendarId: string, { start, end }: TimeRange): Promise<CalendarEvent[]> {
  const range = { timeMin: start.toISOString(), timeMax: end.toISOString() }
  const query = new URLSearchParams({ ...range, singleEvents: 'true', orderBy: 'startTime', maxResults: '250' })
  const events: GoogleEvent[] = []
  for (let page = 0; page < maxPages; page++) {
    type Page = { items?: GoogleEvent[]; nextPageToken?: string }
    const { items = [], nextPageToken } = (await googleCalendarFetch<Page>(`${eventsPath(calendarId)}?${query}`)) ?? {}
    events.push(...items)
    if (!nextPageToken) break
    query.set('pageToken', nextPageToken)
  }
  return events.flatMap((event) => googleEventToCalendarEvent(event, googleSourceId(calendarId)))
}

/** Null while the form names no span of time. */
export function spanOfForm({ allDay, startDate, startTime, endDate, endTime }: EventFields): TimeRange | null {
  const start = localTime(startDate, allDay ? undefined : startTime)
  const end = localTime(endDate || startDate, allDay ? undefined : endTime || startTime)
  return start && end && end >= start ? { start, end: allDay ? addDays(end, 1) : end } : null
}

function eventFormToGoogleEvent(form: EventFields): GoogleEvent {
  const span = spanOfForm(form)
  if (!span) throw new Error('The event ends before it starts.')
  // A change keeps the fields that it doesn't name, and an event can't have both.
  const timeOf = (time: Date) =>
    form.allDay ? { date: dayKeyOf(time), dateTime: null } : { date: null, dateTime: time.toISOString() }
  const { name, description = '', location = '' } = form
  return {
    summary: name.trim() || 'Untitled Event',
    description,
    location,
    start: timeOf(span.start),
    end: timeOf(span.end),
  }
}

export async function createGoogleEvent(calendarId: string, form: EventFields): Promise<void> {
  await googleCalendarFetch(eventsPath(calendarId), 'POST', eventFormToGoogleEvent(form))
}

const pathOf = ({ sourceId }: CalendarEvent, id: string) =>
  `${eventsPath(sourceId.slice(googleSourceId('').length))}/${encodeURIComponent(id)}`

/** This occurrence alone: its dates, written to the series, would take all earlier occurrences away. */
export async function updateGoogleEvent(event: CalendarEvent, form: EventFields): Promise<void> {
  const path = pathOf(event, event.instanceId.slice(event.sourceId.length + 1))
  await googleCalendarFetch(path, 'PATCH', eventFormToGoogleEvent(form))
}
/** With its whole series. */
export async function deleteGoogleEvent(event: CalendarEvent): Promise<void> {
  await googleCalendarFetch(pathOf(event, event.eventId), 'DELETE')
}
