import { errorText } from '../app/errorText.ts'
import { readSettingsFile, writeSettingsFile } from '../app/settingsFiles.ts'
import { restoredPlanningCenter, type PlanSummary } from '../planningCenter/index.ts'
import { withKeyLock } from '../projectFolder/project/projectPathLock.ts'
import { UnreadableFileError } from '../projectFolder/project/swatchesFile.ts'
import { parseRecord } from '../projectFolder/storage/readRecord.ts'
import type { TimeRange } from './dates.ts'
import { calendarEvent, CalendarReconnectError, type CalendarEvent, type SourceKind } from './events.ts'
import { loadGoogleEvents } from './googleCalendar.ts'
import { expandIcsEvents, fetchIcsFeed } from './icsFeed.ts'
import { describeRecurrence, ruleToRecurrenceForm } from './recurrenceForm.ts'
import { expandScheduleOccurrences, type Schedule } from './schedules.ts'
import { loadScheduleRegistry } from './scheduleStore.ts'

export interface CalendarSource {
  id: string
  kind: SourceKind
  label: string
  /** A Google calendar's id, or a feed's address. */
  ref: string
  enabled: boolean
  color: string
}
export interface CalendarSourceResult {
  source: CalendarSource
  events: CalendarEvent[]
  error: string | null
  needsReconnect: boolean
}
export interface CalendarContext {
  range: TimeRange
  /** What an output is called; nothing for one that is gone. */
  labelOfDestination: (id: string) => string | undefined
}

const fileName = 'calendars.json'
const colors = ['#4a9eff', '#3fb68b', '#b388ff', '#f08c3a', '#f06ba8', '#e3c341', '#4dd0e1', '#e5534b']
const builtIn = (
  [
    ['pco-plan', 'Planning Center plans'],
    ['pco', 'Planning Center calendar'],
    ['schedule', 'Scheduled playback'],
  ] as const
).map(([kind, label], index): CalendarSource => ({
  id: kind,
  kind,
  label,
  ref: '',
  enabled: true,
  color: colors[index]!,
}))

export const planSource = builtIn[0]!
export const isBuiltInSource = ({ id }: CalendarSource): boolean => builtIn.some((source) => source.id === id)

export async function readCalendarSources(): Promise<CalendarSource[]> {
  const bytes = await readSettingsFile(fileName)
  const sources = bytes ? parseRecord<{ sources?: CalendarSource[] }>(bytes)?.sources : []
  if (!Array.isArray(sources)) throw new UnreadableFileError(fileName)
  return [...builtIn.filter(({ id }) => !sources.some((source) => source.id === id)), ...sources]
}
export const changeCalendarSources = (change: (sources: CalendarSource[]) => CalendarSource[]) =>
  withKeyLock(fileName, async () => {
    const sources = change(await readCalendarSources())
    await writeSettingsFile(fileName, { sources })
    return sources
  })

/** Shown, in a colour of its own. One that is there already is only shown. */
export function withSource(sources: CalendarSource[], added: Omit<CalendarSource, 'enabled' | 'color'>) {
  if (sources.some(({ id }) => id === added.id))
    return sources.map((source) => (source.id === added.id ? { ...source, enabled: true } : source))
  const free = colors.find((color) => !sources.some((source) => source.color === color))
  return [...sources, { ...added, enabled: true, color: free ?? colors[sources.length % colors.length]! }]
}

function planToCalendarEvent(plan: PlanSummary, sourceId: string): CalendarEvent {
  const { id, title, seriesTitle, serviceStartsAt, sortDate } = plan
  return calendarEvent({
    instanceId: `${sourceId}:${id}`,
    eventId: id,
    name: title || seriesTitle || 'Untitled plan',
    description: seriesTitle ?? '',
    startsAt: serviceStartsAt ?? (sortDate ? `${sortDate.slice(0, 10)}T00:00:00` : null),
    allDay: !serviceStartsAt,
    sourceId,
    sourceKind: 'pco-plan',
    plan,
  })
}

function scheduleCalendarRows(schedule: Schedule, sourceId: string, context: CalendarContext): CalendarEvent[] {
  const { id: scheduleId, name, enabled, rrule, armDestinationIds } = schedule
  const targetLabels = armDestinationIds.flatMap((id) => context.labelOfDestination(id) ?? [])
  return expandScheduleOccurrences(schedule, context.range).map(({ startMs, endMs }) =>
    calendarEvent({
      instanceId: [sourceId, scheduleId, startMs].join(':'),
      eventId: scheduleId,
      name: enabled ? name : `${name} (paused)`,
      description: `Scheduled playback${targetLabels.length ? ` → ${targetLabels.join(', ')}` : ''}`,
      startsAt: new Date(startMs).toISOString(),
      endsAt: endMs === null ? null : new Date(endMs).toJSON(),
      recurrenceDescription: rrule ? describeRecurrence(ruleToRecurrenceForm(rrule)) : null,
      sourceId,
      sourceKind: 'schedule',
      schedule: { scheduleId, targetLabels, enabled },
    }),
  )
}

/** Not everybody uses Planning Center: being without it is no failure. */
async function loadPlanningCenter({ id: sourceId, kind }: CalendarSource): Promise<CalendarEvent[]> {
  const pco = await restoredPlanningCenter()
  if (!pco.isConnected()) return []
  if (kind === 'pco-plan')
    return (await pco.fetchPlans(25)).flatMap((plan) => (plan.serviceTypeId ? planToCalendarEvent(plan, sourceId) : []))
  const events = await pco.getUpcomingCalendarEvents({ perPage: 100 }).catch((error: unknown) => {
    if (![401, 403].includes((error as { status?: number }).status ?? 0)) throw error
    throw new CalendarReconnectError('Planning Center needs calendar permission. Reconnect to grant it.')
  })
  return events.map((event) =>
    calendarEvent({ ...event, instanceId: `${sourceId}:${event.instanceId}`, sourceId, sourceKind: 'pco' }),
  )
}

async function loadEvents(source: CalendarSource, context: CalendarContext): Promise<CalendarEvent[]> {
  const { id, kind, ref } = source
  if (kind === 'google') return loadGoogleEvents(ref, context.range)
  if (kind === 'ics') return expandIcsEvents(await fetchIcsFeed(ref), context.range, id)
  if (kind === 'schedule')
    return (await loadScheduleRegistry()).flatMap((one) => scheduleCalendarRows(one, id, context))
  return kind === 'pco' || kind === 'pco-plan' ? loadPlanningCenter(source) : []
}

/** Never fails: the other calendars are shown all the same. */
export const loadCalendarSource = (source: CalendarSource, context: CalendarContext): Promise<CalendarSourceResult> =>
  loadEvents(source, context).then(
    (events) => ({ source, events, error: null, needsReconnect: false }),
    (error: unknown) => ({
      source,
      events: [],
      error: errorText(error, 'Could not load this calendar'),
      needsReconnect: error instanceof CalendarReconnectError,
    }),
  )
