import type {
  PcoArrangement,
  PcoCalendarEvent,
  PcoLiveStatus,
  PcoSongSummary,
  PlanSummary,
  PlanTeamMember,
} from './records.ts'

type Pointer = { id: string; type?: string }
/** One record of a JSON:API answer. */
export interface Resource extends Pointer {
  attributes?: Record<string, unknown>
  relationships?: Record<string, { data?: Pointer | Pointer[] | null } | undefined>
  links?: Record<string, unknown>
}
export interface Answer<Data = Resource> {
  data?: Data
  included?: Resource[]
  meta?: { next?: { offset?: unknown } }
}
export type ListAnswer = Answer<Resource[]>

export function textIn(resource: Resource | undefined, name: string): string | undefined {
  const value = resource?.attributes?.[name]
  return typeof value === 'string' || typeof value === 'number' ? String(value) : undefined
}
export function numberIn(resource: Resource | undefined, name: string): number | undefined {
  const value = resource?.attributes?.[name]
  return typeof value === 'number' ? value : undefined
}
export const relatedTo = (resource: Resource | undefined, name: string): Pointer[] =>
  [resource?.relationships?.[name]?.data ?? []].flat()
export const relatedId = (resource: Resource | undefined, name: string): string | undefined =>
  relatedTo(resource, name)[0]?.id
export const includedOf = ({ included = [] }: Answer<unknown>, type: string): Resource[] =>
  included.filter((resource) => resource.type === type)
export const byId = (resources: Resource[]): Map<string | undefined, Resource> =>
  new Map(resources.map((resource) => [resource.id, resource]))

export const toPlanSummary = (plan: Resource): PlanSummary => ({
  id: plan.id,
  title: textIn(plan, 'title'),
  seriesTitle: textIn(plan, 'series_title'),
  dates: textIn(plan, 'dates'),
  sortDate: textIn(plan, 'sort_date'),
  publicUrl: textIn(plan, 'public_url'),
  createdAt: textIn(plan, 'created_at'),
  updatedAt: textIn(plan, 'updated_at'),
})

export const toTeamMember = (member: Resource): PlanTeamMember => ({
  id: member.id,
  name: textIn(member, 'name') ?? '',
  position: textIn(member, 'team_position_name') ?? '',
  status: textIn(member, 'status'),
  photoUrl: textIn(member, 'photo_thumbnail'),
})

export const toSongSummary = (song: Resource): PcoSongSummary => ({
  id: song.id,
  title: textIn(song, 'title') ?? '',
  author: textIn(song, 'author'),
  ccliNumber: textIn(song, 'ccli_number'),
  copyright: textIn(song, 'copyright'),
})

export function toArrangement(arrangement: Resource): PcoArrangement {
  const { sequence, is_default: isDefault } = arrangement.attributes ?? {}
  return {
    id: arrangement.id,
    name: textIn(arrangement, 'name'),
    key: textIn(arrangement, 'chord_chart_key'),
    bpm: numberIn(arrangement, 'bpm'),
    meter: textIn(arrangement, 'meter'),
    lyrics: textIn(arrangement, 'lyrics'),
    chordChart: textIn(arrangement, 'chord_chart'),
    sequence: Array.isArray(sequence) ? sequence.filter((name) => typeof name === 'string') : undefined,
    isDefault: isDefault === true,
  }
}

/** The first service of a plan; rehearsals are among its times too. */
export function serviceStartOf({ data = [] }: ListAnswer): string | undefined {
  const services = data.filter((time) => textIn(time, 'time_type') === 'service')
  const starts = services.flatMap((time) => textIn(time, 'starts_at') ?? [])
  return starts.sort((a, b) => Date.parse(a) - Date.parse(b))[0]
}

export function parsePcoLiveStatus(answer: Answer): PcoLiveStatus {
  const sequences = includedOf(answer, 'Item').map((item) => [item.id, numberIn(item, 'sequence') ?? 0] as const)
  return {
    hasController: Boolean(answer.data?.links?.['controller'] ?? relatedId(answer.data, 'controller')),
    currentItemId: relatedId(includedOf(answer, 'ItemTime')[0], 'item') ?? null,
    itemSequenceById: Object.fromEntries(sequences.filter(([id]) => id)),
  }
}

export const eventsPerPage = ({ perPage = 25 }: { perPage?: number } = {}): number =>
  Math.min(100, Math.max(1, Math.floor(perPage)))

export function parsePcoEventInstances(answer: ListAnswer): PcoCalendarEvent[] {
  const events = byId(includedOf(answer, 'Event'))
  return (answer.data ?? []).map((instance) => {
    const eventId = relatedId(instance, 'event')
    const event = events.get(eventId)
    return {
      instanceId: instance.id ?? '',
      eventId: eventId ?? '',
      name: textIn(event, 'name') || textIn(instance, 'name') || 'Untitled Event',
      description: textIn(event, 'description') || textIn(event, 'summary') || '',
      startsAt: textIn(instance, 'starts_at') ?? null,
      endsAt: textIn(instance, 'ends_at') ?? null,
      allDay: instance.attributes?.['all_day_event'] === true,
      location: textIn(instance, 'location') ?? '',
      imageUrl: textIn(instance, 'image_url') || textIn(event, 'image_url') || null,
      recurrenceDescription: textIn(instance, 'recurrence_description') ?? null,
      churchCenterUrl: textIn(instance, 'church_center_url') ?? null,
    }
  })
}
