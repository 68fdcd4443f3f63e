import { afterEach, beforeEach, expect, test } from 'vitest'
import { googleSettings } from '../google/googleSettings.ts'
import { storeGoogleDriveToken } from '../google/googleToken.ts'
import { startLoopback } from '../planningCenter/loopbackPlanningCenter.ts'
import { localTime, weeksOf } from './dates.ts'
import { calendarEventToEventFields, groupByDay, type SourceKind } from './events.ts'
import { eventSlideValues } from './eventTexts.ts'
import { deleteGoogleEvent, updateGoogleEvent } from './googleCalendar.ts'
import { loadCalendarSource } from './sources.ts'

let server: Awaited<ReturnType<typeof startLoopback>>
const range = { start: localTime('2025-05-01')!, end: localTime('2025-06-01')! }
const load = (kind: SourceKind, ref: string) =>
  loadCalendarSource(
    { id: `${kind}:${ref}`, kind, ref, label: '', enabled: true, color: '' },
    { range, labelOfDestination: String },
  )
const events = '/calendar/v3/calendars/church/events'

beforeEach(async () => {
  server = await startLoopback({})
  googleSettings.apiHost = server.address
  await storeGoogleDriveToken({ access_token: 'token', expires_at: Date.now() + 1e6, email: '', name: '' })
})
afterEach(() => server.close())

test('a feed shows a series without what was left out, moved or cancelled', async () => {
  const event = (...lines: string[]) => ['BEGIN:VEVENT', ...lines, 'END:VEVENT']
  const text = [
    'BEGIN:VCALENDAR',
    ...event(
      'UID:1',
      'SUMMARY:Choir\\, all',
      'DTSTART:20250424T190000',
      'DURATION:PT1H30M',
      'RRULE:FREQ=WEEKLY',
      'EXDATE;VALUE=DATE:20250508',
      'DESCRIPTION;ALTREP="cid:a;b":Bring\\nyour ',
      ' <b>book</b>',
      'BEGIN:VALARM',
      'DESCRIPTION:Reminder',
      'DURATION:PT5M',
      'END:VALARM',
    ),
    ...event('UID:1', 'SUMMARY:Moved', 'RECURRENCE-ID:20250515T190000', 'DTSTART:20250516T180000'),
    ...event('UID:1', 'RECURRENCE-ID:20250522T190000', 'DTSTART:20250522T190000', 'STATUS:CANCELLED'),
    ...event('UID:2', 'SUMMARY:Camp', 'DTSTART;VALUE=DATE:20250502', 'DTEND;VALUE=DATE:20250505'),
    ...event('UID:3', 'SUMMARY:No start', 'nonsense'),
    'END:VCALENDAR',
  ].join('\r\n')
  server.routes['GET /feed'] = { text }
  const found = (await load('ics', `${server.address}/feed`)).events
  const choir = { title: 'Choir, all', time: '7:00 PM – 8:30 PM', description: 'Bring\nyour book' }
  expect(found.map((event) => eventSlideValues(calendarEventToEventFields(event)))).toMatchObject([
    { ...choir, date: 'Thursday, May 1' },
    { title: 'Camp', date: 'May 2 – May 4', time: '' },
    { title: 'Moved', date: 'Friday, May 16', time: '6:00 PM' },
    { ...choir, date: 'Thursday, May 29' },
  ])
  const days = [...groupByDay(found, weeksOf(2025, 4).flat())].filter(([, listed]) => listed.length)
  expect(days.map(([day]) => day.slice(8))).toEqual(['01', '02', '03', '04', '16', '29'])
})

test("an occurrence of Google's is changed by itself, and deleted with its series", async () => {
  const day = { start: { date: '2025-05-05' }, end: { date: '2025-05-06' } }
  server.routes[`GET ${events}`] = ({ query }) =>
    query.has('pageToken')
      ? { items: [{ id: 'series_5', recurringEventId: 'series', ...day }] }
      : { items: [{ id: 'off', status: 'cancelled', ...day }, { id: 'no start' }], nextPageToken: 'more' }
  Object.assign(server.routes, { [`PATCH ${events}/series_5`]: {}, [`DELETE ${events}/series`]: { status: 204 } })
  const [event, ...others] = (await load('google', 'church')).events
  const fields = calendarEventToEventFields(event!)
  expect([fields, others]).toMatchObject([{ allDay: true, startDate: '2025-05-05', endDate: '2025-05-05' }, []])
  await updateGoogleEvent(event!, fields)
  expect(server.calls.at(-1)!.body).toMatchObject(day)
  await deleteGoogleEvent(event!)
})

test.each([
  [401, '', 'Your Google sign-in expired. Reconnect to continue.', true],
  [403, 'Insufficient scopes', 'Google needs calendar permission. Reconnect to grant it.', true],
  [403, 'Rate limit', 'Google Calendar refused the request.', false],
  [500, '', 'Google Calendar request failed (500).', false],
])('Google answering %i %s is told as the failure of that calendar', async (status, text, error, needsReconnect) => {
  server.routes[`GET ${events}`] = { status, text }
  expect(await load('google', 'church')).toMatchObject({ events: [], error, needsReconnect })
})
