import { roleSchemaFor } from '../pour/roleSchemas.ts'
import { initialKindState } from './kindState.ts'

export interface SlideTypeOption {
  id: string
  label: string
}

/** They are made of questions, or open a form, and have no role of their own. */
const requestKinds = [
  { id: 'poll', label: 'Poll' },
  { id: 'trivia', label: 'Trivia quiz' },
]
export const phoneFormType = { id: 'form', label: 'Phone form' }
/** A file of its own that begins with the theme's title slide, as the template wrote it. */
export const plainDesignType = { id: 'plain-design', label: 'Plain design' }
export const preferredAddSlideKinds = ['blank', 'lyrics', 'scripture', 'title', 'generic', 'image', 'announcement']
const otherWords: Record<string, string> = {
  lyrics: 'song hymn chords worship',
  scripture: 'bible verse passage reading',
  generic: 'text',
  image: 'picture photo video',
  bullets: 'list points',
  nameplate: 'lower third speaker',
  'call-and-response': 'liturgy responsive reading',
  countdown: 'timer clock',
  game: 'crowd play phones',
  poll: 'vote survey question',
  trivia: 'game question',
  'plain-design': 'empty new file flyer poster',
}

/** The usual kinds first, then those that were picked lately. */
export function buildAddSlideOptions(
  roles: readonly SlideTypeOption[],
  recent: readonly string[] = [],
): SlideTypeOption[] {
  const first = [...preferredAddSlideKinds, ...recent]
  const rank = ({ id }: SlideTypeOption) => (first.includes(id) ? first.indexOf(id) : first.length)
  return [...roles, ...requestKinds].toSorted((a, b) => rank(a) - rank(b))
}

export function filterSlideTypeOptions(options: readonly SlideTypeOption[], search: string): SlideTypeOption[] {
  const wanted = search.trim().toLowerCase()
  return options.filter(({ id, label }) => `${label} ${otherWords[id] ?? ''}`.toLowerCase().includes(wanted))
}

/** Kinds that are made from details; the others are added at once and written on. */
export const opensQuickCreate = (role: string): boolean =>
  role !== 'generic' && Boolean(roleSchemaFor(role) ?? initialKindState(role))

export type SourceKind = 'passage' | 'song' | 'event' | 'reading'
export function sourceKindOf(role: string): SourceKind | null {
  if (role === 'scripture') return 'passage'
  if (role === 'lyrics') return 'song'
  if (role === 'call-and-response') return 'reading'
  return roleSchemaFor(role)?.fields.some(({ slot }) => slot === 'date') ? 'event' : null
}
