/** "call-and-response" gives "Call and Response". */
export function roleLabelFromId(id: string): string {
  const words = id.split(/[-_\s]+/).filter(Boolean)
  const isSmall = (word: string, position: number) => position > 0 && ['and', 'of', 'or', 'the'].includes(word)
  return words.map((word, at) => (isSmall(word, at) ? word : word[0]!.toUpperCase() + word.slice(1))).join(' ')
}

const labels: Record<string, string> = { cta: 'Call to Action', image: 'Media' }
export const builtInRoleLabel = (id: string): string => labels[id] ?? roleLabelFromId(id)

/** Id and, where its words are laid out like those of another role, that role. */
export const slideRoles: [id: string, pourLike?: string][] = [
  ['generic'],
  ['title'],
  ['sermon-title', 'title'],
  ['lyrics'],
  ['scripture'],
  ['quote'],
  ['bullets'],
  ['key_point'],
  ['call-and-response'],
  ['event'],
  ['announcement', 'event'],
  ['offering', 'event'],
  ['kids', 'event'],
  ['image'],
  ['countdown'],
  ['nameplate'],
  ['question'],
  ['scoreboard'],
  ['leaderboard'],
  ['game'],
  ['takeaway-cover', 'title'],
  ['takeaway-closing', 'generic'],
  ['broadcast-mask'],
  ['blank'],
]

const specialRoles = 'image countdown nameplate question scoreboard leaderboard game blank broadcast-mask'.split(' ')
const builtInPourLike = (role: string) => slideRoles.find(([id]) => id === role)?.slice(1) as string[] | undefined
/** Whose templates stand in for a role's. Plain words look right on a general template; a game or a countdown doesn't. */
export const fallbackRolesOf = (role: string, pourLike = builtInPourLike(role) ?? []): string[] =>
  specialRoles.includes(role) ? pourLike : [...pourLike, 'generic']
