import type { Layer } from '../../layers/layer.ts'
import type { PourFields } from './pourItems.ts'
import { roleOfLayer } from './roles.ts'

export type EventContent = Partial<
  Record<'name' | 'date' | 'time' | 'location' | 'description' | 'cta', string | undefined>
>
const facts = ['date', 'time', 'location'] as const

/** What a template has no box for joins its details, else its date, else its place. */
export function eventRoleContents(
  event: EventContent,
  roles: ReadonlySet<string>,
): { role: string; content: string }[] {
  const joined = (parts: (string | undefined)[], between: string) =>
    parts
      .map((part) => part?.trim())
      .filter(Boolean)
      .join(between)
  const contents: Record<string, string | undefined> = { heading: event.name, cta: event.cta }
  for (const role of facts) if (roles.has(role)) contents[role] = event[role]?.trim()
  const overflow = joined(
    facts.map((role) => (roles.has(role) ? '' : event[role])),
    ' · ',
  )
  const host = (['date', 'location'] as const).find((role) => contents[role])
  if (roles.has('body')) contents['body'] = joined([overflow, event.description], '\n\n')
  else if (host) contents[host] = joined([contents[host], overflow], ' · ')
  return Object.entries(contents).flatMap(([role, content]) => (content?.trim() ? { role, content } : []))
}

/** An event's fields as these boxes can show them. What still finds no place stays, to be reported. */
export function foldEventFields(fields: PourFields, boxes: readonly Layer[]): PourFields {
  const roles = new Set(boxes.map(roleOfLayer))
  // One box of the three is shared by them all.
  if (facts.some((role) => roles.has(role))) return fields
  const { date, time, location, description, ...rest } = fields
  const body = eventRoleContents({ date, time, location, description }, roles)[0]?.content
  return body ? { ...rest, description: body } : fields
}
