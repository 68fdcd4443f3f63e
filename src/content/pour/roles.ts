import type { Layer } from '../../layers/layer.ts'

/** Other names under which files and forms hold a role. */
const aliases = new Map(
  Object.entries({
    heading: ['title', 'headline', 'sermon-title'],
    subheading: ['subtitle'],
    body: ['text', 'lyrics', 'scripture', 'quote', 'bullets', 'points', 'point', 'information', 'description'],
    reference: ['attribution'],
    media: ['photo', 'image', 'hero-image'],
    question: ['trivia-question'],
  }).flatMap(([id, names]) => names.map((name) => [name, id] as const)),
)
export const normalizeRoleId = (role: string | undefined): string => aliases.get(role ?? '') ?? role ?? ''
/** What the user said a layer is for, else what was guessed; empty without either. */
export const roleOfLayer = (layer: Pick<Layer, 'role' | 'inferredRole'>): string =>
  normalizeRoleId(layer.role || layer.inferredRole)

export type TextKind =
  | 'title'
  | 'subtitle'
  | 'body'
  | 'scripture'
  | 'reference'
  | 'point'
  | 'lowerThird'
  | 'attribution'
  | 'other'
const kinds = new Map(
  Object.entries({
    title: ['title', 'heading', 'sermon-title'],
    subtitle: ['subtitle', 'subheading', 'caption'],
    body: ['body', 'text', 'information'],
    scripture: ['scripture'],
    reference: ['reference'],
    point: ['point'],
    lowerThird: ['lower-third', 'lowerthird'],
    attribution: ['attribution', 'author', 'credit'],
  }).flatMap(([kind, names]) => names.map((name) => [name, kind as TextKind] as const)),
)
/** Decides how small a text may get and how many lines it may take. */
export const roleCategoryOf = (role: string | undefined): TextKind => kinds.get(role?.toLowerCase() ?? '') ?? 'other'
export const roleFamilyOf = (role: string | undefined): TextKind => roleCategoryOf(normalizeRoleId(role))

/** Side text that says where the main text comes from. */
export const isAttributionRole = (role: string | undefined): boolean =>
  ['reference', 'attribution'].includes(roleFamilyOf(role))

/** Roles whose boxes take each other's words where a slide has no box of the role itself; the slot's own role first. */
const slots = [
  ['subheading', 'caption', 'cta'],
  ['body', 'question', 'call', 'response'],
  ['reference', 'author', 'credit', 'caption'],
]
export const rolesOfSlot = (role: string): readonly string[] => slots.find((slot) => slot.includes(role)) ?? [role]
export function areRolesCompatible(first: string | undefined, second: string | undefined): boolean {
  const [a, b] = [normalizeRoleId(first), normalizeRoleId(second)]
  return Boolean(a) && (a === b || slots.some((slot) => slot.includes(a) && slot.includes(b)))
}

const sizeFactors = new Map(
  Object.entries({ heading: 1, body: 0.65, call: 0.6, response: 0.6, question: 0.65, subheading: 0.45, date: 0.5 }),
)
/** How large a role's letters are beside those of a heading. */
export const roleSizeFactor = (role: string): number => sizeFactors.get(normalizeRoleId(role)) ?? 0.35

/** The text boxes of a role; without any, those of its family. */
export function textBoxesOfRole(layers: readonly Layer[], role: string): Layer[] {
  const texts = layers.filter((layer) => layer.type === 'text' && layer.text)
  const own = texts.filter((layer) => roleOfLayer(layer) === normalizeRoleId(role))
  const family = roleFamilyOf(role)
  if (own.length || family === 'other') return own
  return texts.filter((layer) => roleFamilyOf(roleOfLayer(layer)) === family)
}
