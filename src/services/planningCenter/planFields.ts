import type { PlanDetails } from './records.ts'

export interface PlanField {
  id: string
  path: string
  name: string
  type: 'string' | 'date' | 'number' | 'array'
  description?: string
  example?: string
  children?: PlanField[]
}
export interface PlanFieldCategory {
  id: string
  name: string
  icon: string
  fields: PlanField[]
}
export interface FieldContext {
  planId?: string
  songIndex?: number
  index?: number
}

type Row = [path: string, name: string, type: PlanField['type'], description?: string, example?: string]
const field = ([path, name, type, description, example]: Row): PlanField => ({
  id: path,
  path,
  name,
  type,
  ...(description && { description }),
  ...(example && { example }),
})
const fields = (...rows: Row[]) => rows.map(field)

/** What a text can be bound to. */
export const planFieldCategories: PlanFieldCategory[] = [
  {
    id: 'plan',
    name: 'Service Plan',
    icon: 'calendar',
    fields: fields(
      ['plan.title', 'Plan Title', 'string', 'The title of the service plan', 'Sunday Morning Service'],
      ['plan.seriesTitle', 'Series Title', 'string', 'The series this plan belongs to', 'Summer of Faith'],
      ['plan.date', 'Plan Date', 'date', 'The date of the service', 'January 12, 2026'],
      ['plan.shortDate', 'Short Date', 'string', 'Short formatted date', 'Jan 12'],
    ),
  },
  {
    id: 'song',
    name: 'Current Song',
    icon: 'music',
    fields: fields(
      ['song.title', 'Song Title', 'string', 'Title of the current song', 'Amazing Grace'],
      ['song.author', 'Song Author', 'string', 'Author/composer of the song', 'Alex Morgan'],
      ['song.ccli', 'CCLI Number', 'string', 'CCLI license number', '22025'],
      ['song.key', 'Song Key', 'string', 'Musical key of the song', 'G'],
      ['song.bpm', 'Tempo (BPM)', 'number', 'Tempo in beats per minute', '72'],
      ['song.copyright', 'Copyright', 'string', 'Copyright information', '© 1779 Public Domain'],
    ),
  },
  {
    id: 'team',
    name: 'Team',
    icon: 'users',
    fields: [
      field(['team.worship_leader', 'Worship Leader', 'string', 'Name of the worship leader', 'Robin Lane']),
      field(['team.speaker', 'Speaker', 'string', 'Name of the speaker/pastor', 'Jordan Hale']),
      {
        ...field(['team.members', 'All Team Members', 'array', 'List of all team members']),
        children: fields(['team.member.name', 'Member Name', 'string'], ['team.member.position', 'Position', 'string']),
      },
    ],
  },
  {
    id: 'items',
    name: 'Service Items',
    icon: 'list',
    fields: fields(
      ['items.count', 'Item Count', 'number', 'Total number of items in the service'],
      ['items.songs.count', 'Song Count', 'number', 'Number of songs in the service'],
    ),
  },
]

/** The page's own reading would make a date of almost any text with a number in it. */
function readPlanDate(text: string): Date | null {
  const isDay = /^\d{4}-\d\d-\d\d$/.test(text)
  if (!isDay && !/^([A-Za-z]+ \d{1,2},|\d{1,2} [A-Za-z]+) \d{4}$/.test(text)) return null
  const date = new Date(isDay ? `${text}T00:00` : text)
  return Number.isNaN(date.getTime()) ? null : date
}
const writeDate = (dates: string | undefined, form: Intl.DateTimeFormatOptions) =>
  dates && (readPlanDate(dates.trim())?.toLocaleDateString('en-US', form) ?? dates)

export function readPlanField({ plan, items, team }: PlanDetails, path: string, context: FieldContext) {
  const [, number, property] = /^team\.member(?:\[(\d+)\])?\.(name|position)$/.exec(path) ?? []
  if (property) return team[Number(number ?? context.index ?? 0)]?.[property as 'name' | 'position']
  const songs = items.flatMap(({ song }) => song ?? [])
  const song = songs[context.songIndex ?? 0]
  const holding = (words: RegExp) => team.find(({ position }) => words.test(position))?.name
  const values = new Map([
    ['plan.title', plan.title],
    ['plan.seriesTitle', plan.seriesTitle],
    ['plan.date', writeDate(plan.dates, { weekday: 'long', month: 'long', day: 'numeric', year: 'numeric' })],
    ['plan.shortDate', writeDate(plan.dates, { month: 'short', day: 'numeric' })],
    ['song.title', song?.title],
    ['song.author', song?.author],
    ['song.copyright', song?.copyright],
    ['song.ccli', song?.ccliNumber],
    ['song.key', song?.key],
    ['song.bpm', song?.bpm?.toString()],
    ['team.worship_leader', holding(/worship|leader/i)],
    ['team.speaker', holding(/speaker|pastor|teaching/i)],
    ['items.count', String(items.length)],
    ['items.songs.count', String(songs.length)],
  ])
  return values.get(path)
}
