import { roleSchemaFor } from '../pour/roleSchemas.ts'

export interface SlideTypeOption {
  id: string
  label: string
}

/** Their slides show what only the audience service or a running timer can fill in. */
const liveRoles = ['question', 'game', 'countdown', 'scoreboard', 'leaderboard']
export const preferredAddSlideKinds = ['blank', 'lyrics', 'scripture', 'title', 'generic', 'image', 'announcement']
const otherWords: Record<string, string> = {
  lyrics: 'song hymn chords worship',
  scripture: 'bible verse passage reading',
  generic: 'text',
  image: 'picture photo video',
  bullets: 'list points',
  nameplate: 'lower third speaker',
  'call-and-response': 'liturgy responsive reading',
}

/** The usual kinds first. */
export function buildAddSlideOptions(roles: readonly SlideTypeOption[]): SlideTypeOption[] {
  const rank = ({ id }: SlideTypeOption) =>
    preferredAddSlideKinds.includes(id) ? preferredAddSlideKinds.indexOf(id) : 99
  return roles.filter(({ id }) => !liveRoles.includes(id)).toSorted((a, b) => rank(a) - rank(b))
}

export function filterSlideTypeOptions(options: readonly SlideTypeOption[], search: string): SlideTypeOption[] {
  const wanted = search.trim().toLowerCase()
  return options.filter(({ id, label }) => `${label} ${otherWords[id] ?? ''}`.toLowerCase().includes(wanted))
}

/** Kinds that are made from details; the others are added at once and written on. */
export const opensQuickCreate = (role: string): boolean => role !== 'generic' && roleSchemaFor(role) !== undefined

export type SourceKind = 'passage' | 'song' | 'event' | 'reading'
export function sourceKindOf(role: string): SourceKind | null {
  if (role === 'scripture') return 'passage'
  if (role === 'lyrics') return 'song'
  if (role === 'call-and-response') return 'reading'
  return roleSchemaFor(role)?.fields.some(({ slot }) => slot === 'date') ? 'event' : null
}
