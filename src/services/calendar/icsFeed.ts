import { addDays, DAY_MS, dayKeyOf, parseIcsDateValue, touches, type CalendarDate, type TimeRange } from './dates.ts'
import { calendarEvent, type CalendarEvent } from './events.ts'
import { expandRecurrence, parseRecurrenceRule } from './recurrence.ts'

interface ContentLine {
  name: string
  params: Record<string, string>
  value: string
}
interface FeedEvent {
  uid: string
  summary: string
  description: string
  location: string
  start: CalendarDate
  lengthMs: number
  rrule: string | undefined
  exdates: CalendarDate[]
  /** The occurrence of its series that it replaces. */
  recurrenceId: CalendarDate | null
  cancelled: boolean
}

export const normalizeFeedAddress = (address: string): string =>
  address
    .trim()
    .replace(/^webcals?:\/\//i, 'https://')
    .replace(/^(?![a-z][a-z\d+.-]*:)/i, 'https://')

export async function fetchIcsFeed(given: string): Promise<string> {
  const address = normalizeFeedAddress(given)
  const fromHost = await globalThis.desktopAPI?.calendar.fetchIcs(address)
  if (fromHost?.ok) return fromHost.text
  if (fromHost?.error) throw new Error(fromHost.error)
  if (fromHost)
    throw new Error(fromHost.status ? `Feed responded ${fromHost.status}.` : 'Feed responded with an error.')
  const answer = await fetch(address).catch((error: unknown) => {
    if (!(error instanceof TypeError)) throw error
    throw new Error('This feed blocks browser requests. Open Hesk Editor on the desktop to subscribe to it.')
  })
  if (!answer.ok) throw new Error(`Feed responded ${answer.status}.`)
  return answer.text()
}

/** Colons and semicolons between quotes belong to their parameter. */
function parseIcsContentLine(line: string): ContentLine | null {
  const [, head = '', value = ''] = /^((?:[^":]|"[^"]*")*):(.*)$/s.exec(line) ?? []
  const [first = '', ...pieces] = head.match(/(?:[^";]|"[^"]*")+/g) ?? []
  const params = pieces.flatMap((piece) => {
    const [, name, text = ''] = /^([^=]*)=(.*)$/s.exec(piece) ?? []
    return name === undefined ? [] : [[name.trim().toUpperCase(), text.trim().replace(/^"(.*)"$/s, '$1')] as const]
  })
  return first.trim() ? { name: first.trim().toUpperCase(), params: Object.fromEntries(params), value } : null
}

/** The own lines of each event: an alarm inside it has a description and a duration too. */
function eventBlocks(text: string): ContentLine[][] {
  const blocks: ContentLine[][] = []
  const open: string[] = []
  for (const unfolded of text.replace(/\r?\n[ \t]/g, '').split(/\r?\n/)) {
    const line = parseIcsContentLine(unfolded)
    if (line?.name === 'BEGIN') open.push(line.value.trim().toUpperCase())
    if (line?.name === 'END') open.pop()
    else if (line?.name === 'BEGIN' && open.at(-1) === 'VEVENT') blocks.push([])
    else if (line && open.at(-1) === 'VEVENT') blocks.at(-1)!.push(line)
  }
  return blocks
}

const unescapeText = (value = '') =>
  value.replace(/\\([nN,;\\])/g, (_escape, letter: string) => (letter.toLowerCase() === 'n' ? '\n' : letter)).trim()

function parseDurationMs(value = ''): number | null {
  const found = /^\+?P(?:(\d+)W)?(?:(\d+)D)?(?:T(?:(\d+)H)?(?:(\d+)M)?(?:(\d+)S)?)?$/i.exec(value.trim())
  const unitsMs = [7 * DAY_MS, DAY_MS, 3_600_000, 60_000, 1000]
  return found && unitsMs.reduce((sum, unitMs, index) => sum + Number(found[index + 1] ?? 0) * unitMs, 0)
}

function parseVEvent(lines: ContentLine[]): FeedEvent | null {
  const last = new Map(lines.map((line) => [line.name, line]))
  const text = (name: string) => last.get(name)?.value.trim()
  const date = (name: string) => parseIcsDateValue(text(name) ?? '', last.get(name)?.params)
  const [start, end] = [date('DTSTART'), date('DTEND')]
  if (!start) return null
  const lengthMs = end ? end.date.getTime() - start.date.getTime() : parseDurationMs(text('DURATION'))
  return {
    uid: text('UID') ?? '',
    summary: unescapeText(text('SUMMARY')),
    description: unescapeText(text('DESCRIPTION')),
    location: unescapeText(text('LOCATION')),
    start,
    lengthMs: Math.max(0, lengthMs ?? 0) || (start.dateOnly ? DAY_MS : 0),
    rrule: text('RRULE'),
    exdates: lines
      .filter(({ name }) => name === 'EXDATE')
      .flatMap(({ value, params }) => value.split(',').flatMap((one) => parseIcsDateValue(one, params) ?? [])),
    recurrenceId: date('RECURRENCE-ID'),
    cancelled: text('STATUS')?.toUpperCase() === 'CANCELLED',
  }
}

function startsOf({ start, lengthMs, rrule }: FeedEvent, range: TimeRange): Date[] {
  // An event without a length is there at its instant, also at the very start of the range.
  const spanMs = Math.max(1, lengthMs)
  if (rrule) return expandRecurrence(start.date, parseRecurrenceRule(rrule), range, spanMs)
  return touches(start.date, spanMs, range) ? [start.date] : []
}

function instancesOf(master: FeedEvent, overrides: FeedEvent[], range: TimeRange) {
  const excluded = [...master.exdates, ...overrides.flatMap(({ recurrenceId }) => recurrenceId ?? [])]
  const isExcluded = (start: Date) =>
    excluded.some(({ date, dateOnly }) => (dateOnly ? dayKeyOf(date) === dayKeyOf(start) : +date === +start))
  const own = startsOf(master, range).filter((start) => !isExcluded(start))
  const moved = overrides
    .filter(({ cancelled }) => !cancelled)
    .flatMap((event) => startsOf({ ...event, rrule: undefined }, range).map((start) => ({ event, start })))
  return [...own.map((start) => ({ event: master, start })), ...moved]
}

/** A feed names the day after the last one as the end of an all-day event. */
function endOf({ start: { dateOnly }, lengthMs }: FeedEvent, start: Date): Date | null {
  if (dateOnly) return addDays(start, Math.max(0, Math.round(lengthMs / DAY_MS) - 1))
  return lengthMs ? new Date(start.getTime() + lengthMs) : null
}

type FeedInstance = ReturnType<typeof instancesOf>[number]
const icsInstanceToCalendarEvent = ({ event, start }: FeedInstance, sourceId: string, index: number): CalendarEvent =>
  calendarEvent({
    instanceId: [sourceId, event.uid || 'event', start.getTime(), index].join(':'),
    eventId: event.uid || `${sourceId}:${index}`,
    name: event.summary || 'Untitled Event',
    description: event.description,
    location: event.location,
    startsAt: start.toISOString(),
    endsAt: endOf(event, start)?.toJSON() ?? null,
    allDay: event.start.dateOnly,
    recurrenceDescription: event.rrule || event.recurrenceId ? 'Repeating event' : null,
    sourceId,
    sourceKind: 'ics',
  })

/** The occurrences that reach into the range, earliest first. What can't be read is left out. */
export function expandIcsEvents(text: string, range: TimeRange, sourceId: string): CalendarEvent[] {
  const events = eventBlocks(text).flatMap((lines) => parseVEvent(lines) ?? [])
  const overrides = new Map<string, FeedEvent[]>()
  for (const event of events.filter(({ recurrenceId }) => recurrenceId))
    overrides.set(event.uid, [...(overrides.get(event.uid) ?? []), event])
  return events
    .filter(({ recurrenceId, cancelled }) => !recurrenceId && !cancelled)
    .flatMap((master) => instancesOf(master, overrides.get(master.uid) ?? [], range))
    .sort((a, b) => a.start.getTime() - b.start.getTime())
    .map((instance, index) => icsInstanceToCalendarEvent(instance, sourceId, index))
}
